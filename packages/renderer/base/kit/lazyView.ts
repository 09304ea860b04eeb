import { type ComponentType, createElement, useEffect, useState } from 'react'
import { onConnect } from '../bridge.ts'
import { t } from '../i18n/text.ts'
import { showToast } from './showToast.ts'

/**
 * A module's component that is loaded when it is first drawn, and is nothing until then. It shows as soon as it is
 * there, where a `Suspense` would hold it back for 300 ms. A failed load, as without the core process, is only told: the rest
 * of the window may hold unsaved text. It is loaded again once a lost connection is back, or when the component next
 * comes on screen.
 */
export function lazyView<Module, Name extends keyof Module>(load: () => Promise<Module>, name: Name) {
  let View: ComponentType<object> | undefined
  // biome-ignore lint/correctness/noComponentHookFactories: called once, where a module is loaded
  return function LazyView(
    props: Module[Name] extends (props: infer Props) => unknown ? Props & object : never,
  ) {
    const [, drawAgain] = useState({})
    const isLoaded = View !== undefined
    useEffect(() => {
      if (isLoaded) return
      const loadAndDraw = () =>
        load().then(
          (module) => {
            View = module[name] as ComponentType<object>
            drawAgain({})
          },
          (error) => {
            console.error('Could not load a view:', error)
            showToast(t('app.viewNotLoaded'))
          },
        )
      void loadAndDraw()
      return onConnect(loadAndDraw)
    }, [isLoaded])
    return View ? createElement(View, props) : null
  }
}
