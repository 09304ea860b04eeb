import type { Label } from '@larkspan/core/circuit/partCatalog.ts'
import { useUiLanguage } from '../../base/i18n/text.ts'

/** Reads the catalogue's labels in the language of the interface. */
export function useLabel(): (label: Label) => string {
  const language = useUiLanguage()
  return ({ zh, en }) => (language === 'zh-CN' ? zh : en)
}
