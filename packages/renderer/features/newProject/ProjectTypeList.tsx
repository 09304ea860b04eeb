import type { ProjectTypeEntry } from '@larkspan/core/types/project.ts'
import { useState } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { Badge } from '../../base/kit/Badge.tsx'
import { Input } from '../../base/kit/Input.tsx'
import { moveFocus } from '../../base/kit/moveFocus.ts'
import { PluginIcon } from '../../base/kit/PluginIcon.tsx'
import { Row } from '../../base/kit/Row.tsx'

interface ProjectTypeListProps {
  /** Absent until the core process has answered. */
  types: ProjectTypeEntry[] | undefined
  chosen: ProjectTypeEntry | undefined
  onChoose(type: ProjectTypeEntry): void
  /** The user wants a type whose plugin has to be installed or switched on first. */
  onNeedsPlugin(): void
}

export function ProjectTypeList({ types, chosen, onChoose, onNeedsPlugin }: ProjectTypeListProps) {
  const t = useText()
  const [query, setQuery] = useState('')
  const matching = (types ?? []).filter(({ title, description, pluginName }) =>
    [title, description, pluginName].join(' ').toLowerCase().includes(query.trim().toLowerCase()),
  )
  const ready = matching.filter((type) => type.installed !== false)
  const unready = matching.filter((type) => type.installed === false)

  const drawReady = (type: ProjectTypeEntry) => (
    <Row
      key={`${type.pluginId}:${type.id}`}
      role="option"
      aria-selected={type === chosen}
      icon={<PluginIcon icon={type.icon} />}
      trailing={type.pluginName && <small>{type.pluginName}</small>}
      onClick={() => onChoose(type)}
    >
      {type.title}
    </Row>
  )

  function drawUnready(type: ProjectTypeEntry) {
    const action = t(type.action === 'enable' ? 'newProject.enable' : 'newProject.install')
    return (
      <Row
        key={`${type.pluginId}:${type.id}`}
        className="is-unready"
        title={t('newProject.availableAfter', { action, plugin: type.pluginName ?? '' })}
        icon={<PluginIcon icon={type.icon} />}
        trailing={<Badge>{action}</Badge>}
        onClick={onNeedsPlugin}
      >
        {type.title}
      </Row>
    )
  }

  return (
    <div className="new-project__types">
      <Input
        size="sm"
        ariaLabel={t('newProject.search')}
        placeholder={t('newProject.search')}
        value={query}
        onChange={(event) => setQuery(event.target.value)}
      />
      <div className="new-project__list">
        <div
          role="listbox"
          aria-label={t('newProject.chooseType')}
          onKeyDown={(event) => moveFocus(event, 'y')}
        >
          {ready.map(drawReady)}
        </div>
        {unready.length > 0 && <h4>{t(headingFor(unready))}</h4>}
        {unready.map(drawUnready)}
        {types && matching.length === 0 && <p>{t('newProject.noMatch')}</p>}
      </div>
    </div>
  )
}

function headingFor(unready: ProjectTypeEntry[]) {
  const toEnable = unready.filter((type) => type.action === 'enable').length
  if (toEnable === unready.length) return 'newProject.needsEnabling'
  return toEnable === 0 ? 'newProject.needsInstalling' : 'newProject.needsEither'
}
