/** `board …`: the boards on the serial ports, those of the platforms, and one board's options. */
import { type Board, boardsOf, menusOf, resolveBoard } from '../catalogue/boards.ts'
import { indexedPlatforms } from '../catalogue/platformIndex.ts'
import { installedPlatforms } from '../catalogue/platforms.ts'
import { matchesWords } from '../catalogue/search.ts'
import { listSerialPorts } from '../listSerialPorts.ts'
import { type Command, listOrNull } from './Command.ts'

export const boardCommands: Record<string, Command> = {
  'board list': {
    operands: [0, 0],
    async run() {
      const boards = installedPlatforms().flatMap(boardsOf)
      const ports = (await listSerialPorts()).map(({ address, ...properties }) => {
        const matching = boards.filter((board) => hasUsbId(board, properties.vid, properties.pid))
        return {
          matching_boards:
            matching.length > 0 ? matching.map(({ name, fqbn }) => ({ name, fqbn })) : undefined,
          port: {
            address,
            label: address,
            protocol: 'serial',
            protocol_label: 'Serial Port (USB)',
            properties,
          },
        }
      })
      return { detected_ports: listOrNull(ports) }
    },
  },

  'board listall': {
    operands: [0, Infinity],
    run: ({ operands }) => findBoards(installedPlatforms().flatMap(boardsOf), operands),
  },

  'board search': {
    operands: [0, Infinity],
    run({ operands }) {
      const installed = installedPlatforms()
      const latest = new Map(indexedPlatforms().map((platform) => [platform.id, platform]))
      for (const { id } of installed) latest.delete(id)
      // The index of platforms knows only the names of their boards.
      const others = [...latest.values()].flatMap(boardsOf).map((board) => ({ ...board, fqbn: '' }))
      return findBoards([...installed.flatMap(boardsOf), ...others], operands)
    },
  },

  'board details': {
    flags: { fqbn: { type: 'string', short: 'b' } },
    operands: [0, 0],
    run({ value }) {
      const fqbn = value('fqbn') ?? ''
      const { board, options, properties } = resolveBoard(fqbn, installedPlatforms())
      return {
        fqbn,
        name: board.name,
        version: board.platform.version,
        platform: { name: board.platform.name, architecture: board.platform.architecture },
        config_options: menusOf(board).map(({ id, label, values }) => ({
          option: id,
          option_label: label,
          values: [...values].map(([value, value_label]) => ({
            value,
            value_label,
            selected: options.get(id) === value || undefined,
          })),
        })),
        build_properties: [...properties].map(([key, value]) => `${key}=${value}`),
      }
    },
  },
}

function findBoards(boards: Board[], words: string[]) {
  const byPlatform = Map.groupBy(boards, ({ platform }) => platform)
  const found = boards
    .filter((board) => matchesWords(words.join(' '), board.name, board.fqbn))
    .sort((a, b) => a.name.localeCompare(b.name, 'en'))
    .map(({ name, fqbn, platform }) => ({
      name,
      fqbn: fqbn || undefined,
      platform: {
        metadata: { id: platform.id },
        release: {
          name: platform.name,
          version: platform.version,
          boards: byPlatform.get(platform)?.map(({ name }) => ({ name })),
        },
      },
    }))
  return { boards: listOrNull(found) }
}

function hasUsbId({ properties }: Board, vid: string, pid: string): boolean {
  return [...properties].some(
    ([key, value]) =>
      /^vid\.\d+$/.test(key) &&
      Number(value) === Number(vid) &&
      Number(properties.get(key.replace('vid', 'pid'))) === Number(pid),
  )
}
