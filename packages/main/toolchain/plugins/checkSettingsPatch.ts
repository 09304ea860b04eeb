/** Whether a change that the page asks for fits the settings that a plugin declares or uses. */

import { flattenPatchLeaves } from '@larkspan/core/json/nestedRecords.ts'
import { declaredSettings } from '@larkspan/core/plugins/declaredSettings.ts'
import { isHttpUrl } from '@larkspan/core/plugins/validateManifest.ts'
import type { PluginManifest, PluginSetting } from '@larkspan/core/types/plugin.ts'
import type { PluginSettings } from '@larkspan/core/types/plugin-runtime.ts'
import { say } from '../../base/say.ts'

const MAX_URLS = 100
/**
 * Accepted from plugins that declare no settings, even if their manifest does not mention them.
 */
const HOST_KEYS = ['toolchain.detected', 'toolchain.available', 'toolchain.detectedAt', 'manualPath']

/** The first problem of the patch; nothing when it may be stored. */
export function checkSettingsPatch(manifest: PluginManifest, patch: PluginSettings): string | undefined {
  const declared = declaredSettings(manifest)
  // Declared settings make the check strict, on keys and values alike, and the lists below are
  // then not consulted. Without any, only the keys are checked and the values pass as they are.
  if (declared.length > 0) {
    const problem = validateSettingsPatch(patch, declared)
    return problem && say('plugins.settings.invalid', { problem })
  }
  const allowed = [...HOST_KEYS, ...referencedSettingsKeys(manifest)]
  const stray = flattenPatchLeaves(patch).find(([path]) => !allowed.includes(path))
  return stray && say('plugins.settings.unreferencedKey', { path: stray[0] })
}

/**
 * Searches the whole manifest as JSON text, so a reference counts wherever it stands:
 * `{settings.sdk.path}` in a command allows the key `sdk.path`. Keys may consist of letters,
 * digits, underscores and dots.
 */
function referencedSettingsKeys(manifest: PluginManifest): string[] {
  return JSON.stringify(manifest).match(/(?<=\{settings\.)[\w.]+(?=\})/g) ?? []
}

/**
 * Nested values are checked under their dotted path, and the first problem ends the search, so a
 * patch is accepted or refused as a whole.
 */
function validateSettingsPatch(patch: PluginSettings, declared: PluginSetting[]): string | undefined {
  for (const [path, value] of flattenPatchLeaves(patch)) {
    const setting = declared.find(({ key }) => key === path)
    if (!setting) return say('plugins.settings.undeclaredKey', { path })
    // Null and undefined fit every declared setting, whatever its type; the key itself must still
    // be declared.
    const problem = value !== undefined && value !== null && validateSettingValue(setting, value)
    if (problem) return `${path}: ${problem}`
  }
  return undefined
}

function validateSettingValue({ type, options = [] }: PluginSetting, value: unknown): string | undefined {
  switch (type) {
    case 'boolean':
    case 'number':
    case 'string': {
      // `typeof` would let `NaN` and infinity through as numbers. `Number.isFinite` refuses them
      // and does not convert, so the text `5` is no number either.
      const fits = type === 'number' ? Number.isFinite(value) : typeof value === type
      return fits ? undefined : say('plugins.settings.expectedType', { type, kind: typeof value })
    }
    case 'url':
      return isHttpUrl(value) ? undefined : say('plugins.settings.expectedUrl')
    case 'select': {
      // Compared as text, so an option `9600` accepts both the number and the string. A setting
      // without options accepts nothing.
      const values = options.map((option) => String(option.value))
      return values.includes(String(value))
        ? undefined
        : say('plugins.settings.expectedOption', { values: values.join(', ') })
    }
    case 'urlArray':
      // The list's length is checked before its entries, and an empty list fits.
      if (!Array.isArray(value)) return say('plugins.settings.expectedUrls')
      if (value.length > MAX_URLS) return say('plugins.settings.tooManyUrls', { max: MAX_URLS })
      return value.every(isHttpUrl) ? undefined : say('plugins.settings.badUrlEntry')
    case 'password':
      return undefined
  }
}
