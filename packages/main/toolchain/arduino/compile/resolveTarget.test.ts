import { join } from 'node:path'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { grpcConnection } from '../../backends/grpcConnection.ts'
import { storeBoardOption } from './boardOptions.ts'
import {
  nameOfBuild,
  prepareBoard,
  resolveFQBN,
  resolveProjectDir,
  withBoardOptions,
} from './resolveTarget.ts'

vi.mock('../boards/boardService.ts', () => ({ searchBoards: () => new Promise(() => {}) }))

test('only the user may build a folder outside the workspace', () => {
  const [workspacePath, outside] = [tempFolder({ 'Open/': '', 'Other/': '' }), tempFolder()]
  const scope = { workspacePath, projectPath: join(workspacePath, 'Open'), fqbn: '', port: '' }
  const build = { buildId: '1', projectPath: scope.projectPath }
  const resolve = (path: string, trusted: boolean) =>
    resolveProjectDir(path, { scope, trusted, build, signal: new AbortController().signal })
  expect([resolve('', false), resolve('Other', false), resolve(outside, true)]).toEqual([
    scope.projectPath,
    join(workspacePath, 'Other'),
    outside,
  ])
  for (const path of [scope.projectPath, join(workspacePath, 'Other')])
    expect(resolve(path, false)).toBe(path)
  for (const path of [outside, '../..'])
    expect(() => resolve(path, false)).toThrow(`Project path not found: ${path}`)
})

test('a build of the agent is marked with the project that it builds', () => {
  const workspacePath = tempFolder({ 'Open/part/': '', 'Other/': '' })
  const [open, other] = [join(workspacePath, 'Open'), join(workspacePath, 'Other')]
  const scope = { workspacePath, projectPath: open, fqbn: '', port: '' }
  const build = { buildId: '1', projectPath: open }
  const context = { scope, trusted: false, build, signal: new AbortController().signal }
  const named = (sketch_path: string) => nameOfBuild({ sketch_path }, context)
  expect(['', 'Open/part', 'Nowhere'].map(named)).toEqual([build, build, build])
  expect(named('Other')).toEqual({ buildId: '1', projectPath: other })
})

test("without a daemon, a common board's name still gives its id", async () => {
  const names = [' ARDUINO Mega ADK ', 'x:y:z', 'Arduino Pro Mini']
  expect(await Promise.all(names.map(resolveFQBN))).toEqual(['arduino:avr:megaADK', 'x:y:z', undefined])
})

test('a cancel does not wait for a board to be found by its name', async () => {
  const connection = vi.spyOn(grpcConnection, 'isConnected').mockReturnValue(true)
  onTestFinished(() => connection.mockRestore())
  const stop = new AbortController()
  const board = prepareBoard('Uno of Mine', { output() {}, progress() {} }, stop.signal)
  stop.abort()
  await expect(board).rejects.toBe(stop.signal.reason)
})

test('a sketch within a project is built with its own options, else with those of the project', () => {
  const [project, nano] = [
    tempFolder({ '.pelorand.json': '{}', 'Own/': '', 'firmware/': '' }),
    'arduino:avr:nano',
  ]
  storeBoardOption(project, 'cpu', 'atmega168', nano)
  storeBoardOption(join(project, 'Own'), 'cpu', 'atmega328old', nano)
  expect(['Own', 'firmware'].map((name) => withBoardOptions(nano, join(project, name)))).toEqual([
    `${nano}:cpu=atmega328old`,
    `${nano}:cpu=atmega168`,
  ])
})
