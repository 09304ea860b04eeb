/** `lib …`: listing, finding, installing and removing libraries. */
import { rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { userLibraries } from '../catalogue/libraries.ts'
import {
  describeInstalled,
  describeNeed,
  installLibrary,
  searchLibraries,
} from '../catalogue/libraryIndex.ts'
import { dataFolder } from '../folders.ts'
import { type Command, listOrNull, splitVersion } from './Command.ts'

export const libCommands: Record<string, Command> = {
  'lib list': {
    operands: [0, 0],
    run: () => ({ installed_libraries: listOrNull(userLibraries().map(describeInstalled)) }),
  },

  'lib search': {
    flags: { 'omit-releases-details': { type: 'boolean' } },
    operands: [0, Infinity],
    run({ operands, has }) {
      const found = searchLibraries(operands.join(' ')).map((library) =>
        has('omit-releases-details') ? { ...library, releases: undefined } : library,
      )
      return { libraries: listOrNull(found), status: 'success' }
    },
  },

  'lib deps': {
    operands: [1, 1],
    run({ operands }) {
      const [name, version] = splitVersion(operands[0]!)
      return { dependencies: [describeNeed(name, version)] }
    },
  },

  'lib install': {
    operands: [1, Infinity],
    run({ operands, print }) {
      for (const [name, version] of operands.map(splitVersion)) {
        installLibrary(name, version, ({ progress, task_progress }) => {
          const line = task_progress?.name ?? task_progress?.message ?? progress?.end?.message
          if (line) print(line)
        })
      }
    },
  },

  'lib uninstall': {
    operands: [1, Infinity],
    run({ operands, print }) {
      for (const [name] of operands.map(splitVersion)) {
        const library = userLibraries().find((other) => other.name === name)
        print(library ? `Uninstalling ${name}@${library.version}...` : `Library ${name} is not installed`)
        if (library) rmSync(library.folder, { recursive: true })
      }
    },
  },

  'lib update-index': {
    operands: [0, 0],
    run() {
      writeFileSync(join(dataFolder, 'library_index.json'), '{}')
      return { libraries_index: { status: 'updated' } }
    },
  },
}
