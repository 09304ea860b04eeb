/** The folders of an installation's tools, read from the list of tools that the installation carries. */
import { delimiter, dirname, join } from 'node:path'
import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { listOf } from '@larkspan/core/json/jsonFields.ts'
import { dotGet } from '@larkspan/core/json/nestedRecords.ts'
import type { ToolchainDetection } from '@larkspan/core/types/plugin.ts'
import type { ToolchainCandidate } from '@larkspan/core/types/plugin-runtime.ts'
import { isFolder, jsonOf } from '@larkspan/system/lookAround.ts'

const HOST_NAMES: unknown[] = process.platform === 'win32' ? ['win32', 'win64'] : [process.platform]

/** In the form of a search path; nothing when there is no such list or none of its tools is installed. */
export function deriveExportPath(
  { path, toolsPath }: ToolchainCandidate,
  { derive }: ToolchainDetection,
): string | undefined {
  if (!derive?.exportPathFrom) return undefined
  const file = join(path, derive.exportPathFrom)
  const base = toolsPath ? join(toolsPath, dirname(derive.exportPathFrom)) : dirname(dirname(file))
  const tools = listOf(dotGet(jsonOf(file), 'tools')).filter(isRecord)
  return tools.flatMap((tool) => foldersOfTool(tool, base)).join(delimiter) || undefined
}

function foldersOfTool(tool: Record<string, unknown>, base: string): string[] {
  const version = listOf(tool.versions)
    .map((entry) => dotGet(entry, 'name'))
    .find((name) => typeof name === 'string')
  if (typeof tool.name !== 'string' || !version) return []
  const folder = join(base, tool.name, version)
  if (!isFolder(folder)) return []
  const overrides = listOf(tool.platform_overrides)
    .filter(isRecord)
    .filter(({ platforms }) => listOf(platforms).some((name) => HOST_NAMES.includes(name)))
  const paths = [tool, ...overrides].map((entry) => entry.export_paths).findLast(Array.isArray) ?? [[]]
  return paths.map((segments) => join(folder, ...listOf(segments).map(String)))
}
