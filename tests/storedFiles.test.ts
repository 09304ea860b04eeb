/** Data that older versions and other programs have written, in the forms that this one promises to read, use and keep. */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { expect, test } from 'vitest'
import { Home } from './support/Home.ts'
import { testApp } from './support/testApp.ts'

const CHATS = `
  CREATE TABLE sessions (
    id TEXT PRIMARY KEY, title TEXT NOT NULL DEFAULT '', mode TEXT, model_id TEXT, project_path TEXT, project_type TEXT,
    plan TEXT, ts INTEGER NOT NULL);
  CREATE TABLE session_message (
    id INTEGER PRIMARY KEY AUTOINCREMENT, session_id TEXT NOT NULL, seq INTEGER NOT NULL, role TEXT NOT NULL,
    content TEXT NOT NULL, display TEXT, ts INTEGER NOT NULL);
  INSERT INTO sessions (id, title, ts) VALUES ('chat', 'Lamp', 1);
  INSERT INTO session_message (session_id, seq, role, content, display, ts) VALUES
    ('chat', 0, 'user', 'Dim it', '{"id":"m_mb2x3k00_1","role":"user","content":"Dim it","future":1}', 1)`

const SCHEDULE = `
  CREATE TABLE scheduled_tasks (
    id TEXT PRIMARY KEY, name TEXT NOT NULL, prompt TEXT NOT NULL, schedule_kind TEXT NOT NULL, cron_expr TEXT,
    run_at_ms INTEGER, backoff_steps_ms TEXT, timezone TEXT NOT NULL, workspace_path TEXT NOT NULL, project_path TEXT,
    fqbn TEXT, port TEXT, model TEXT NOT NULL, exec_path TEXT NOT NULL, created_by TEXT NOT NULL,
    created_from_session TEXT, permission_mode TEXT NOT NULL DEFAULT 'readonly', isolate_write INTEGER NOT NULL DEFAULT 0,
    max_credits_per_run REAL NOT NULL, max_tool_calls_per_run INTEGER NOT NULL DEFAULT 50,
    max_wall_ms_per_run INTEGER NOT NULL DEFAULT 1800000, daily_credit_cap REAL, notify_on TEXT NOT NULL DEFAULT 'failure',
    enabled INTEGER NOT NULL DEFAULT 1, paused_reason TEXT, max_runs INTEGER, run_count INTEGER NOT NULL DEFAULT 0,
    expire_at_ms INTEGER, consecutive_failures INTEGER NOT NULL DEFAULT 0, next_run_at_ms INTEGER, last_run_at_ms INTEGER,
    created_at_ms INTEGER NOT NULL, updated_at_ms INTEGER NOT NULL, trigger_kind TEXT NOT NULL DEFAULT 'time',
    trigger_spec TEXT, command TEXT);
  CREATE TABLE scheduled_task_runs (
    id TEXT PRIMARY KEY, task_id TEXT NOT NULL, state TEXT NOT NULL, slot_utc_ms INTEGER, started_at_ms INTEGER,
    finished_at_ms INTEGER, skip_reason TEXT, owner_boot_id TEXT, lease_expires_ms INTEGER, last_progress_ms INTEGER,
    attempt INTEGER NOT NULL DEFAULT 1, credits_used REAL NOT NULL DEFAULT 0, tokens_in INTEGER, tokens_out INTEGER,
    session_id TEXT, summary TEXT, error TEXT, log_path TEXT, patch TEXT, patch_applied_at_ms INTEGER);
  CREATE TABLE schedule_inbox (
    id TEXT PRIMARY KEY, run_id TEXT NOT NULL, task_id TEXT NOT NULL, kind TEXT NOT NULL, title TEXT NOT NULL, body TEXT,
    stale INTEGER NOT NULL DEFAULT 0, read_at_ms INTEGER, archived_at_ms INTEGER, created_at_ms INTEGER NOT NULL);
  INSERT INTO scheduled_tasks (id, name, prompt, schedule_kind, cron_expr, timezone, workspace_path, model, exec_path,
    created_by, max_credits_per_run, created_at_ms, updated_at_ms)
  VALUES ('st_1', 'Check', 'Check it', 'cron', '0 9 * * *', 'UTC', '/', 'm', 'local', 'user', 30, 1, 1)`

