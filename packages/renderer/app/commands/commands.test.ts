/*
 * Checks the command table: which commands a search for the simulator finds first, and that each
 * shown key leads back to its own command.
 */
import { expect, test, vi } from 'vitest'
import { COMMANDS } from './commands.ts'
import { keysOf } from './keys.ts'
import { matchCommands } from './matchCommands.ts'

vi.mock('../../base/bridge.ts', () => import('../../base/testing/fakeBridge.ts'))

test.each(['simulator', 'simulation', '仿真'])(
  'a search for "%s" leads to the projects that have one',
  (query) => {
    // The translation returns the key itself, so the result depends on no language's texts.
    const found = matchCommands(COMMANDS, query, (key) => key)
    expect(found.slice(0, 2).map(({ command }) => command.id)).toEqual(['file.new', 'view.product'])
  },
)

test('every key runs the command that shows it', () => {
  const pressed = (keys: string) => {
    const [mod, altKey, shiftKey] = ['Mod', 'Alt', 'Shift'].map((held) => keys.includes(`${held}+`))
    const key = keys.split('+').at(-1)
    return keysOf({ key, ctrlKey: mod, metaKey: mod, altKey, shiftKey } as KeyboardEvent)
  }
  // `find` stops at the first match, so a second command with the same keys is reported as lost.
  const lost = COMMANDS.filter(
    (command) => command.keys && COMMANDS.find(({ keys }) => keys === pressed(command.keys!)) !== command,
  )
  expect(lost.map(({ id, keys }) => `${id}: ${keys}`)).toEqual([])
})
