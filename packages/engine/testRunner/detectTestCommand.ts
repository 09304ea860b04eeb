/** The command that runs a folder's tests, by the files that it holds. */
import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { fieldsOf, firstText } from '@larkspan/core/json/jsonFields.ts'
import { jsonOf } from '@larkspan/system/lookAround.ts'

/** What `npm init` writes. It fails, but is no test. */
const PLACEHOLDER_SCRIPT = 'no test specified'
const PYTEST = 'python -m pytest -v'
const UNITTEST = 'python -m unittest discover -v'

/** `succeeds` runs a command there. */
export async function detectTestCommand(
  folder: string,
  succeeds: (command: string) => Promise<boolean>,
): Promise<string | undefined> {
  const has = (name: string) => existsSync(join(folder, name))
  const script = firstText(fieldsOf(fieldsOf(jsonOf(join(folder, 'package.json'))).scripts).test).trim()
  if (script && !script.includes(PLACEHOLDER_SCRIPT)) return script
  if (['pytest.ini', 'pyproject.toml', 'setup.cfg'].some(has)) return PYTEST
  if (has('tests') && has('requirements.txt')) return UNITTEST
  if (has('go.mod')) return 'go test ./...'
  if (has('Cargo.toml')) return 'cargo test'
  if (!readdirSync(folder).some((name) => /^test_.*\.py$/.test(name))) return undefined
  return (await succeeds('python -m pytest --version')) ? PYTEST : UNITTEST
}
