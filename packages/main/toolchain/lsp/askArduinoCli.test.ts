import { join } from 'node:path'
import { expect, test } from 'vitest'
import { profileWithCli } from '../arduino/testing/profileWithCli.ts'
import { recipeForFiles } from './askArduinoCli.ts'

test('what a killed run has noted of the libraries does not hide them from the next', async () => {
  const entry = '[{"directory": "/", "file": "/includes.ino.cpp", "arguments": ["g++", "-Ihere"]}]'
  const { home } = profileWithCli(
    `[ -e "$5/libraries.cache" ] || echo '${entry}' > "$5/compile_commands.json"`,
    { 'asked/build/libraries.cache': '' },
  )
  const { signal } = new AbortController()
  const recipe = await recipeForFiles([], {
    fqbn: 'a:b:c',
    libraries: [],
    folder: join(home, 'asked'),
    signal,
  })
  expect(recipe?.command).toContain('-Ihere')
})
