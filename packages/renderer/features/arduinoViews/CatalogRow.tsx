/** One library or platform: what it is, and the choice of version to install. */
import type { LibraryLosses } from '@larkspan/core/types/arduino.ts'
import { ExternalLink, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '../../base/kit/Badge.tsx'
import { Button } from '../../base/kit/Button.tsx'
import { IconButton } from '../../base/kit/IconButton.tsx'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { Progress } from '../../base/kit/Progress.tsx'
import { type CatalogItem, type Job, newestFirst } from './Catalog.ts'
import { invoke, useCatalogText } from './host.ts'

interface CatalogRowProps {
  item: CatalogItem
  job?: Job
  /** Asks the index, for a row from the list of what is installed, which knows only the newest. */
  findVersions(): Promise<string[] | undefined>
  /** What the user would lose by a change of what is installed. */
  findLosses(): Promise<LibraryLosses | undefined>
  onInstall(version: string): void
  onRemove(): void
}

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
      {job && job.kind !== 'failed' ? <JobProgress job={job} /> : <Actions {...props} />}
      {job?.kind === 'failed' && (
        <p className="catalog-row__error" role="alert">
          {job.error}
        </p>
      )}
    </li>
  )
}

interface Question {
  change: 'replace' | 'remove'
  warning?: 'catalog.holdsProject' | 'catalog.ownWork'
}

function Actions({ item, findVersions, findLosses, onInstall, onRemove }: CatalogRowProps) {
  const t = useCatalogText()
  const [indexed, setIndexed] = useState<string[]>()
  const [picked, setPicked] = useState<string>()
  const [question, setQuestion] = useState<Question>()
  const [isChecking, setChecking] = useState(false)
  const isInstalled = item.installed !== undefined
  const versions = newestFirst([...item.versions, ...(indexed ?? []), item.installed ?? ''])
  const version = picked ?? versions[0] ?? ''
  const isNewer = isInstalled && versions.indexOf(version) < versions.indexOf(item.installed!)

  function completeVersions() {
    if (indexed || !isInstalled) return
    setIndexed([])
    findVersions().then(setIndexed, ignoreFailure)
  }

  async function install() {
    setChecking(isInstalled)
    const losses = isInstalled ? await findLosses().catch(ignoreFailure) : undefined
    setChecking(false)
    const warning = losses?.project ? 'catalog.holdsProject' : losses?.ownWork && 'catalog.ownWork'
    if (warning) setQuestion({ change: 'replace', warning })
    else onInstall(version)
  }

  function askBeforeRemoval() {
    setQuestion({ change: 'remove' })
    findLosses().then((losses) => {
      if (losses?.project) setQuestion({ change: 'remove', warning: 'catalog.holdsProject' })
    }, ignoreFailure)
  }

  if (question) {
    const { change, warning } = question
    return (
      <div className="catalog-row__actions">
        {warning && <p role="alert">{t(warning)}</p>}
        <Button
          size="sm"
          variant="danger"
          onClick={() => (change === 'remove' ? onRemove() : onInstall(version))}
        >
          {t(`catalog.${change}`)}
        </Button>
        <Button size="sm" autoFocus onClick={() => setQuestion(undefined)}>
          {t('catalog.keep')}
        </Button>
      </div>
    )
  }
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
        </select>
      )}
      {version !== (item.installed ?? '') && (
        <Button size="sm" loading={isChecking} onClick={install}>
          {t(isNewer ? 'catalog.update' : 'catalog.install')}
        </Button>
      )}
      {isInstalled && (
        <IconButton size="sm" label={t('catalog.remove')} icon={<Trash2 />} onClick={askBeforeRemoval} />
      )}
    </div>
  )
}

function JobProgress({ job }: { job: Exclude<Job, { kind: 'failed' }> }) {
  const t = useCatalogText()
  const doing = t(`catalog.${job.kind}`)
  const { percent, line } = job.kind === 'installing' ? job : {}
  return (
    <div className="catalog-row__progress">
      <span title={line}>{line || doing}</span>
      <span>{percent ? `${percent}%` : ''}</span>
      <Progress sm value={percent || undefined} ariaLabel={doing} />
    </div>
  )
}
