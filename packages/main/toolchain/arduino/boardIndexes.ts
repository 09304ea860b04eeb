/** The indexes of additional boards that are missing. They are fetched beside all other work, which waits for none. */
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { compilerEnv } from '@larkspan/system/compilerTemp.ts'
import { getUserDataPath } from '../../base/folders.ts'
import { say } from '../../base/say.ts'
import { explainNothingFound } from './cli/explainNothingFound.ts'
import { runCli } from './cli/runCli.ts'
import { additionalUrls, applyEnvContributions, hasIndex, indexFileOf, writeCliConfig } from './cliConfig.ts'

let fetching: Promise<boolean> | undefined

export const missingIndexes = (): string[] => additionalUrls().filter((url) => !hasIndex(url))

/** Tells whether one has arrived; from then on the CLI knows it. Callers that ask meanwhile share the one attempt. */
export function fetchMissingIndexes(): Promise<boolean> {
  fetching ??= fetchEach().finally(() => (fetching = undefined))
  return fetching
}

/**
 * Runs a search of boards or platforms. When it finds nothing, it runs once more after a fetch that is under way, and throws
 * when something is missing that it could have found.
 */
export async function searchIndexes<Hit>(search: () => Promise<Hit[]>): Promise<Hit[]> {
  const found = await search()
  if (found.length > 0) return found
  if (await fetching) return searchIndexes(search)
  const urls = missingIndexes().join(', ')
  if (urls) throw new Error(say('arduinoCli.indexesMissing', { urls }))
  return explainNothingFound(found)
}

async function fetchEach(): Promise<boolean> {
  const tried: string[] = []
  // While one address does not answer, the user may enter another.
  for (;;) {
    const missing = missingIndexes().filter((url) => !tried.includes(url))
    if (missing.length === 0) break
    tried.push(...missing)
    for (const url of missing) rmSync(indexFileOf(url), { force: true })
    const config = join(getUserDataPath(), 'arduino-cli-indexes.yaml')
    writeCliConfig(config, missing, ['connection_timeout: 20s'])
    // Where an index is missing, any run fetches them all, and goes on after those that fail.
    await runCli(['core', 'list'], { env: { ...compilerEnv(), ARDUINO_CONFIG_FILE: config } })
  }
  const hasArrived = tried.some(hasIndex)
  if (hasArrived) applyEnvContributions()
  return hasArrived
}
