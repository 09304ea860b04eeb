import './hooks.css'
import { listOf } from '@larkspan/core/json/jsonFields.ts'
import { useEffect, useState } from 'react'
import { bridge } from '../../base/bridge.ts'
import { useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { Card } from '../../base/kit/Card.tsx'
import { Input } from '../../base/kit/Input.tsx'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { Note } from '../../base/kit/Note.tsx'
import { Select } from '../../base/kit/Select.tsx'
import { showToast } from '../../base/kit/showToast.ts'
import { Toggle } from '../../base/kit/Toggle.tsx'
import { useKeptState } from '../../base/kit/useKeptState.ts'
import { setPreference } from '../../base/state/preferences.ts'
import { type HookRow, hookRowOf, hooksOf } from './hookRows.ts'

const EVENTS = ['PreToolUse', 'PostToolUse'] as const
const FAIL_MODES = ['allow', 'block'] as const

/** Nothing is stored before its own Save. */
export function HooksPage() {
  const t = useText()
  const [stored, setStored] = useState<HookRow[]>()
  const [edited, setRows, dropEdits] = useKeptState<HookRow[] | undefined>('hooks', undefined)
  const rows = edited ?? stored
  // `preferences` cannot tell "no hooks" from "not loaded", and saving that would delete them all.
  useEffect(() => {
    bridge.config.get('hooks').then((hooks) => setStored(listOf(hooks).map(hookRowOf)), ignoreFailure)
  }, [])

  async function save(shown: HookRow[]) {
    const answer = await setPreference('hooks', hooksOf(shown))
    if (answer.ok) {
      setStored(shown)
      dropEdits()
    }
    showToast(
      answer.ok
        ? t('hooks.saved')
        : t('hooks.saveFailed', { error: answer.error || t('hooks.unknownError') }),
    )
  }

  return (
    <div className="settings__form">
      <Note>{t('hooks.intro')}</Note>
      {rows?.map((row, index) => (
        <HookCard
          key={row.key}
          row={row}
          onEdit={(change) => setRows(rows.with(index, { ...row, ...change }))}
          onDelete={() => setRows(rows.toSpliced(index, 1))}
        />
      ))}
      <div className="ui-actions">
        <Button disabled={!rows} onClick={() => rows && setRows([...rows, hookRowOf()])}>
          {t('hooks.add')}
        </Button>
        <Button variant="primary" disabled={!rows} onClick={() => rows && save(rows)}>
          {t('hooks.save')}
        </Button>
        {edited && (
          <Button variant="ghost" onClick={dropEdits}>
            {t('hooks.discard')}
          </Button>
        )}
      </div>
    </div>
  )
}

interface HookCardProps {
  row: HookRow
  onEdit(change: Partial<HookRow>): void
  onDelete(): void
}

function HookCard({ row, onEdit, onDelete }: HookCardProps) {
  const t = useText()
  const drawField = (name: 'name' | 'command' | 'args' | 'matchTools') => (
    <Input
      size="sm"
      autoFocus={name === 'name' && !row.command} // a new hook; a stored one has a command
      ariaLabel={t(`hooks.${name}`)}
      placeholder={t(`hooks.${name}.placeholder`)}
      value={row[name]}
      onChange={(event) => onEdit({ [name]: event.target.value })}
    />
  )
  return (
    <Card className="hook ui-stack">
      <div>
        <Select
          size="sm"
          ariaLabel={t('hooks.event')}
          options={EVENTS.map((value) => ({ value, label: value }))}
          value={row.event}
          onChange={(event) => onEdit({ event })}
        />
        {drawField('name')}
        <Toggle
          ariaLabel={t('hooks.enabled')}
          checked={row.enabled}
          onChange={(enabled) => onEdit({ enabled })}
        />
        <Button size="sm" variant="ghost" onClick={onDelete}>
          {t('hooks.delete')}
        </Button>
      </div>
      <div>{drawField('command')}</div>
      <div>
        {drawField('args')}
        {drawField('matchTools')}
      </div>
      <div>
        <span className="ui-note">{t('hooks.failMode')}</span>
        <Select
          size="sm"
          ariaLabel={t('hooks.failMode')}
          options={FAIL_MODES.map((value) => ({ value, label: t(`hooks.failMode.${value}`) }))}
          value={row.failMode}
          onChange={(failMode) => onEdit({ failMode })}
        />
      </div>
    </Card>
  )
}
