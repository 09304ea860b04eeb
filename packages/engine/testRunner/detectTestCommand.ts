/** The command that runs a folder's tests, by the files that it holds. */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { fieldsOf, firstText } from '@larkspan/core/json/jsonFields.ts'
import { jsonOf } from '@larkspan/system/lookAround.ts'

/** What `npm init` writes. It fails, but is no test. */
const PLACEHOLDER_SCRIPT = 'no test specified'

export function detectTestCommand(folder: string): string | undefined {
  const has = (name: string) => existsSync(join(folder, name))
  const script = firstText(fieldsOf(fieldsOf(jsonOf(join(folder, 'package.json'))).scripts).test).trim()
  if (script && !script.includes(PLACEHOLDER_SCRIPT)) return script
  if (['pytest.ini', 'pyproject.toml', 'setup.cfg'].some(has)) return 'python -m pytest -v'
  if (has('tests') && has('requirements.txt')) return 'python -m unittest discover -v'
  if (has('go.mod')) return 'go test ./...'
  return has('Cargo.toml') ? 'cargo test' : undefined
}
