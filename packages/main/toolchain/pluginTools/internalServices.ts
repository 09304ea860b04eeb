/** The services that the core process itself offers to plugins, by the names that an `internal` binding uses. */

import { toolError } from '@larkspan/core/agent/toolError.ts'
import { errorText } from '@larkspan/core/result.ts'
import type { InternalMethod } from '../../base/tools/toolContext.ts'
import { skillTools } from '../../workspace/skills/skillTools.ts'
import { boardTools, setBoardOption } from '../arduino/boards/boardTools.ts'
import { compileTool } from '../arduino/compile/compileTool.ts'
import { uploadTool } from '../arduino/compile/uploadTool.ts'
import { libraryTools } from '../arduino/libraries/libraryTools.ts'
import { platformTools } from '../arduino/libraries/platformTools.ts'
import { toolchainStatusTool } from '../detection/toolchainStatusTool.ts'
import { pluginDevTools } from '../pluginChanges/pluginDevTools.ts'
import { portTools } from '../serial/portTools.ts'
import { serialLogTools } from '../serial/serialLogTools.ts'

/**
 * From a method's name to what runs it.
 */
type Service = Record<string, InternalMethod>

/**
 * Bindings find these by the exact keys, so renaming one cuts off the manifests that use it. Among
 * the spread tables of `arduinoCli`, a later one replaces an earlier entry of the same name.
 */
const internalServices: Record<string, Service> = {
  arduinoCli: { compile: compileTool, upload: uploadTool, ...boardTools, ...libraryTools, ...platformTools },
  toolchain: { status: toolchainStatusTool },
  serialport: portTools,
  serialLog: serialLogTools,
  state: { setBoardOption },
  skills: skillTools,
  pluginDev: pluginDevTools,
}

/**
 * Taken from the table, so a new service is listed without a second edit.
 */
export const SERVICE_NAMES = Object.keys(internalServices)

/** The method of exactly these names. What it throws becomes its answer, as a failure. */
export function findInternalMethod(serviceName: string, methodName: string): InternalMethod | undefined {
  // An unknown service becomes an empty table, so both misses end in undefined, which `runBinding`
  // turns into a refusal.
  const method = own(own(internalServices, serviceName) ?? {}, methodName)
  if (!method) return undefined
  return async (args, context) => {
    try {
      // The `await` is needed: a promise returned bare would reject outside this `try`, and the
      // failure would reach the caller as a throw.
      return await method(args, context)
    } catch (error) {
      return toolError(errorText(error))
    }
  }
}

/**
 * The names come from a manifest, and a plain lookup would also find inherited ones such as
 * `constructor`.
 */
const own = <T>(table: Record<string, T>, key: string) => (Object.hasOwn(table, key) ? table[key] : undefined)
