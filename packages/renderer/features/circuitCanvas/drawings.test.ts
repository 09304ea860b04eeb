import '@wokwi/elements'
import { elementPropsFor } from '@larkspan/core/circuit/partAttributes.ts'
import { PART_CATALOG } from '@larkspan/core/circuit/partCatalog.ts'
import { expect, test, vi } from 'vitest'

/** A misspelt pin can be wired in the drawing and reaches no model; a misspelt attribute changes nothing. */
test.each(PART_CATALOG.filter(({ category }) => category !== 'board'))(
  '$type has the pins and attributes of its drawing',
  ({ type, pins, attrs }) => {
    vi.stubGlobal('ImageData', class {})
    const Element = customElements.get(type) as any
    const { pinInfo } = Object.assign(new Element(), elementPropsFor(type))
    expect(pins).toEqual(expect.arrayContaining(pinInfo.map(({ name }: { name: string }) => name)))
    const drawn = attrs.filter(({ target }) => target !== 'behavior').map(({ key }) => key)
    expect([...Element.elementProperties.keys()]).toEqual(expect.arrayContaining(drawn))
  },
)
