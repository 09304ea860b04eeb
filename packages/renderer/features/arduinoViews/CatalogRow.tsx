/** One library or platform: what it is, and the choice of version to install. */
import type { LibraryLosses } from '@larkspan/core/types/arduino.ts'
import { ExternalLink, Trash2, X } from 'lucide-react'
import { useState, useTransition } from 'react'
import { Badge } from '../../base/kit/Badge.tsx'
import { Button } from '../../base/kit/Button.tsx'
import { IconButton } from '../../base/kit/IconButton.tsx'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { Progress } from '../../base/kit/Progress.tsx'
import { type CatalogItem, isUnderWay, type Job, newestFirst } from './Catalog.ts'
import { invoke, useCatalogText } from './host.ts'

interface CatalogRowProps {
  /**
   * Its `installed` has three cases: undefined is not installed, an empty string is installed with
   * no version known, and any other text is the version.
   */
  item: CatalogItem
  /**
   * Absent when nothing is going on or left to tell about this item.
   */
  job?: Job
  /** Asks the index, for a row from the list of what is installed, which knows only the newest. */
  findVersions(): Promise<string[] | undefined>
  /** What the user would lose by the removal. */
  findLosses(): Promise<LibraryLosses | undefined>
  /**
   * The question passes true once the user has agreed to the losses; the plain button leaves it
   * out.
   */
  onInstall(version: string, isAgreed?: boolean): void
  onCancel(): void
  onDismiss(): void
  onRemove(): void
}

/**
 * The job decides what stands below the text: progress while it is under way, the question while
 * it asks, and otherwise the actions. A failed job shows the actions again with its error beneath,
 * so that the user can retry. Each change between these mounts the part anew and drops the state
 * of the one before.
 */
export function CatalogRow(props: CatalogRowProps) {
  const t = useCatalogText()
  const { item, job } = props
  const { name, byline, description, website, installed } = item
  return (
    <li className="catalog-row" aria-label={name}>
      <div className="catalog-row__title">
        <h3 title={name}>{name}</h3>
        {installed !== undefined && (
          <Badge tone="success">
            {installed ? t('catalog.installedVersion', { version: installed }) : t('catalog.installed')}
          </Badge>
        )}
      </div>
      <p className="catalog-row__byline">
        <span title={byline}>{byline}</span>
        {website && (
          <IconButton
            size="sm"
            label={t('catalog.website')}
            icon={<ExternalLink />}
            onClick={() => invoke('app:openExternal', { url: website })}
          />
        )}
      </p>
      {description && (
        <p className="catalog-row__description" title={description}>
          {description}
        </p>
      )}
      {job && isUnderWay(job) ? (
        <JobProgress job={job} onCancel={props.onCancel} />
      ) : job?.kind === 'asking' ? (
        <Question
          change="replace"
          losses={job.losses}
          onAgree={() => props.onInstall(job.version, true)}
          onDismiss={props.onDismiss}
        />
      ) : (
        <Actions {...props} />
      )}
      {job?.kind === 'failed' && (
        <p className="catalog-row__error" role="alert">
          {job.error}
        </p>
      )}
    </li>
  )
}

interface QuestionProps {
  /**
   * Completes the text key of the button that agrees.
   */
  change: 'replace' | 'remove'
  losses: LibraryLosses
  onAgree(): void
  onDismiss(): void
}

/** The question comes seconds after the press, when the user may be typing elsewhere. */
function takeFreeKeyboard(button: HTMLButtonElement | null): void {
  // React calls this ref when the button appears, and with null when it goes. As the function is
  // the same at each render, later renders do not take the focus again. It goes to the button that
  // keeps things, so a stray Enter deletes nothing.
  if (document.hasFocus() && document.activeElement === document.body) button?.focus()
}

function Question({ change, losses: { work, foreign }, onAgree, onDismiss }: QuestionProps) {
  const t = useCatalogText()
  // The user's work is named before foreign files: with work ["a"] and foreign ["b"] only "a" is
  // named. With both empty there is no warning, but the two buttons still ask.
  const names = (work.length > 0 ? work : foreign).join(', ')
  return (
    <div className="catalog-row__actions">
      {names && (
        <p role="alert">{t(work.length > 0 ? 'catalog.holdsWork' : 'catalog.isForeign', { names })}</p>
      )}
      <Button size="sm" variant="danger" onClick={onAgree}>
        {t(`catalog.${change}`)}
      </Button>
      <Button size="sm" ref={takeFreeKeyboard} onClick={onDismiss}>
        {t('catalog.keep')}
      </Button>
    </div>
  )
}

