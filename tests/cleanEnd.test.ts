/** Ends the program while everything that it can run is under way. */
import { once } from 'node:events'
import { readdirSync, readFileSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { join } from 'node:path'
import { REFERENCE_SERVER } from '@larkspan/main/toolchain/mcp/testing/referenceServer.ts'
import type { Reply } from '@larkspan/model-server/script.ts'
import { startModelServer } from '@larkspan/model-server/startModelServer.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { Aedes } from 'aedes'
import { expect, onTestFinished, test } from 'vitest'
import { Wire } from '../tools/virtual-board/Wire.ts'
import { modelSettings, say } from './support/chatActions.ts'
import type { Home } from './support/Home.ts'
import { installPlugin } from './support/installPlugin.ts'
import { stuckSketch } from './support/stuckSketch.ts'
import { testApp } from './support/testApp.ts'
import { openProject, typeAtEnd } from './support/userActions.ts'

const PATIENT = { timeout: 240_000 }
/** A program that neither a closed terminal nor a polite signal ends. */
const STUBBORN = `trap '' HUP TERM; while :; do sleep 1; done`

async function startBroker() {
  const broker = await Aedes.createBroker()
  const server = createServer(broker.handle).listen(0, '127.0.0.1')
  await once(server, 'listening')
  onTestFinished(() => void broker.close(() => server.close()))
  return { broker, url: `mqtt://127.0.0.1:${(server.address() as AddressInfo).port}` }
}

/** The command lines of all that the program has started for this home, found by the environment that they inherit. */
function processesOf(home: Home): string[] {
  const read = (pid: string, file: string) => {
    try {
      return readFileSync(`/proc/${pid}/${file}`, 'utf8').replaceAll('\0', ' ')
    } catch {
      return '' // it has just ended, or is no process
    }
  }
  return readdirSync('/proc')
    .filter((pid) => read(pid, 'environ').includes(home.path))
    .map((pid) => `${pid} ${read(pid, 'cmdline')}`)
}

async function busyApp() {
  const env = { TMPDIR: tempFolder() }
  const { broker, url } = await startBroker()
  const silence = new Promise<Reply>(() => {})
  const isAnswered: string[] = []
  const model = await startModelServer(({ body: { tools, messages } }) => {
    if (!tools?.length) return { say: 'A title' }
    if (messages.at(-1)?.role === 'tool') {
      isAnswered.push(JSON.stringify(messages.at(-1)))
      return silence
    }
    return JSON.stringify(messages).includes('Serve the pump')
      ? {
          calls: [
            { name: 'terminal', args: { command: 'sh serve.sh & sh serve.sh', runInBackground: true } },
          ],
        }
      : { calls: [{ name: 'write_file', args: { file_path: 'NOTES.md', content: 'Pin 7\n' } }] }
  })
  onTestFinished(model.close)
  const mcpServers = [{ name: 'ref', command: process.execPath, args: [REFERENCE_SERVER] }]
  const extra = { ...modelSettings(model.url), agentMode: 'auto', mcpEnabled: true, mcpServers }
  const app = await testApp({ env, settings: { language: 'en', extra } })
  const { home, page } = app
  const mqttServers = [{ name: 'plc', url, topics: ['pump'], autoConnect: true }]
  await installPlugin(app, { id: 'plc', mqttServers })

  const project = home.makeSketch('Pump')
  home.makeProject('.', { 'serve.sh': STUBBORN })
  const { source, countCompilers } = stuckSketch(home)
  const stuck = home.makeSketch('Stuck', { 'Stuck.ino': source })
  const port = join(home.path, 'ttyPump')
  const wire = new Wire(port)
  onTestFinished(() => wire.close())
  await openProject(page, project)
  await say(page, 'Serve the pump')
  const started = await page.evaluate(
    async ([project, stuck, port, baseURL]) => {
      void toolchainAPI.capability
        .run('compile', { projectPath: stuck, fqbn: 'arduino:avr:uno' })
        .catch(() => {})
      await roreruzOZI.monitor.open(port, 9600)
      const task = await roreruzOZI.schedule.createTask({
        ...{ name: 'Notes', prompt: 'Write notes', cronExpr: '0 0 1 1 *', workspacePath: project },
        ...{ execPath: 'local', model: 'custom_1', permissionMode: 'allow', isolateWrite: 1 },
      })
      const localProvider = { type: 'custom', apiKey: 'sk', baseURL, model: 'scripted' }
      return Promise.all([
        roreruzOZI.pty.open({ cwd: project, initCommand: 'sh ../serve.sh' }),
        task.ok && roreruzOZI.schedule.runNow(task.task.id),
        roreruzOZI.agents.start({
          prompt: 'Write notes',
          projectPath: project,
          mode: 'write',
          localProvider,
        }),
      ])
    },
    [project, stuck, port, model.url] as const,
  )
  expect(started).toMatchObject([{ ok: true }, { ok: true }, { ok: true }])

  await expect.poll(() => isAnswered.length).toBe(3)
  await expect.poll(() => broker.connectedClients).toBe(1)
  await expect.poll(countCompilers).toBe(1)
  for (const part of [/server-everything/, /clangd/, /sh \.\.\/serve/, /sh serve.*sh serve/s])
    await expect.poll(() => processesOf(home).join('\n')).toMatch(part)
  return { ...app, env, project, sketch: join(project, 'Pump.ino'), temp: () => readdirSync(env.TMPDIR) }
}

test('quitting saves, and leaves no process and no temporary file without an owner', PATIENT, async () => {
  const { program, page, home, sketch, temp } = await busyApp()
  await typeAtEnd(page, '// unsaved')
  expect(await program.stop()).toBe(0)
  expect(processesOf(home)).toEqual([])
  // The copy in which the background agent has written waits for the user's review.
  const runs = readFileSync(join(home.dataFolder, 'agents.json'), 'utf8')
  expect(temp().filter((name) => !runs.includes(name))).toEqual([])
  for (const folder of ['pids', 'backend-pids', 'instance'])
    expect(readdirSync(join(home.dataFolder, folder))).toEqual([])
  expect(readFileSync(sketch, 'utf8')).toContain('// unsaved')
})

test('after a kill the next start clears up, and tells what was interrupted', PATIENT, async () => {
  const { program, home, env, temp } = await busyApp()
  program.process.kill('SIGKILL')
  await program.ended
  const left = processesOf(home)
  expect(left.join('\n')).toContain('serve.sh')
  // Killed, too, a compiler cannot clear its temporary files away.
  for (const line of left.filter((line) => /avr-g|cc1plus/.test(line)))
    process.kill(Number.parseInt(line, 10), 'SIGKILL')

  const { page } = await testApp({ home, env })
  await expect.poll(() => processesOf(home).filter((line) => left.includes(line))).toEqual([])
  const [item] = await page.evaluate(() => roreruzOZI.schedule.listInbox())
  expect(item?.kind).toBe('pending_change')
  const chats = await page.evaluate(() => roreruzOZI.ai.loadSessions())
  expect(chats.map(({ title }) => title)).toContain('Serve the pump')

  const runOf = () => page.evaluate(async () => (await roreruzOZI.agents.list())[0]!)
  await expect.poll(runOf).toMatchObject({ state: 'review', endedAs: 'interrupted' })
  await expect.poll(temp).toHaveLength(1)
  await page.evaluate((id) => roreruzOZI.agents.discard(id), (await runOf()).sessionId)
  await expect.poll(temp).toEqual([])
})
