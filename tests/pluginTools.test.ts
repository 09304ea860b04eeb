/** What a plugin binds to capabilities, commands and its device panel, run as the workbench asks for it. */

import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { tMain } from '@larkspan/core/i18n/mainTexts.ts'
import type { CompileResult } from '@larkspan/core/types/build.ts'
import type { PluginCommand } from '@larkspan/core/types/plugin.ts'
import { isAlive } from '@larkspan/system/processes.ts'
import { expect, test } from 'vitest'
import { installPlugin } from './support/installPlugin.ts'
import { testApp } from './support/testApp.ts'

/**
 * The words after the script become $0, $1 and so on. A path handed over this way reaches the
 * script as data, so spaces or quotes in it need no escaping: '{projectPath}' is read as $0 in the
 * compile command.
 */
const sh = (script: string, ...args: string[]) => ({ command: ['sh', '-c', script, ...args] })
const button = (id: string, rest: Partial<PluginCommand>): PluginCommand => ({
  id,
  title: id,
  kind: 'action',
  placement: 'plugin.panel',
  ...rest,
})

/**
 * Starts the program with a plugin 'demo' that has cli, http and internal bindings, and a project
 * already bound to it by its file. The compile script writes its own process id and then turns
 * into sleep through exec, which keeps that id, so the pid file names the process that a cancel
 * has to end.
 */
async function appWithToolchain() {
  const app = await testApp()
  await installPlugin(app, {
    id: 'demo',
    capabilities: {
      compile: {
        transport: 'cli',
        stream: true,
        ...sh('echo $$ > "$0/pid"; exec sleep 600', '{projectPath}'),
      },
      upload: { transport: 'cli', command: ['echo', '{defaultPort}'] },
      debug: { transport: 'http', url: 'http://127.0.0.1:1/' },
      'board-manage': { transport: 'internal', service: 'arduinoCli', method: 'constructor' },
      'platform-install': null,
    },
    tools: [
      { name: 'core.list', transport: 'internal', internal: { service: 'arduinoCli', method: 'core.list' } },
    ],
    commands: [
      button('show.model', {
        filePattern: '\\.scad$',
        transport: 'cli',
        cli: { command: ['echo', '{activeFile}'] },
      }),
      button('skills', { transport: 'internal', internal: { service: 'skills', method: 'list' } }),
    ],
    devicePanel: {
      id: 'panel',
      selectors: [
        { id: 'many', title: 'Many', source: { transport: 'cli', ...sh('seq 2000; echo careful >&2') } },
        { id: 'broken', title: 'Broken', source: { transport: 'cli', ...sh('echo no driver; exit 1') } },
      ],
    },
  })
  const projectPath = app.home.makeProject('Thing', { '.pelorand.json': '{"version":1,"toolchain":"demo"}' })
  // Functions given to evaluate are sent to the page as text and see nothing of the test's
  // variables, so cap and params travel as an argument.
  const run = (cap: string, more = {}) =>
    app.page.evaluate(({ cap, params }) => toolchainAPI.capability.run(cap, params), {
      cap,
      params: { projectPath, ...more },
    })
  const invoke = (id: string, args = {}) =>
    app.page.evaluate(({ id, args }) => toolchainAPI.command.invoke(id, args), { id, args })
  return { ...app, projectPath, run, invoke }
}

