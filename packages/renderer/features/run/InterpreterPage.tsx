/** The settings page that lists, for each language, what was detected and what the user has added. */
import './run.css'
import { errorText, type Result } from '@larkspan/core/result.ts'
import {
  type InterpreterList,
  LANGUAGE_LABELS,
  RUN_LANGUAGES,
  type RunLanguage,
} from '@larkspan/core/types/interpreters.ts'
import { Circle, CircleDot, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { bridge } from '../../base/bridge.ts'
import { useText } from '../../base/i18n/text.ts'
import { isWindows } from '../../base/isWindows.ts'
import { Badge } from '../../base/kit/Badge.tsx'
import { Button } from '../../base/kit/Button.tsx'
import { IconButton } from '../../base/kit/IconButton.tsx'
import { Input } from '../../base/kit/Input.tsx'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { PathLabel } from '../../base/kit/PathLabel.tsx'
import { Spinner } from '../../base/kit/Spinner.tsx'

/**
 * The names shown in the file dialog's filter. The record type demands an entry for each new
 * language.
 */
const FILTER_NAMES: Record<RunLanguage, string> = {
  python: 'Python',
  node: 'Node',
  cpp: 'Compiler',
  rust: isWindows ? 'Cargo/Rust' : 'Rust',
}

/**
 * Taken once, when the module loads, so the bridge must be in place by then.
 */
const { interpreters, config } = bridge

export function InterpreterPage() {
  const t = useText()
  const [lists, setLists] = useState<Record<RunLanguage, InterpreterList>>()
  // One request serves all cards. Until it answers `lists` is undefined, and each card shows a
  // spinner. `void` keeps the promise from being returned, as React would take a returned value
  // for the cleanup.
  useEffect(() => void interpreters.list().then(setLists, ignoreFailure), [])
  return (
    <div>
      <p className="settings__note">
        <b>{t('interpreters.heading')}</b> · {t('interpreters.note')}
      </p>
      {RUN_LANGUAGES.map((lang) => (
        <LanguageCard key={lang} lang={lang} listed={lists?.[lang]} />
      ))}
    </div>
  )
}

/**
 * Selecting, removing and adding all go through `change`, whose answer replaces this card's list
 * as a whole. The other cards keep theirs, because a change touches one language only.
 */
function LanguageCard({ lang, listed }: { lang: RunLanguage; listed?: InterpreterList }) {
  const t = useText()
  // The answer to a change is newer than the first listing, whichever comes first.
  const [changed, setChanged] = useState<InterpreterList>()
  const [typed, setTyped] = useState('')
  const [isBusy, setIsBusy] = useState(false)
  const [error, setError] = useState('')
  const list = changed ?? listed
  const label = LANGUAGE_LABELS[lang]

  // Sends a change and takes over its answer. A rejected request is turned into a failed result
  // first, so both kinds of failure end in `error` and the returned promise resolves either way.
  // The boolean tells `add` whether to empty the field.
  async function change(request: Promise<Result<{ lang: InterpreterList }>>): Promise<boolean> {
    setError('')
    const answer = await request.catch((failure) => ({ ok: false as const, error: errorText(failure) }))
    if (answer.ok) setChanged(answer.lang)
    else setError(answer.error)
    return answer.ok
  }

  async function add(path: string) {
    // Stops blank input, and also the empty string that `browse` passes on when no file was
    // picked.
    if (!path.trim()) return
    setIsBusy(true)
    // After a refusal the path is put into the field, so that one chosen in the dialog can be
    // corrected by hand too. The wait must end before `isBusy` is cleared, which it does even on
    // failure because `change` catches the rejection.
    setTyped((await change(interpreters.add(lang, path))) ? '' : path)
    setIsBusy(false)
  }

  // The second handler covers the dialog alone; failures of the adding itself are reported by
  // `change`.
  function browse() {
    config.pickFile(interpreterFileFilters(lang), null).then(
      (path) => add(path ?? ''),
      (failure) => setError(t('interpreters.pickFailed', { msg: errorText(failure) })),
    )
  }

  return (
    <section className="interpreter-card" aria-label={label}>
      <header>
        <b>{label}</b>
        <small>{t(`interpreters.kind.${lang}`)}</small>
        {!list && <Spinner size="sm" />}
      </header>
      {list?.items.length === 0 && <small>{t('interpreters.empty', { label })}</small>}
      {list?.items.map(({ path, label, source }) => {
        // At most the entry whose path equals `list.active` is marked. Pressing that one sends
        // undefined instead of its path, which makes the button a toggle. Within a row `label` is
        // the entry's own name and hides the language's label from above.
        const isActive = path === list.active
        return (
          <div key={path} className="interpreter-card__row">
            <IconButton
              size="sm"
              label={t('interpreters.select')}
              title={t(isActive ? 'interpreters.isActive' : 'interpreters.activate')}
              icon={isActive ? <CircleDot /> : <Circle />}
              aria-pressed={isActive}
              onClick={() => change(interpreters.setActive(lang, isActive ? undefined : path))}
            />
            {isActive ? <b>{label}</b> : <span>{label}</span>}
            {source === 'auto' && <Badge>{t('interpreters.auto')}</Badge>}
            <PathLabel path={path} />
            {source === 'manual' && (
              <IconButton
                size="sm"
                label={t('interpreters.remove')}
                icon={<X />}
                onClick={() => change(interpreters.remove(lang, path))}
              />
            )}
          </div>
        )
      })}
      <div className="interpreter-card__row">
        <Input
          size="sm"
          ariaLabel={t('interpreters.path', { label })}
          placeholder={t('interpreters.path', { label })}
          value={typed}
          onChange={(event) => setTyped(event.target.value)}
          onKeyDown={(event) => event.key === 'Enter' && !event.nativeEvent.isComposing && add(typed)}
        />
        <Button size="sm" loading={isBusy} onClick={() => add(typed)}>
          {t('interpreters.add')}
        </Button>
        <Button size="sm" onClick={browse}>
          {t('common.browse')}
        </Button>
      </div>
      {lang === 'python' && <small>{t('interpreters.pythonNote')}</small>}
      {error && (
        <p className="settings__error" role="alert">
          {error}
        </p>
      )}
    </section>
  )
}

/**
 * On Windows the choice is narrowed to what can be started there: "rust" gives one filter,
 * "Cargo/Rust" with exe, cmd and bat. Elsewhere programs need no extension, so the single filter
 * lets every file through.
 */
function interpreterFileFilters(lang: RunLanguage) {
  const own = { name: FILTER_NAMES[lang], extensions: isWindows ? ['exe', 'cmd', 'bat'] : ['*'] }
  // Only C++ on Windows gets a second filter, without a restriction.
  return isWindows && lang === 'cpp' ? [own, { name: 'All', extensions: ['*'] }] : [own]
}
