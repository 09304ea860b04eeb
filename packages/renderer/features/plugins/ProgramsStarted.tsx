/** For the question whether to enable a plugin: what it will run on this computer. */
import { programsOf } from '@larkspan/core/plugins/programsOf.ts'
import { useEffect, useState } from 'react'
import { bridge } from '../../base/bridge.ts'
import { useText } from '../../base/i18n/text.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { ProgramList } from '../../base/kit/ProgramList.tsx'

/**
 * Reads the plugin's manifest and lists the command lines of the programs it declares, each
 * distinct line once. Until the manifest has arrived, and also when it is missing, fails to load
 * or names no program, the component renders nothing.
 */
export function ProgramsStarted({ pluginId }: { pluginId: string }) {
  const t = useText()
  const [commandLines, setCommandLines] = useState<string[]>([])
  useEffect(() => {
    bridge.plugins
      .getManifest(pluginId)
      .then(
        (manifest) => manifest && setCommandLines(programsOf(manifest).map((program) => program.commandLine)),
      )
      .catch(ignoreFailure)
  }, [pluginId])
  if (commandLines.length === 0) return null
  return (
    <>
      <p>{t('pluginManager.prompt.programs')}</p>
      <ProgramList programs={[...new Set(commandLines)]} />
    </>
  )
}