test('bindings run, and what cannot run is refused with its reason', async () => {
  const { page, projectPath, run, invoke } = await appWithToolchain()
  const items = (selector: string) =>
    page.evaluate(([id, path]) => toolchainAPI.devicePanel.listItems(id, '', path), [selector, projectPath])
  const ran = (output: string) => ({ ok: true, text: `OK (exit 0):\n${output}`, output })
  const refused = (error: string) => ({ ok: false, error: expect.stringContaining(error) })
  const built = (build: Partial<CompileResult>) => expect.objectContaining({ ...build, operation: 'upload' })
  const notBuilt = (error: string) => ({ ...refused(error), build: built({ obstacle: 'refused' }) })
  // The calls all start while this array is built, so they overlap and no row may rely on an
  // earlier one. port fills {defaultPort}; without it the command is refused, not run with a gap.
  // The null binding is answered with a list of platforms. 'constructor' is a name that ordinary
  // objects inherit, so it must not pass for a method of the service. x.SCAD fits the .scad
  // pattern because case is ignored. In 'many' the word on stderr adds no item to the 2000, while
  // in 'broken' exit code 1 turns the printed text into the reason.
  const answers: [answer: Promise<unknown>, expected: unknown][] = [
    [run('upload', { port: 'COM3' }), { ...ran('COM3'), build: built({ success: true }) }],
    [run('upload'), notBuilt(tMain('capability.unresolved', 'en', { element: '{defaultPort}' }))],
    [run('platform-install'), { ok: true, text: expect.stringMatching(/^1\. Arduino AVR Boards.* v\d/) }],
    [run('flash'), notBuilt(tMain('capability.undeclared', 'en', { pluginId: 'demo', cap: 'flash' }))],
    [run('build'), refused(tMain('capability.unknown', 'en', { cap: 'build' }))],
    [run('debug'), { ok: false, text: expect.stringContaining('private or reserved address') }],
    [
      run('board-manage'),
      refused(tMain('pluginTools.unknownService', 'en', { service: 'arduinoCli', method: 'constructor' })),
    ],
    [invoke('demo.show.model', { activeFile: 'x.SCAD' }), ran('x.SCAD')],
    [invoke('demo.show.model'), refused('needs a file that matches')],
    [invoke('demo.skills'), expect.objectContaining({ ok: true })],
    [invoke('ghost.run'), refused(tMain('command.unknown', 'en', { qualifiedId: 'ghost.run' }))],
    [items('many'), { ok: true, items: expect.objectContaining({ length: 2000 }) }],
    [items('broken'), refused('no driver')],
  ]
  for (const [answer, expected] of answers) expect(await answer).toEqual(expected)
})

test('Cancel ends the build that it names and no other; quitting ends them all', async () => {
  const { home, page, program, projectPath, invoke } = await appWithToolchain()
  const otherPath = home.makeProject('Other', { '.pelorand.json': '{"version":1,"toolchain":"demo"}' })
  // 0 means that the build has not written its id yet.
  const pid = (folder: string) =>
    existsSync(join(folder, 'pid')) ? Number(readFileSync(join(folder, 'pid'), 'utf8')) : 0
  const compile = (projectPath: string, buildId: string) =>
    page.evaluate(([projectPath, id]) => toolchainAPI.capability.run('compile', { projectPath }, id), [
      projectPath,
      buildId,
    ] as const)
  // Subscribed before the first build starts, and settled by the first completion alone: had the
  // other build ended earlier, its id would be found here.
  const completion = page.evaluate(() => new Promise((resolve) => roreruzOZI.compile.onComplete(resolve)))
  const mine = compile(projectPath, 'mine')
  compile(otherPath, 'other').catch(() => {}) // the program ends under it
  // Cancelling sooner could hit a build that has no process yet, and the check on both ids would
  // prove nothing.
  await expect.poll(() => pid(projectPath) > 0 && pid(otherPath) > 0).toBe(true)

  await page.evaluate(() => roreruzOZI.compile.cancel('mine'))
  expect(await mine).toMatchObject({ ok: false, cancelled: true })
  expect(await completion).toMatchObject({
    cancelled: true,
    operation: 'compile',
    buildId: 'mine',
    projectPath,
  })
  // No polling here: by the time the cancelled call has answered, its process has to be gone.
  expect([projectPath, otherPath].map((folder) => isAlive(pid(folder)))).toEqual([false, true])
  expect(await invoke('demo.show.model', { activeFile: 'x.scad' })).toMatchObject({ ok: true })

  await program.stop()
  // sleep would run for ten minutes, so an early end has to come from the program's stopping.
  await expect.poll(() => isAlive(pid(otherPath))).toBe(false)
})
