/** The command that runs a folder's tests, by the files that it holds. */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { fieldsOf, firstText } from '@larkspan/core/json/jsonFields.ts'
import { jsonOf, listNames } from '@larkspan/system/lookAround.ts'

/** What `npm init` writes. It fails, but is no test. */
const PLACEHOLDER_SCRIPT = 'no test specified'
const PYTEST = 'python -m pytest -v'
const UNITTEST = 'python -m unittest discover -v'
/** Beside the code, or in a folder of their own. */
const PYTHON_TEST_FOLDERS = ['', 'tests', 'test']
const PYTHON_TEST = /^test_.*\.py$/

/** `succeeds` runs a command there. */
export async function detectTestCommand(
  folder: string,
  succeeds: (command: string) => Promise<boolean>,
): Promise<string | undefined> {
  const has = (name: string) => existsSync(join(folder, name))
  const script = firstText(fieldsOf(fieldsOf(jsonOf(join(folder, 'package.json'))).scripts).test).trim()
  if (script && !script.includes(PLACEHOLDER_SCRIPT)) return script
  if (['pytest.ini', 'pyproject.toml', 'setup.cfg'].some(has)) return PYTEST

  const place = PYTHON_TEST_FOLDERS.find((name) =>
    listNames(join(folder, name)).some((file) => PYTHON_TEST.test(file)),
  )
  const isPython = has('tests') && has('requirements.txt')
  if (!isPython) {
    if (has('go.mod')) return 'go test ./...'
    if (has('Cargo.toml')) return 'cargo test'
    if (place === undefined) return undefined
  }
  if (await succeeds('python -m pytest --version')) return PYTEST
  // unittest enters only packages by itself.
  return place && !has(join(place, '__init__.py')) ? `${UNITTEST} -s ${place}` : UNITTEST
}
