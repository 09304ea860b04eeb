/**
 * Walks at random through all that the user, the agent, git and other programs do to one file, and looks for every line
 * that nobody has taken out. The core process and the page's stores are the real ones; only the screen is missing.
 */
import { execFileSync } from 'node:child_process'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Reply } from '@larkspan/model-server/script.ts'
import { startModelServer } from '@larkspan/model-server/startModelServer.ts'
import { confirmStore } from '@larkspan/renderer/base/kit/askToConfirm.ts'
import { preferences } from '@larkspan/renderer/base/state/preferences.ts'
import { bridge, fakeCore } from '@larkspan/renderer/base/testing/fakeBridge.ts'
import { aiStore } from '@larkspan/renderer/features/chat/aiStore.ts'
import { noteTypedText } from '@larkspan/renderer/features/chat/composer/composerStore.ts'
import { startChat } from '@larkspan/renderer/features/chat/startChat.ts'
import { applyRewind, openRewind, restoreRewind } from '@larkspan/renderer/features/chat/turn/rewind.ts'
import { sendMessage } from '@larkspan/renderer/features/chat/turn/sendMessage.ts'
import { turnStore } from '@larkspan/renderer/features/chat/turn/turnStore.ts'
import { redoTurn, undoTurn } from '@larkspan/renderer/features/chat/turn/undoTurn.ts'
import { editorStore } from '@larkspan/renderer/features/editor/editorStore.ts'
import { followDisk } from '@larkspan/renderer/features/editor/followDisk.ts'
import { openPath } from '@larkspan/renderer/features/editor/openPath.ts'
import { randomHands } from '@larkspan/renderer/features/editor/testing/randomHands.ts'
import { saveProjectAs } from '@larkspan/renderer/features/explorer/saveProjectAs.ts'
import { expect, onTestFinished, test, vi } from 'vitest'

vi.mock('@larkspan/renderer/base/bridge.ts', () => import('@larkspan/renderer/base/testing/fakeBridge.ts'))
vi.mock('@larkspan/renderer/features/sound/playCompletionSound.ts')
vi.stubGlobal('window', new EventTarget())

/** One whose walk soon finds out a save or an undo that is broken on purpose. */
const SEED = 6
const STEPS = 80
const USER = ['-c', 'user.name=Ada', '-c', 'user.email=ada@example.com']

/** Without its types, which hold for Node alone. */
const main = (path: string) => import(`@larkspan/main/${path}`)

