import { type ComponentType, createElement, useEffect, useState } from 'react'

/**
 * A module's component that is loaded when it is first drawn, and is nothing until then. It shows as soon as it is
 * there, where a `Suspense` would hold it back for 300 ms. A failed load is thrown while drawing.
 */
export function lazyView<Module, Name extends keyof Module>(load: () => Promise<Module>, name: Name) {
  let View: ComponentType<object> | undefined
  // biome-ignore lint/correctness/noComponentHookFactories: called once, where a module is loaded
  return function LazyView(
    props: Module[Name] extends (props: infer Props) => unknown ? Props & object : never,
  ) {
    const [outcome, setOutcome] = useState<{ error?: unknown }>()
    const isLoaded = View !== undefined
    useEffect(() => {
      if (isLoaded) return
      load().then(
        (module) => {
          View = module[name] as ComponentType<object>
          setOutcome({})
        },
        (error) => setOutcome({ error }),
      )
    }, [isLoaded])
    if (outcome?.error) throw outcome.error
    return View ? createElement(View, props) : null
  }
}
