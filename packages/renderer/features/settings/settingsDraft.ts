/** The settings that Save Settings writes together. Until then an edit lives only here. */
import { defaultShell } from '@larkspan/core/settings/defaultShell.ts'
import type { PageSettings } from '@larkspan/core/settings/settings.ts'
import { bridge } from '../../base/bridge.ts'
import { lookups, type Translate } from '../../base/i18n/text.ts'
import { isWindows } from '../../base/isWindows.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { makeStore } from '../../base/kit/makeStore.ts'
import { preferences, setPreference } from '../../base/state/preferences.ts'
import { uiStore } from '../../base/state/uiStore.ts'
import { inTurn } from '../editor/disk.ts'
import { editorStore, onProjectSwitch } from '../editor/editorStore.ts'

/** In the order in which they are written. */
const DRAFT_KEYS = [
  'language',
  'theme',
  'reducedMotion',
  'closeBehavior',
  'gitPath',
  'visionSelfCheck',
  'symbolTranslate',
  'editorFontSize',
  'editorFontFamily',
  'editorTabSize',
  'editorWordWrap',
  'editorMinimap',
  'editorGitGutter',
  'autoAiFix',
  'workspacePath',
  'proxy',
  'aiSound',
  'aiWorkDisplay',
  'aiCollapseTiming',
  'completionEnabled',
  'terminalShell',
] as const

export type DraftKey = (typeof DRAFT_KEYS)[number]
export type SettingsDraft = Pick<PageSettings, DraftKey>

interface DraftState {
  /** What the user has changed since the dialog opened; all else is as saved. */
  edits: Partial<SettingsDraft>
  /** What the last save could not write. */
  failure: string
}

export const draftStore = makeStore<DraftState>(() => ({ edits: {}, failure: '' }))

let latestDraft = 0

export function dropDraft(): void {
  latestDraft++
  draftStore.setState({ edits: {}, failure: '' })
}

export function editDraft(edits: Partial<SettingsDraft>): void {
  draftStore.setState((state) => ({ edits: { ...state.edits, ...edits } }))
}

export function useDraft(): SettingsDraft {
  return { ...savedOf(preferences()), ...draftStore((state) => state.edits) }
}

/** Texts in the language that the draft has. */
export function useDraftText(): Translate {
  const saved = preferences((state) => state.language)
  return lookups[draftStore((state) => state.edits.language) ?? saved]
}

export function hasDraftChanges(draft: SettingsDraft): boolean {
  const saved = savedOf(preferences.getState())
  return DRAFT_KEYS.some((key) => JSON.stringify(draft[key]) !== JSON.stringify(saved[key]))
}

/** Closes the dialog when every key was written; else those that were not are named, and the others stay written. */
export async function saveSettingsDraft(): Promise<void> {
  const mine = latestDraft
  const { edits } = draftStore.getState()
  const draft = { ...savedOf(preferences.getState()), ...edits }
  const t = lookups[draft.language]
  const failures = (await Promise.all(DRAFT_KEYS.map((key) => write(key, draft[key], t)))).flat()
  if (edits.workspacePath) await enterSavedWorkspace()
  if (failures.length > 0) {
    console.warn('[Settings] 保存失败:', failures)
    draftStore.setState({
      failure: t('settings.saveFailed') + failures.join(t('common.listSeparator')),
    })
  } else if (mine === latestDraft) {
    uiStore.getState().setSettingsOpen(false)
  }
}

async function write<Key extends DraftKey>(
  key: Key,
  value: PageSettings[Key],
  t: Translate,
): Promise<string[]> {
  const answer = await setPreference(key, value)
  if (answer.ok) return []
  return [answer.error ? t('common.withNote', { text: key, note: answer.error }) : key]
}

/** An open project keeps the run in the workspace that it lies in, until it closes. */
function enterSavedWorkspace(): Promise<void> {
  const { getCurrent, setCurrent } = bridge.workspace
  if (editorStore.getState().project) {
    const stop = onProjectSwitch((next) => {
      if (next) return
      stop()
      void enterSavedWorkspace()
    })
  }
  return inTurn(async () => {
    const asked = editorStore.getState().project ? getCurrent() : setCurrent('')
    const currentWorkspace = await asked.catch(ignoreFailure)
    if (currentWorkspace) uiStore.setState({ currentWorkspace })
  })
}

const savedOf = (saved: PageSettings): SettingsDraft => ({
  ...saved,
  terminalShell: saved.terminalShell.trim() || defaultShell(isWindows),
})
