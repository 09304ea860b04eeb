import { writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, onTestFinished, test } from 'vitest'
import {
  addProjectWatcherListener,
  startProjectWatcher,
  stopWatcher,
} from '../../../workspace/project/watcher.ts'
import { applyRunPatch } from '../../isolation/applyRunPatch.ts'
import { addTask, freshStore } from '../testing/freshStore.ts'
import { EventWatchers } from './EventWatchers.ts'

type Hear = (paths: string[]) => void

function watchWorkspace(workspacePath: string, hear: Hear): void {
  addTask({ workspacePath, triggerKind: 'file_change' })
  const watchers = new EventWatchers(hear)
  watchers.sync()
  onTestFinished(() => watchers.stop())
}

function watchOpenProject(folder: string, hear: Hear): void {
  startProjectWatcher(folder)
  onTestFinished(stopWatcher)
  onTestFinished(addProjectWatcherListener((_, byOthers) => hear(byOthers)))
}

test.each([
  ['a workspace', watchWorkspace],
  ['the open project', watchOpenProject],
])('what a patch adds, changes or deletes in %s is no event', async (_, watch) => {
  freshStore()
  const workspace = tempFolder({ 'changed.h': 'old', 'deleted.h': 'old' })
  const heard: string[] = []
  watch(workspace, (paths) => heard.push(...paths.map((path) => basename(path))))
  const files = [
    { path: 'added.h', before: null, after: 'new', kind: 'file' },
    { path: 'src/nested.h', before: null, after: 'new', kind: 'file' },
    { path: 'changed.h', before: 'old', after: 'new', kind: 'file' },
    { path: 'deleted.h', before: 'old', after: null, kind: 'file' },
  ]
  const result = await applyRunPatch(workspace, JSON.stringify({ workspace, files }), { allowDelete: true })
  expect(result.applied).toBe(4)
  writeFileSync(join(workspace, 'theirs.h'), '')
  await expect.poll(() => heard).toContain('theirs.h')
  expect(heard).toEqual(['theirs.h'])
})
