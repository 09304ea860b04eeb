/** Keeps theme, motion and language on the document element, where style sheets and screen readers find them. */
import type { PageSettings } from '@larkspan/core/settings/settings.ts'
import { preferences } from '../base/state/preferences.ts'

const THEME_SWITCH_MS = 400

export function followAppearance(): () => void {
  const { classList } = document.documentElement
  let switching: ReturnType<typeof setTimeout> | undefined

  show(preferences.getState())
  return preferences.subscribe((now, before) => {
    const isNewTheme = now.theme !== before.theme
    if (isNewTheme && now.reducedMotion !== 'reduce') {
      classList.add('theme-switching')
      clearTimeout(switching)
      switching = setTimeout(() => classList.remove('theme-switching'), THEME_SWITCH_MS)
    }
    if (isNewTheme || now.reducedMotion !== before.reducedMotion || now.language !== before.language)
      show(now)
  })
}

function show({ theme, language, reducedMotion }: PageSettings): void {
  const page = document.documentElement
  page.lang = language
  page.dataset.theme = theme
  if (reducedMotion === 'system') delete page.dataset.reducedMotion
  else page.dataset.reducedMotion = reducedMotion
}
