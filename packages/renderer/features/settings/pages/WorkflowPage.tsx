import { useDraftText } from '../settingsDraft.ts'
import { ChoiceRow } from './draftRows.tsx'

const DISPLAYS = ['compact', 'standard', 'detailed'] as const
const TIMINGS = ['onComplete', 'onNextSend'] as const

export function WorkflowPage() {
  const t = useDraftText()
  return (
    <>
      <ChoiceRow
        isWide
        setting="aiWorkDisplay"
        label="settings.steps"
        desc="settings.steps.desc"
        options={DISPLAYS.map((value) => ({ value, label: t(`settings.steps.${value}`) }))}
      />
      <ChoiceRow
        isWide
        setting="aiCollapseTiming"
        label="settings.collapse"
        desc="settings.collapse.desc"
        options={TIMINGS.map((value) => ({ value, label: t(`settings.collapse.${value}`) }))}
      />
    </>
  )
}