/**
 * The state here is gone as soon as a job replaces these actions with its progress, so after a
 * failed removal the row starts again without the question and with the newest version picked.
 */
function Actions({ item, findVersions, findLosses, onInstall, onRemove }: CatalogRowProps) {
  const t = useCatalogText()
  // Undefined means not asked yet, or that the index had no such item; then the next visit to the
  // field asks again.
  const [indexed, setIndexed] = useState<string[]>()
  const [isCompleting, whileCompleting] = useTransition()
  const [picked, setPicked] = useState<string>()
  const [losses, setLosses] = useState<LibraryLosses>()
  const [isChecking, setChecking] = useState(false)
  const isInstalled = item.installed !== undefined
  // The installed version joins the others so that it can be chosen and compared even where the
  // index no longer lists it.
  const versions = newestFirst([...item.versions, ...(indexed ?? []), item.installed ?? ''])
  // The user's pick outlasts versions that arrive later. With no version at all this is empty,
  // which hides the field and the install button.
  const version = picked ?? versions[0] ?? ''
  // A lower position is a newer version. With 1.2.0, 1.1.0, 1.0.0 and 1.1.0 installed, picking
  // 1.2.0 gives 0 < 1 and so an update, while 1.0.0 gives 2 < 1 and so a plain install.
  const isNewer = isInstalled && versions.indexOf(version) < versions.indexOf(item.installed!)

  function completeVersions() {
    if (indexed || !isInstalled) return
    // Set before the answer, because the pointer and the focus both call this and the second call
    // must find the question already asked.
    setIndexed([])
    // The transition lasts until the promise settles, which keeps the loading option in the list
    // for that time.
    whileCompleting(async () => setIndexed(await findVersions().catch(ignoreFailure)))
  }

  async function askToRemove() {
    setChecking(true)
    const found = await findLosses().catch(ignoreFailure)
    setChecking(false)
    // Where no losses are known, the empty lists still bring up the question, so one press on the
    // bin never removes anything.
    setLosses(found ?? { work: [], foreign: [] })
  }

  if (losses)
    return (
      <Question change="remove" losses={losses} onAgree={onRemove} onDismiss={() => setLosses(undefined)} />
    )
  return (
    <div className="catalog-row__actions">
      {version && (
        <select
          className="ui-input ui-input--sm"
          aria-label={t('catalog.version')}
          value={version}
          onPointerEnter={completeVersions}
          onFocus={completeVersions}
          onChange={(event) => setPicked(event.target.value)}
        >
          {versions.map((choice) => (
            <option key={choice}>{choice}</option>
          ))}
          {isCompleting && <option disabled>{t('catalog.loading')}…</option>}
        </select>
      )}
      {version !== (item.installed ?? '') && (
        <Button size="sm" onClick={() => onInstall(version)}>
          {t(isNewer ? 'catalog.update' : 'catalog.install')}
        </Button>
      )}
      {isInstalled && (
        <IconButton
          size="sm"
          label={t('catalog.remove')}
          icon={<Trash2 />}
          loading={isChecking}
          onClick={askToRemove}
        />
      )}
    </div>
  )
}

interface JobProgressProps {
  job: Extract<Job, { kind: 'installing' | 'removing' }>
  onCancel(): void
}

function JobProgress({ job, onCancel }: JobProgressProps) {
  const t = useCatalogText()
  const doing = t(`catalog.${job.kind}`)
  // A removal has neither percent nor line, so the row shows the name of the action instead. A
  // percent of 0 is treated like none: no number, and no value for the bar.
  const { percent, line } = job.kind === 'installing' ? job : {}
  return (
    <div className="catalog-row__progress">
      <span title={line}>{line || doing}</span>
      <span>{percent ? `${percent}%` : ''}</span>
      {job.kind === 'installing' && (
        <IconButton size="sm" label={t('catalog.cancel')} icon={<X />} onClick={onCancel} />
      )}
      <Progress sm value={percent || undefined} ariaLabel={doing} />
    </div>
  )
}
