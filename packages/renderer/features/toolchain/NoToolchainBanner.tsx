/** Offers a toolchain to a project that needs one and has none. */
import { TriangleAlert } from 'lucide-react'
import { useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { editorStore } from '../editor/editorStore.ts'
import { toolchainStore } from './toolchainStore.ts'

export function NoToolchainBanner() {
  const t = useText()
  const projectPath = editorStore((state) => state.project?.path)
  const lacksToolchain = toolchainStore((state) => state.needsToolchain && !state.info && !state.loading)
  if (projectPath === undefined || !lacksToolchain) return null
  return (
    <div className="banner" role="status">
      <TriangleAlert />
      <span>{t('editor.noToolchain')}</span>
      <Button size="sm" onClick={() => toolchainStore.getState().requestManualSelect(projectPath)}>
        {t('editor.chooseToolchain')}
      </Button>
    </div>
  )
}
