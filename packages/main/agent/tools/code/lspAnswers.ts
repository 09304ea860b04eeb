/** A language server's answers as a model reads them: paths for addresses, and lines counted from 1. */
import { fieldsOf, firstText, listOf } from '@larkspan/core/json/jsonFields.ts'
import type { Diagnostic } from '@larkspan/core/types/lsp.ts'
import { say } from '../../../base/say.ts'
import { uriToPath } from '../../../toolchain/lsp/uris.ts'

/** In the order of the protocol's numbers, which begin at 1. */
const SYMBOL_KINDS =
  `File Module Namespace Package Class Method Property Field Constructor Enum Interface Function Variable Constant String
   Number Boolean Array Object Key Null EnumMember Struct Event Operator TypeParameter`.split(/\s+/)

export const kindName = (kind: unknown): string => SYMBOL_KINDS[Number(kind) - 1] ?? `kind${kind}`

export function describeDiagnostic({ severity, range, message }: Diagnostic): string {
  const label = severity === 1 ? 'Error' : severity === 2 ? 'Warning' : 'Info'
  return `[${label}]:${range.start.line + 1}:${range.start.character + 1} ${message}`
}

/** A line for the symbol, and indented ones for its children. */
export function outlineOf(symbol: unknown, depth = 0): string[] {
  const { kind, name, range, location, children } = fieldsOf(symbol)
  const line = lineOf(range ?? fieldsOf(location).range)
  const own = `${'  '.repeat(depth)}${kind ? `[${kindName(kind)}] ` : ''}${firstText(name) || say('lsp.unnamed')}${line ? ` :${line}` : ''}`
  return [own, ...listOf(children).flatMap((child) => outlineOf(child, depth + 1))]
}

export function describeLocation(location: unknown): string {
  const { targetUri, uri, targetRange, range, originSelectionRange } = fieldsOf(location)
  const origin = lineOf(originSelectionRange)
  return `${uriToPath(firstText(targetUri, uri))}:${lineOf(targetRange ?? range) ?? '?'}${origin ? ` ${say('lsp.from', { line: origin })}` : ''}`
}

export function hoverText(contents: unknown): string {
  return Array.isArray(contents)
    ? contents.map(hoverText).join('\n')
    : firstText(contents, fieldsOf(contents).value)
}

function lineOf(range: unknown): number | undefined {
  const { line } = fieldsOf(fieldsOf(range).start)
  return typeof line === 'number' ? line + 1 : undefined
}
