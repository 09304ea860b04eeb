/** Whether projects of a type have a board and a port. */
import { mergeCapabilities } from '@larkspan/core/plugins/capabilities.ts'
import { pluginManager } from './manager.ts'

const EMBEDDED_TYPE = /^(?:product|arduino|firmware|esp-idf|stm32-cube|stm32-bare-.*)$/
const HARDWARE_CAPABILITY = /compile|upload|flash|serial|board|firmware|link/i

/** A type of an installed plugin counts when that plugin can do something with hardware. */
export function isEmbeddedProject(projectType = ''): boolean {
  if (EMBEDDED_TYPE.test(projectType)) return true
  return pluginManager
    .listManifests()
    .filter(({ projectTypes }) => projectTypes?.some(({ id }) => id === projectType))
    .some((manifest) => mergeCapabilities(manifest).some((name) => HARDWARE_CAPABILITY.test(name)))
}
