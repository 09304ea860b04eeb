/** Starts the page's stores from the user's settings. A value that is missing or senseless leaves its default. */
import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { roreruzOZI } from '../base/bridge.ts'
import { t } from '../base/i18n/text.ts'
import { ignoreFailure } from '../base/kit/ignoreFailure.ts'
import { showToast } from '../base/kit/showToast.ts'
import { type Preferences, uiStore } from '../base/state/uiStore.ts'
import { migrateThinkingLevels } from './migrateThinkingLevels.ts'

const isFlag = (value: unknown) => typeof value === 'boolean'
const isText = (value: unknown) => typeof value === 'string'
const isSize = (value: unknown) => typeof value === 'number' && value > 0
const oneOf =
  (...choices: unknown[]) =>
  (value: unknown) =>
    choices.includes(value)

const ACCEPTED: Record<keyof Preferences, (value: unknown) => boolean> = {
  language: oneOf('zh-CN', 'en'),
  theme: oneOf('light', 'dark'),
  reducedMotion: oneOf('system', 'reduce', 'full'),
  workspacePath: isText,
  editorFontSize: isSize,
  editorFontFamily: isText,
  editorTabSize: isSize,
  editorWordWrap: oneOf('on', 'off'),
  editorMinimap: isFlag,
  editorGitGutter: isFlag,
  autoAiFix: isFlag,
  aiSound: (value) => isRecord(value) && isFlag(value.enabled) && isText(value.sound),
  aiWorkDisplay: oneOf('compact', 'standard', 'detailed'),
  aiCollapseTiming: oneOf('onComplete', 'onNextSend'),
}

/** Never fails: what the core process does not answer stays as it is. */
export async function loadSettings(): Promise<void> {
  const { config, workspace } = roreruzOZI
  const [settings = {}, workspacePath, currentWorkspace] = await Promise.all([
    config.getAll().catch(ignoreFailure),
    // Asked by itself, the workspace comes with its default filled in.
    config.getWorkspace().catch(ignoreFailure),
    workspace.getCurrent().catch(ignoreFailure),
  ])

  const accepted = Object.entries(ACCEPTED).filter(([key, accepts]) => accepts(settings[key]))
  uiStore.setState(Object.fromEntries(accepted.map(([key]) => [key, settings[key]])))
  if (workspacePath) uiStore.setState({ workspacePath })
  if (currentWorkspace) uiStore.setState({ currentWorkspace })

  const migrated = migrateThinkingLevels(settings.thinkingLevels, settings.customModels)
  if (migrated) config.set('thinkingLevels', migrated).catch(ignoreFailure)
}

export function reportSettingsFailures(): () => void {
  return roreruzOZI.config.onPersistFailed(({ message }) =>
    showToast(t('config.persistFailed', { msg: message })),
  )
}
