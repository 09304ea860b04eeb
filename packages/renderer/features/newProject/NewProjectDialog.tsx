import './NewProjectDialog.css'
import type { ProjectTypeEntry } from '@larkspan/core/types/project.ts'
import { type SubmitEvent, useEffect, useId, useState } from 'react'
import { bridge, toolchainAPI } from '../../base/bridge.ts'
import { useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { Dialog } from '../../base/kit/Dialog.tsx'
import { EmptyPanel } from '../../base/kit/EmptyPanel.tsx'
import { Field } from '../../base/kit/Field.tsx'
import { Input } from '../../base/kit/Input.tsx'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { PathLabel } from '../../base/kit/PathLabel.tsx'
import { uiStore } from '../../base/state/uiStore.ts'
import { jumpTo } from '../editor/openPath.ts'
import { placeForProjects } from '../explorer/placeForProjects.ts'
import { manifestText } from '../plugins/manifestText.ts'
import { createProject, hasForbiddenCharacter } from './createProject.ts'
import { InterpreterSection } from './InterpreterSection.tsx'
import { type InterpreterChoice, interpreterLanguageForProjectType } from './interpreters.ts'
import { ProjectTypeDetails } from './ProjectTypeDetails.tsx'
import { ProjectTypeList } from './ProjectTypeList.tsx'

const DEFAULT_NAME = 'MySketch'

/** Starts afresh at each opening. */
export function NewProjectDialog() {
  return uiStore((state) => state.newProjectOpen) && <OpenDialog />
}

function OpenDialog() {
  const t = useText()
  const id = useId()
  const [types, setTypes] = useState<ProjectTypeEntry[]>()
  const [choice, setChoice] = useState<{ type?: ProjectTypeEntry; interpreter?: InterpreterChoice }>({})
  const [name, setName] = useState(DEFAULT_NAME)
  const [pickedLocation, setPickedLocation] = useState<string>()
  const [isCreating, setCreating] = useState(false)
  const workspace = placeForProjects()
  const { openSettings, setCloneProjectOpen } = uiStore.getState()

  const { type, interpreter } = choice
  const location = pickedLocation ?? workspace
  const typeLanguage = type && interpreterLanguageForProjectType(type.id)
  const isBadName = hasForbiddenCharacter(name)

  useEffect(() => {
    void listProjectTypes().then((offered) => {
      setTypes(offered)
      setChoice({ type: preselect(offered) })
    })
  }, [])

  async function browse() {
    const folder = await bridge.config.pickDirectory().catch(ignoreFailure)
    if (folder) setPickedLocation(folder)
  }

  async function create(event: SubmitEvent) {
    event.preventDefault()
    if (!type || !name.trim()) return
    setCreating(true)
    if (await createProject({ name: name.trim(), location, type: type.id, interpreter })) closeFor(jumpTo)
    setCreating(false)
  }

  // Enter in the form does nothing either while its button is disabled.
  const footer = (
    <>
      <Button onClick={close}>{t('newProject.cancel')}</Button>
      <Button variant="primary" type="submit" form={id} loading={isCreating} disabled={isBadName || !type}>
        {t(isCreating ? 'newProject.creating' : 'newProject.create')}
      </Button>
    </>
  )

  return (
    <Dialog open title={t('newProject.title')} width={680} footer={footer} onClose={close}>
      <div className="new-project__columns">
        <ProjectTypeList
          types={types}
          chosen={type}
          onChoose={(chosen) => chosen !== type && setChoice({ type: chosen })}
          onNeedsPlugin={() => closeFor(() => openSettings('plugins'))}
        />
        <div className="new-project__details">
          {type && <ProjectTypeDetails type={type} name={name.trim()} />}
          {types && !type && <EmptyPanel desc={t('newProject.chooseType')} />}
          {typeLanguage && (
            <InterpreterSection
              typeLanguage={typeLanguage}
              choice={interpreter}
              onChoose={(interpreter) => setChoice({ type, interpreter })}
            />
          )}
        </div>
      </div>

      <form id={id} className="new-project__form" onSubmit={create}>
        <Field
          label={t('newProject.name')}
          htmlFor={`${id}-name`}
          hint={isBadName && t('newProject.badName')}
        >
          <Input
            id={`${id}-name`}
            data-autofocus
            placeholder={DEFAULT_NAME}
            error={isBadName}
            value={name}
            onChange={(event) => setName(event.target.value)}
            onFocus={(event) => name === DEFAULT_NAME && event.target.select()}
          />
        </Field>
        <Field label={t('newProject.location')}>
          <div className="new-project__location">
            <PathLabel path={location || t('newProject.locationHint')} />
            <Button onClick={browse}>{t('common.browse')}</Button>
          </div>
        </Field>
      </form>

      <p className="new-project__clone">
        {t('newProject.otherSource')}
        <button type="button" onClick={() => closeFor(() => setCloneProjectOpen(true))}>
          {t('newProject.clone')}
        </button>
      </p>
    </Dialog>
  )
}

function close(): void {
  uiStore.setState({ newProjectOpen: false, newProjectPresetType: null })
}

function closeFor(next: () => void): void {
  close()
  next()
}

async function listProjectTypes(): Promise<ProjectTypeEntry[]> {
  const lists = await toolchainAPI.projectTypes.list().catch(ignoreFailure)
  if (!lists) return []
  const ofPlugins = lists.plugins.map((type) => ({
    ...type,
    title: manifestText(type.pluginId, type.title),
    description: manifestText(type.pluginId, type.description),
  }))
  return [...ofPlugins, ...lists.builtin, ...lists.knownUninstalled]
}

function preselect(types: ProjectTypeEntry[]): ProjectTypeEntry | undefined {
  const ready = types.filter((type) => type.installed !== false)
  const withId = (id: string | null) => ready.find((type) => type.id === id)
  const preset = withId(uiStore.getState().newProjectPresetType)
  return preset ?? withId('arduino') ?? ready.find((type) => type.active !== false)
}