test('whatever the user, the agent, git and other programs do to a file, no line is lost that nobody has taken out', async () => {
  const { workspace, home } = await startPage()
  const folder = () => editorStore.getState().project!.path
  const path = () => `${folder()}/a.h`
  const disk = () => readFileSync(path(), 'utf8')
  const git = (...args: string[]) =>
    execFileSync('git', [...USER, ...args], { cwd: folder(), encoding: 'utf8', stdio: 'pipe' })
  const hands = randomHands(SEED, { path, disk })
  const { roll, edited, type } = hands
  const oneOf = <T>(choices: readonly T[]): T | undefined => choices[roll(choices.length)]

  const othersWrite = () => writeFileSync(path(), edited(disk(), 'theirs'))
  const look = () => fakeCore.send('project:fsChanged', { structural: false, changed: [path()], removed: [] })
  const commit = () => git('commit', '-qam', 'More', '--allow-empty')
  const branches = ['main']
  git('init', '-qb', 'main')
  git('add', '.')
  commit()

  /** The user goes on typing while the agent works. */
  const answers: (() => Reply)[] = []
  const models = await startModelServer(() => {
    if (roll(3) === 0) type()
    return answers.shift()?.() ?? { say: '未验证项: all of it, since there is no board.' }
  })
  onTestFinished(models.close)
  const model = { id: 'own', provider: 'custom', model: 'm', apiKey: 'k', label: 'M', baseURL: models.url }
  preferences.setState({ customModels: [model], activeModelId: 'own' })
  const call = (name: string, args: object): Reply => ({
    calls: [{ name, args: { file_path: path(), ...args } }],
  })
  async function turn(): Promise<void> {
    const edit = () => {
      const oldText = oneOf(disk().match(/.*\d$/gm) ?? []) ?? ''
      return call('edit_file', { edits: [{ oldText, newText: `${oldText}\nthe agent's` }] })
    }
    answers.splice(0, Infinity, () => call('read_file', {}), edit)
    noteTypedText('Go on')
    sendMessage()
    await vi.waitUntil(() => !turnStore.getState().running, 30_000)
  }
  async function rewind(): Promise<void> {
    const request = oneOf(aiStore.getState().chatMessages.filter(({ role }) => role === 'user'))
    if (request) await openRewind(request)
    const { rewind } = turnStore.getState()
    if (rewind) await applyRewind(rewind, oneOf(['both', 'code', 'conversation'] as const)!)
  }
  async function restoreCheckpoint(): Promise<void> {
    const listing = await bridge.git.checkpointList(folder())
    const record = listing.ok && oneOf(listing.records)
    // Not while the user still has to choose between two versions.
    if (record) await bridge.git.checkpointRestore(folder(), record.id).catch(() => {})
  }
  async function saveAs(): Promise<void> {
    await saveProjectAs()
    await openPath(path())
  }

  const moves: Record<string, () => unknown> = {
    type,
    'type on': type,
    'type more': type,
    save: editorStore.getState().saveCurrentFile,
    'others write': othersWrite,
    'others write more': othersWrite,
    'others indent': () => writeFileSync(path(), disk().replace(/^/gm, ' ')),
    look,
    choose: hands.choose,
    turn,
    'next turn': turn,
    'undo turn': () => undoTurn(),
    'redo turn': redoTurn,
    rewind,
    'restore rewind': restoreRewind,
    'restore checkpoint': restoreCheckpoint,
    'new branch': () => {
      commit()
      branches.push(`b${branches.length}`)
      git('checkout', '-qb', branches.at(-1)!)
    },
    'other branch': () => {
      commit()
      git('checkout', '-q', oneOf(branches)!)
    },
    'save as': saveAs,
  }
  const log: string[] = []
  while (log.length < STEPS) {
    const name = oneOf([...Object.keys(moves), 'undo', 'redo'])!
    log.push(name)
    if (name === 'undo' || name === 'redo') hands[name]()
    else
      await hands.noting(async () => {
        await moves[name]!()
        await new Promise((resolve) => setTimeout(resolve))
      })
    const lost = hands.lostBut()
    if (lost.length > 0) expect(hands.lostBut(...keptIn(workspace, home)), log.join(', ')).toEqual([])
  }
})

/** Opens a project in the page's stores, over a core process in the same thread. */
async function startPage() {
  const { pageAt } = await main('app/requests/testing/pageAt.ts')
  const { answerRequest, requestLines } = await main('app/requests/answerRequest.ts')
  const { setDesktop } = await main('base/desktop.ts')
  const file = Array.from({ length: 30 }, (_, line) => `${line}\n`).join('')
  const { workspace, home } = pageAt({ 'P/P.ino': '', 'P/a.h': file })
  let copies = 0
  // The watcher is played by the test: its pauses would make each walk another one.
  const send = (channel: string, payload: never) =>
    channel !== 'project:fsChanged' && fakeCore.send(channel as never, payload)
  const sendMany = async (channel: string, payloads: never[]) => {
    for (const payload of payloads) send(channel, payload)
  }
  setDesktop({
    page: { send, sendMany, isConnected: () => true },
    dialogs: { save: () => join(workspace, `Copy${++copies}`) },
  })
  for (const channel of requestLines.keys())
    fakeCore.answer(channel, (input) => answerRequest(channel, input))

  const isSure = confirmStore.subscribe(({ open }) => open && setTimeout(() => open.answer(true)))
  for (const stop of [startChat(), followDisk(), isSure]) onTestFinished(stop)
  const project = await bridge.project.listFiles(join(workspace, 'P'))
  await editorStore.getState().openProject(project)
  await openPath(join(workspace, 'P', 'a.h'))
  return { workspace, home }
}

/** What the projects, their branches and their checkpoints hold. */
function keptIn(...folders: string[]): string[] {
  const entries = folders.flatMap((folder) => readdirSync(folder, { recursive: true, withFileTypes: true }))
  const foldersWith = (name: string) =>
    entries.filter((entry) => entry.name === name).map((entry) => entry.parentPath)
  const historyOf = (gitDir: string) =>
    execFileSync('git', ['--git-dir', gitDir, 'log', '--all', '-p', '--format='], { encoding: 'utf8' })
  return [
    ...foldersWith('a.h').map((folder) => readFileSync(join(folder, 'a.h'), 'utf8')),
    ...foldersWith('objects').map((gitDir) => historyOf(gitDir).replace(/^[-+]/gm, '')),
  ]
}