test('what others have written is read, used, and written back with all that it says', async () => {
  const home = new Home()
  const folder = home.makeProject('Lamp', {
    'Lamp.ino': 'new',
    '.pelorand.json': '{"version":1,"projectType":"arduino","author":"me"}',
  })
  const patch = (path: string) => ({
    workspace: folder,
    files: [{ path, before: null, after: '', kind: 'file' }],
  })
  const edit = {
    kind: 'file',
    path: join(folder, 'Lamp.ino'),
    before: 'old',
    after: 'new',
    reviewAfter: 'new',
  }
  const turn = { sessionId: 'chat', userMessageId: 'm_mb2x3k00_1', changes: [edit] }
  const run = {
    id: 'run_1',
    sessionId: 'bg_1',
    mode: 'write',
    state: 'review',
    updatedAt: Date.now(),
    note: 'mine',
  }
  const manifest = { id: 'dimmer', name: 'Dimmer', version: '1', future: 1 }
  const documents = {
    'recent-sketches.json': [{ name: 'Lamp', path: folder }],
    'chat-sessions/turns/chat.json': { batches: [turn], redoRange: [], redo: [] },
    'agents.json': { version: 1, runs: [{ ...run, realWorkspace: folder }], daily: { date: '', used: 0 } },
    'agent-patches/bg_1.json': patch('by-agent'),
    'plugins/registry.json': { dimmer: { manifest, active: true, installedAt: 1, depsReady: true } },
  }
  const at = (path: string) => join(home.dataFolder, path)
  for (const [path, document] of Object.entries(documents)) {
    mkdirSync(dirname(at(path)), { recursive: true })
    writeFileSync(at(path), JSON.stringify(document))
  }
  using chats = new DatabaseSync(at('session-index.db'))
  chats.exec(CHATS)
  using schedule = new DatabaseSync(at('schedule.db'))
  schedule.exec(SCHEDULE)
  schedule
    .prepare(
      `INSERT INTO scheduled_task_runs (id, task_id, state, patch) VALUES ('sr_1', 'st_1', 'completed', ?)`,
    )
    .run(JSON.stringify(patch('by-run')))

  const { page } = await testApp({ home })
  const read = await page.evaluate(async () => ({
    recent: await roreruzOZI.project.getRecent(),
    chat: (await roreruzOZI.ai.loadSession('chat'))?.messages,
    agents: await roreruzOZI.agents.list(),
    tasks: await roreruzOZI.schedule.listTasks(),
    manifest: await roreruzOZI.plugins.getManifest('dimmer'),
  }))
  expect(read).toMatchObject({
    recent: documents['recent-sketches.json'],
    chat: [{ content: 'Dim it', future: 1 }],
    agents: [{ state: 'review' }],
    tasks: [{ name: 'Check', enabled: 1 }],
    manifest,
  })

  const used = await page.evaluate(
    async (project) => [
      await roreruzOZI.ai.undoLastTurn('chat'),
      await roreruzOZI.agents.apply('bg_1'),
      await roreruzOZI.schedule.applyPatch('sr_1'),
      await roreruzOZI.schedule.setEnabled('st_1', false),
      await toolchainAPI.toolchain.set(project, 'dimmer'),
      await roreruzOZI.plugins.setActive('dimmer', false),
    ],
    folder,
  )
  expect(used.map(({ ok }) => ok)).toEqual(used.map(() => true))
  const json = (path: string) => JSON.parse(readFileSync(path, 'utf8'))
  expect(['Lamp.ino', 'by-agent', 'by-run'].map((name) => readFileSync(join(folder, name), 'utf8'))).toEqual([
    'old',
    '',
    '',
  ])
  expect(json(join(folder, '.pelorand.json'))).toMatchObject({ author: 'me', toolchain: 'dimmer' })
  expect(json(at('agents.json')).runs).toMatchObject([{ state: 'done', note: 'mine' }])
  expect(json(at('plugins/registry.json'))).toMatchObject({ dimmer: { manifest, active: false } })
  expect(schedule.prepare('SELECT name, enabled FROM scheduled_tasks').all()).toEqual([
    { name: 'Check', enabled: 0 },
  ])
})
