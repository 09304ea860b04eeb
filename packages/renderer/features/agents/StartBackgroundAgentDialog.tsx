/** Asks what a background agent is to do, where, with which rights and on which model. Closing it keeps the fields. */
import { errorText } from '@larkspan/core/result.ts'
import type { RecentProject } from '@larkspan/core/types/project.ts'
import type { AgentRunMode } from '@larkspan/core/unattended/agentRun.ts'
import { useEffect, useId, useState } from 'react'
import { bridge } from '../../base/bridge.ts'
import { type Translate, useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { Dialog } from '../../base/kit/Dialog.tsx'
import { Field } from '../../base/kit/Field.tsx'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { Note } from '../../base/kit/Note.tsx'
import { Select, type SelectOption } from '../../base/kit/Select.tsx'
import { useLastingState } from '../../base/kit/useKeptState.ts'
import { preferences } from '../../base/state/preferences.ts'
import { startAgent } from '../chat/turn/startAgent.ts'
import { editorStore } from '../editor/editorStore.ts'
import { accessStore } from '../modelAccess/accessStore.ts'
import { type ChatModel, isCustomModel, loadMissingModels, useActiveModel } from '../modelAccess/models.ts'
import { accountObstacle } from '../modelAccess/requireModel.ts'

const MODES = ['default', 'plan', 'write'] as const
/**
 * The model list gets a search box from nine entries on.
 */
const MAX_MODELS_WITHOUT_SEARCH = 8

interface StartDialogProps {
  open: boolean
  onClose(): void
  onStarted(sessionId: string): void
}

/**
 * The parent keeps this mounted and only toggles open, so prompt, mode and model survive a
 * closing, while the effect below resets the project and the error. The props onStarted and
 * onClose are called in that order, and only after a successful start.
 */
export function StartBackgroundAgentDialog({ open, onClose, onStarted }: StartDialogProps) {
  const t = useText()
  // Prefixes the ids of the controls, so that each label finds its own even if another form on the
  // page uses the same names.
  const id = useId()
  // Not the one that the agent opens while the user writes here.
  const [openProject, setOpenProject] = useState(editorStore.getState().project)
  // Built-in models come first, so the last fallback for the model is a built-in one whenever any
  // is loaded.
  const models = [
    ...accessStore((state) => state.builtInModels),
    ...preferences((state) => state.customModels),
  ]
  const activeModel = useActiveModel()
  const [recent, setRecent] = useState<RecentProject[]>([])
  // Dropped only after the agent has started, so a failed start leaves the text for another try.
  const [prompt, setPrompt, dropPrompt] = useLastingState('background task', '')
  const [mode, setMode] = useState<AgentRunMode>('default')
  // Undefined means that nothing has been picked yet. The empty string is a real choice, the
  // workspace root.
  const [chosenProject, chooseProject] = useState<string>()
  const [chosenModelId, chooseModelId] = useState<string>()
  const [error, setError] = useState('')
  const [isStarting, setStarting] = useState(false)
  // The ?? lets a chosen empty string stand. With /w/a open and the root picked this gives '',
  // where || would jump back to /w/a.
  const projectPath = chosenProject ?? openProject?.path ?? ''
  // A picked model that has since left the list falls back to the active one, then to the first.
  // It is undefined only when there is no model at all, which disables the select and makes start
  // report an error.
  const model = models.find(({ id }) => id === chosenModelId) ?? activeModel ?? models[0]
  // The open project leads and is taken out of the recent ones by its path, so no option value
  // occurs twice on its account.
  const projects = [
    ...(openProject ? [openProject] : []),
    ...recent.filter(({ path }) => path !== openProject?.path),
  ]

  // Runs at each opening. The project is read here rather than subscribed to, so it holds still
  // until the dialog is opened again.
  useEffect(() => {
    if (!open) return
    setError('')
    chooseProject(undefined)
    setOpenProject(editorStore.getState().project)
    void loadMissingModels()
    // A failed read leaves the list from the opening before, or an empty one the first time.
    bridge.project.getRecent().then(setRecent, ignoreFailure)
  }, [open])

  // The checks return at the first obstacle, before anything is sent, so one error shows at a time
  // and the dialog stays open with its fields.
  async function start() {
    if (!prompt.trim()) return setError(t('agents.background.emptyPrompt'))
    if (!model) {
      // When no obstacle of the account is reported, the key becomes git.model.none.
      const msg = t(`git.model.${accountObstacle() ?? 'none'}`)
      return setError(t('agents.background.failed', { msg }))
    }
    // The select disables the workspace root in write mode, but it may have been picked before the
    // mode was changed, so the check is needed here too.
    if (mode === 'write' && !projectPath) return setError(t('agents.background.projectRequired'))
    setError('')
    setStarting(true)
    try {
      // The empty path of the workspace root is passed on as undefined. If startAgent throws, none
      // of the calls after it run: no peek opens, the prompt stays and so does the dialog.
      onStarted(
        await startAgent(model, { prompt: prompt.trim(), projectPath: projectPath || undefined, mode }),
      )
      dropPrompt()
      onClose()
    } catch (cause) {
      setError(t('agents.background.failed', { msg: errorText(cause) }))
    }
    // Reached after success and failure alike, since the catch does not rethrow. Without it the
    // dialog, which stays mounted, would open again with its buttons still busy.
    setStarting(false)
  }

  return (
    <Dialog
      open={open}
      onClose={onClose}
      title={t('agents.background.title')}
      width={620}
      footer={
        <>
          <Button disabled={isStarting} onClick={onClose}>
            {t('dialog.cancel')}
          </Button>
          <Button variant="primary" loading={isStarting} onClick={start}>
            {t(isStarting ? 'agents.background.starting' : 'agents.background.start')}
          </Button>
        </>
      }
    >
      <div className="agent-start">
        <Field label={t('agents.background.project')} htmlFor={`${id}project`}>
          <Select
            id={`${id}project`}
            value={projectPath}
            onChange={chooseProject}
            options={[
              { value: '', label: t('agents.background.workspaceRoot'), disabled: mode === 'write' },
              ...projects.map(({ name, path }) => ({ value: path, label: name || path })),
            ]}
          />
        </Field>
        <textarea
          className="ui-input"
          rows={5}
          data-autofocus
          placeholder={t('agents.background.prompt')}
          aria-label={t('agents.background.prompt')}
          value={prompt}
          onChange={(event) => setPrompt(event.target.value)}
        />
        <div className="agent-start__choices">
          <Field label={t('agents.background.mode')} htmlFor={`${id}mode`}>
            <Select
              id={`${id}mode`}
              value={mode}
              onChange={setMode}
              options={MODES.map((value) => ({ value, label: t(`agents.background.mode.${value}`) }))}
            />
          </Field>
          <Field label={t('agents.background.model')} htmlFor={`${id}model`}>
            <Select
              id={`${id}model`}
              value={model?.id}
              onChange={chooseModelId}
              options={models.map((each) => modelOption(each, t))}
              disabled={!model}
              placeholder={t('agents.background.needAccount')}
              searchable={models.length > MAX_MODELS_WITHOUT_SEARCH}
            />
          </Field>
        </div>
        <Note>
          {t('agents.background.note') +
            (mode === 'write' ? `\n${t('agents.background.mode.writeHint')}` : '')}
        </Note>
        <Note tone="error">{error}</Note>
      </div>
    </Dialog>
  )
}

/**
 * Makes the select's entry for one model. Models with the user's own key and those of the account
 * go to separate groups, and an empty label gives way to the model's own name.
 */
function modelOption(model: ChatModel, t: Translate): SelectOption {
  const [value, label] = [model.id, model.label || model.model]
  if (isCustomModel(model))
    return {
      value,
      group: t('agents.background.ownKey'),
      label: t('schedules.form.model.ownKey', { label }),
    }
  // A missing or zero rate leaves the plain label.
  const rate = model.creditRate
  return {
    value,
    group: t('agents.background.accountModels'),
    label: rate ? t('schedules.form.model.rated', { label, rate }) : label,
  }
}
