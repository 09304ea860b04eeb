/** Which toolchain plugin serves a project: the one its descriptor names, else the one its files call for. Nothing is cached. */
import { existsSync } from 'node:fs'
import { capabilityBinding, impliedCapabilities } from '@larkspan/core/plugins/capabilities.ts'
import { devicePanelOf, isBoardSelector, isPortSelector } from '@larkspan/core/plugins/devicePanelOf.ts'
import { detectProjectType } from '@larkspan/core/project/detectProjectType.ts'
import { ARDUINO_PLUGIN_ID, type PluginManifest } from '@larkspan/core/types/plugin.ts'
import type { ToolchainInfo } from '@larkspan/core/types/plugin-runtime.ts'
import { listNames } from '@larkspan/system/lookAround.ts'
import { descriptorPath, readDescriptor } from '../../workspace/project/descriptor.ts'
import { pluginManager } from '../plugins/manager.ts'
import { loadRegistry } from '../plugins/registry.ts'
import { claimedProjectType, holdsFirmware, matchProjectDetection } from './projectMarkers.ts'

type Toolchain = NonNullable<ToolchainInfo['toolchain']>

const TYPES_WITH_TOOLCHAIN = ['arduino', 'firmware', 'product']

/** Null when that plugin is missing or off: a project that is bound never falls back to another. */
export async function resolveActiveToolchainId(projectPath?: string): Promise<string | null> {
  const id = projectPath ? await wantedPluginId(projectPath) : ARDUINO_PLUGIN_ID
  return id && pluginManager.isActive(id) ? id : null
}

/** The same, with all that the page needs to offer compiling and uploading, or to ask for a toolchain. */
export async function resolveActiveToolchainInfo(projectPath?: string): Promise<ToolchainInfo> {
  const id = await resolveActiveToolchainId(projectPath)
  const manifest = id ? pluginManager.getManifest(id) : null
  if (!projectPath) {
    return {
      toolchain: manifest && describeToolchain(manifest, 'default'),
      noDescriptor: false,
      inactiveMatches: [],
      needsToolchain: false,
    }
  }
  const noDescriptor = !existsSync(descriptorPath(projectPath))
  return {
    toolchain: manifest && describeToolchain(manifest, noDescriptor ? 'inferred' : 'descriptor'),
    noDescriptor,
    inactiveMatches: inactiveMatches(projectPath).map(({ id, name }) => ({
      pluginId: id,
      name,
      isDeclined: loadRegistry().get(id)?.refusal === 'declined',
    })),
    needsToolchain: await projectNeedsToolchain(projectPath),
  }
}

/** By the descriptor, else by the markers of any installed plugin, else by the names in the folder itself. */
export function resolveProjectTypeOf(projectPath: string): string {
  return (
    readDescriptor(projectPath)?.projectType ||
    claimedProjectType(projectPath, pluginManager.listManifests()) ||
    detectProjectType(listNames(projectPath))
  )
}

async function wantedPluginId(projectPath: string): Promise<string | undefined> {
  const { toolchain, projectType } = readDescriptor(projectPath) ?? {}
  if (!toolchain) return inferToolchainByFiles(projectPath)
  if (toolchain === 'none') return projectType === 'product' ? ARDUINO_PLUGIN_ID : undefined
  return toolchain === 'arduino-cli' ? ARDUINO_PLUGIN_ID : toolchain
}

/** A plugin that builds nothing may recognise a project too, or have made it. That is then run like any other. */
const isToolchain = (manifest: PluginManifest | null) =>
  manifest !== null && impliedCapabilities(manifest).length > 0

const servesFilesOf = (projectPath: string) => (manifest: PluginManifest) =>
  isToolchain(manifest) && matchProjectDetection(projectPath, manifest)

async function inferToolchainByFiles(projectPath: string): Promise<string | undefined> {
  const claimant = pluginManager.listActiveManifests().find(servesFilesOf(projectPath))
  return claimant?.id ?? ((await holdsFirmware(projectPath)) ? ARDUINO_PLUGIN_ID : undefined)
}

/** The plugins that would serve the project if they were on, the descriptor's own choice first. */
function inactiveMatches(projectPath: string): PluginManifest[] {
  const inactive = pluginManager.listManifests().filter(({ id }) => !pluginManager.isActive(id))
  const bound = readDescriptor(projectPath)?.toolchain
  const type = resolveProjectTypeOf(projectPath)
  // The project itself would switch it on, had the user been asked before.
  const isHeldBack = ({ id, activation }: PluginManifest) =>
    !!loadRegistry().get(id)?.refusal && activation?.projectTypes?.includes(type)
  const fits = (manifest: PluginManifest) =>
    servesFilesOf(projectPath)(manifest) || (isToolchain(manifest) && isHeldBack(manifest))
  return [
    ...inactive.filter(({ id }) => id === bound),
    ...inactive.filter(({ id }) => id !== bound).filter(fits),
  ]
}

async function projectNeedsToolchain(projectPath: string): Promise<boolean> {
  const { projectType = '', toolchain = '' } = readDescriptor(projectPath) ?? {}
  return (
    TYPES_WITH_TOOLCHAIN.includes(projectType) ||
    isToolchain(pluginManager.getManifest(toolchain)) ||
    pluginManager.listManifests().some(servesFilesOf(projectPath)) ||
    (await holdsFirmware(projectPath))
  )
}

function describeToolchain(manifest: PluginManifest, source: Toolchain['source']): Toolchain {
  const selectors = devicePanelOf(manifest)?.selectors ?? []
  return {
    pluginId: manifest.id,
    name: manifest.name,
    capabilities: impliedCapabilities(manifest),
    compileOutput: resolveCompileOutput(manifest),
    needsBoard: selectors.some(isBoardSelector),
    needsPort: selectors.some(isPortSelector),
    source,
  }
}

function resolveCompileOutput(manifest: PluginManifest): string | undefined {
  const { transport, internal } = manifest.tools?.find(({ name }) => name === 'compile') ?? {}
  const usesArduinoCli =
    transport === 'internal' && internal?.service === 'arduinoCli' && internal.method === 'compile'
  return capabilityBinding(manifest, 'compile')?.output || (usesArduinoCli ? 'avr-gcc' : undefined)
}
