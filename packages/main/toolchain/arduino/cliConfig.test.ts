import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { setWorkspacePath } from '../../base/settings/store.ts'
import { setPluginSettings } from '../plugins/settings.ts'
import { addPlugin, freshProfile } from '../plugins/testing/freshProfile.ts'
import { applyEnvContributions } from './cliConfig.ts'

const withUrls = (...additionalUrls: string[]) => ({ environment: { arduino: { additionalUrls } } })

function writtenFor(workspace: string): string {
  setWorkspacePath(workspace)
  applyEnvContributions()
  return readFileSync(process.env.ARDUINO_CONFIG_FILE!, 'utf8').replace(/ {2}data:.*\n {2}builtin:\n.*\n/, '')
}

test.each([
  ['/项目 a/b#c', '/项目 a/b#c'],
  ['/My #1 boards', '"/My #1 boards"'],
  ['/a: "b"', '"/a: \\"b\\""'],
])('the workspace %s is written so that YAML reads it back', (workspace, value) => {
  freshProfile()
  expect(writtenFor(workspace)).toBe(`directories:\n  user: ${value}\n`)
})

test("board indexes: those of active plugins or their settings, then the user's own, each once", () => {
  freshProfile({
    'arduino/arduino-cli.yaml': 'urls:\r\n  - https://own\r\n  - https://a\r\n  # - https://old\r\n',
  })
  addPlugin('a', withUrls('https://a', ''))
  addPlugin('off', withUrls('https://off'), false)
  addPlugin('emptied', withUrls('https://emptied'))
  setPluginSettings('emptied', withUrls())
  expect(writtenFor('/w')).toBe(
    'directories:\n  user: /w\nboard_manager:\n  additional_urls:\n    - https://a\n    - https://own\n',
  )
})

test("the user's own proxy is kept", () => {
  freshProfile({
    'arduino/arduino-cli.yaml': 'network:\r\n  user_agent_ext: x\r\n  proxy: http://gate:3128\r\n',
  })
  expect(writtenFor('/w')).toContain('network:\n  proxy: http://gate:3128\n')
})
