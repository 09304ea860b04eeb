/** `core …`: listing, finding, installing and removing platforms. */
import { rmSync } from 'node:fs'
import { boardsOf } from '../catalogue/boards.ts'
import { indexedPlatforms, installPlatform } from '../catalogue/platformIndex.ts'
import { installedPlatforms, type Platform } from '../catalogue/platforms.ts'
import { matchesWords } from '../catalogue/search.ts'
import { type Call, type Command, listOrNull, splitVersion } from './Command.ts'

export const coreCommands: Record<string, Command> = {
  'core list': {
    operands: [0, 0],
    run: () => ({ platforms: listOrNull(summaries().filter((summary) => summary.installed_version)) }),
  },

  'core search': {
    operands: [0, Infinity],
    run({ operands }) {
      const found = summaries().filter(({ id, releases }) => {
        const names = Object.values(releases).flatMap(({ name, boards }) => [
          name,
          ...boards.map((b) => b.name),
        ])
        return matchesWords(operands.join(' '), id, ...names)
      })
      return { platforms: listOrNull(found) }
    },
  },

  'core install': {
    operands: [1, Infinity],
    run({ operands, print }) {
      for (const [id, version] of operands.map(parseReference)) install(id, version, print)
    },
  },

  'core uninstall': {
    operands: [1, Infinity],
    run({ operands, print }) {
      for (const [id] of operands.map(parseReference)) {
        const platform = installedPlatforms().find((other) => other.id === id)
        if (!platform)
          throw new Error(`Error during uninstall: Platform '${id}' not found: platform not installed`)
        rmSync(platform.folder, { recursive: true })
        print(`Platform ${id}@${platform.version} uninstalled`)
      }
    },
  },

  'core update-index': {
    operands: [0, 0],
    run: () => ({ updated_indexes: [{ status: 'already-up-to-date' }] }),
  },
}

function parseReference(item: string) {
  const reference = splitVersion(item)
  if (!/^[^:]+:[^:]+$/.test(reference[0])) throw new Error(`Invalid argument passed: invalid item ${item}`)
  return reference
}

function install(id: string, version: string, print: Call['print']) {
  const release = indexedPlatforms().findLast(
    (other) => other.id === id && (!version || other.version === version),
  )
  if (!release)
    throw new Error(`Invalid argument passed: Platform '${version ? `${id}@${version}` : id}' not found`)
  const label = `${id}@${release.version}`
  const earlier = installedPlatforms().find((other) => other.id === id)
  if (earlier?.version === release.version) return print(`Platform ${label} already installed`)
  print('Downloading packages...')
  installPlatform(release, (percent) =>
    print(`\r${label} ${(percent / 100).toFixed(2)} MiB / 1.00 MiB   ${percent.toFixed(2)}% 00m01s`),
  )
  print(`${label} downloaded`)
  if (earlier) rmSync(earlier.folder, { recursive: true })
  print(`Platform ${label} installed`)
}

function summaries() {
  const installed = installedPlatforms()
  const indexed = indexedPlatforms()
  const describe = (platform: Platform) => ({
    name: platform.name,
    version: platform.version,
    installed: installed.includes(platform) || undefined,
    boards: boardsOf(platform).map(({ name, fqbn }) => ({
      name,
      fqbn: installed.includes(platform) ? fqbn : undefined,
    })),
  })
  return [...Map.groupBy([...indexed, ...installed], ({ id }) => id)].map(([id, releases]) => ({
    id,
    installed_version: installed.find((platform) => platform.id === id)?.version,
    latest_version: (indexed.findLast((platform) => platform.id === id) ?? releases[0])?.version,
    releases: Object.fromEntries(releases.map((release) => [release.version, describe(release)])),
  }))
}
