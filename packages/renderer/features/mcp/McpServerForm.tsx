import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import { errorText } from '@larkspan/core/result.ts'
import { Check, Plus, X } from 'lucide-react'
import { useState } from 'react'
import { bridge } from '../../base/bridge.ts'
import { t, useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { Input } from '../../base/kit/Input.tsx'
import { Select } from '../../base/kit/Select.tsx'
import { useKeptState } from '../../base/kit/useKeptState.ts'
import { addServer, type NewServer, splitArguments } from './mcpServers.ts'

const TRANSPORTS = (['stdio', 'http', 'sse'] as const).map((value) => ({ value, label: value }))
const BLANK = {
  type: 'stdio' as NewServer['type'],
  name: '',
  command: '',
  args: '',
  url: '',
  autoApprove: false,
}

interface Verdict {
  ok: boolean
  text: string
}

export function McpServerForm() {
  const t = useText()
  const [form, setForm] = useKeptState('server', BLANK)
  const [verdict, setVerdict] = useState<Verdict>()
  const [isTesting, setTesting] = useState(false)
  const server = toServer(form)

  function passesCheck(): boolean {
    const problem = problemOf(server)
    setVerdict(problem && { ok: false, text: t(problem) })
    return !problem
  }

  async function add() {
    if (!passesCheck()) return
    const answer = await addServer(server)
    if (answer.ok) setForm({ ...BLANK, type: form.type, autoApprove: form.autoApprove })
    setVerdict(answer.ok ? undefined : { ok: false, text: answer.error })
  }

  async function test() {
    if (!passesCheck()) return
    setTesting(true)
    setVerdict(await testServer(server))
    setTesting(false)
  }

  const field = (key: 'name' | 'command' | 'args' | 'url') => {
    const label = t(`mcp.form.${key}`, { type: form.type })
    return (
      <Input
        value={form[key]}
        placeholder={label}
        ariaLabel={label}
        onChange={({ target }) => setForm({ ...form, [key]: target.value })}
      />
    )
  }

  return (
    <form
      className="mcp-form ui-stack"
      onSubmit={(event) => {
        event.preventDefault()
        void add()
      }}
    >
      <div className="mcp-form__identity">
        <Select
          options={TRANSPORTS}
          value={form.type}
          ariaLabel={t('mcp.form.transport')}
          onChange={(type) => setForm({ ...form, type })}
        />
        {field('name')}
      </div>
      {field(form.type === 'stdio' ? 'command' : 'url')}
      {form.type === 'stdio' && field('args')}
      <label className="ui-check-label">
        <input
          className="ui-check"
          type="checkbox"
          checked={form.autoApprove}
          onChange={({ target }) => setForm({ ...form, autoApprove: target.checked })}
        />
        {t('mcp.form.autoApprove')}
      </label>
      <div className="ui-actions">
        <Button type="submit" size="sm" variant="primary" icon={<Plus />}>
          {t('mcp.add')}
        </Button>
        <Button size="sm" loading={isTesting} onClick={test}>
          {t(isTesting ? 'mcp.test.running' : 'mcp.test')}
        </Button>
      </div>
      {verdict && (
        <p className={`ui-note ui-note--lines ui-tone--${verdict.ok ? 'success' : 'error'}`} role="status">
          {verdict.ok ? <Check /> : <X />}
          {verdict.text}
        </p>
      )}
    </form>
  )
}

function toServer({ type, name, command, args, url, autoApprove }: typeof BLANK): NewServer {
  // Servers are published with a whole line, such as "npx -y server". The path of a program may have blanks of its own.
  const [, program = command, more = ''] = /^\s*([\w.-]+)\s(.*)/.exec(command) ?? []
  const target =
    type === 'stdio'
      ? { command: program.trim().replace(/^"(.*)"$/, '$1'), args: splitArguments(`${more} ${args}`) }
      : { url: url.trim() }
  return { name: name.trim(), type, ...target, autoApprove }
}

function problemOf({ name, type, command, url }: NewServer): AppTextKey | undefined {
  if (!name) return 'mcp.form.noName'
  if (type === 'stdio') return command ? undefined : 'mcp.form.noCommand'
  if (!url) return 'mcp.form.noUrl'
  return URL.canParse(url) ? undefined : 'mcp.form.badUrl'
}

async function testServer(server: NewServer): Promise<Verdict> {
  try {
    const answer = await bridge.mcp.testConnection(server)
    if (!answer.ok) {
      const { error, needsAuth } = answer
      return { ok: false, text: needsAuth ? t('mcp.test.needsAuth', { error }) : error }
    }
    const n = answer.tools.length
    return {
      ok: true,
      text: t(n > 0 ? 'mcp.test.tools' : 'mcp.test.noTools', { n, names: answer.tools.join(', ') }),
    }
  } catch (error) {
    return { ok: false, text: t('mcp.test.failed', { error: errorText(error) }) }
  }
}
