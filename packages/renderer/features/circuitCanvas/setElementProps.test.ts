import { expect, test, vi } from 'vitest'

test('a button that was pressed is up again when the simulation begins anew', async () => {
  vi.stubGlobal(
    'CSSStyleSheet',
    class {
      replaceSync() {}
    },
  )
  const { setElementProps } = await import('./setElementProps.ts')
  const button = new (customElements.get('wokwi-pushbutton') as any)()
  setElementProps(button)
  button.pressed = true
  setElementProps(button, undefined, { pressed: true })
  setElementProps(button)
  expect(button.pressed).toBe(false)
})
