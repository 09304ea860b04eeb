/** The simulator's two requests. It runs in the page; here it gets its firmware and leaves its evidence. */
import { attempt, errorText } from '@larkspan/core/result.ts'
import type { SomeHandlers } from '../base/handlerTypes.ts'
import { validateProjectPath } from '../workspace/project/trust.ts'
import { loadFirmware } from './loadFirmware.ts'
import { recordSimulationEvidence } from './recordEvidence.ts'

export const simulatorHandlers = {
  'sim:loadFirmware': ({ projectPath }) => attempt(() => loadFirmware(validateProjectPath(projectPath))),

  'sim:recordPass': (report) => {
    try {
      return recordSimulationEvidence(validateProjectPath(report.projectPath), report)
    } catch (error) {
      return { ok: false, recorded: false, error: errorText(error) }
    }
  },
} satisfies SomeHandlers
