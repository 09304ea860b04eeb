/**
 * Every mistake in a plugin's folder that its author can mend: those that keep it from being installed, and those with
 * which it installs and then lacks a part. Whoever gets a finished package is not bothered with the latter.
 */
import { join } from 'node:path'
import { type Language, textLookup } from '@larkspan/core/i18n/lookup.ts'
import { manifestTexts } from '@larkspan/core/i18n/texts/manifestTexts.ts'
import { type Fields, fieldsOf, firstText, listOf } from '@larkspan/core/json/jsonFields.ts'
import { examineManifest } from '@larkspan/core/plugins/validateManifest.ts'
import { isFile } from '@larkspan/system/lookAround.ts'
import { within } from '@larkspan/system/pathGuard.ts'

const describe = textLookup(manifestTexts)

export function packageProblems(manifest: Fields, language: Language, folder: string): string[] {
  const { views, devicePanel, mcpServers } = manifest
  const pages = listOf(views).map((view, index) => ({ view, at: `views[${index}]` }))
  pages.push({ view: fieldsOf(devicePanel).detailView, at: 'devicePanel.detailView' })
  const unserved = pages.flatMap(({ view, at }) => {
    const entry = firstText(fieldsOf(view).entry)
    return entry && !isServed(folder, entry)
      ? describe('notServed', language, { at: `${at}.entry`, value: entry })
      : []
  })
  const idle = listOf(mcpServers).flatMap((server, index) =>
    fieldsOf(server).command ? [] : describe('required', language, { at: `mcpServers[${index}].command` }),
  )
  return [...examineManifest(manifest, language), ...unserved, ...idle]
}

/** Only files below `ui` are given to a view. */
function isServed(folder: string, entry: string): boolean {
  const file = join(folder, entry.replace(/[?#].*/, ''))
  return within(join(folder, 'ui'), file) && isFile(file)
}
