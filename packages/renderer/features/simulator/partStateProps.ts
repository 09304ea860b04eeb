/** A part's state in the words of the element that draws it. */
import type { PartState } from '@larkspan/emulator/messages.ts'
import type { ElementProps } from '../circuitCanvas/setElementProps.ts'

const [OLED_WIDTH, OLED_HEIGHT] = [128, 64]

const known = new WeakMap<PartState, ElementProps>()

/** The same record for the same state, so that only the parts which have changed are drawn again. */
export function partStateProps(state: PartState): ElementProps {
  if (!known.has(state)) known.set(state, translate(state))
  return known.get(state)!
}

function translate(state: PartState): ElementProps {
  switch (state.kind) {
    case 'rgb':
      return { ledRed: state.r, ledGreen: state.g, ledBlue: state.b }
    case 'buzzer':
      return { hasSignal: state.signal }
    case 'ldr':
      return { ledDO: !state.digital, ledPower: true }
    case 'seg7':
      return { values: state.values, colonValue: state.colon }
    case 'ssd1306':
      return { imageData: pictureOf(state.pixels) }
    // These elements name their properties as the states name their fields, or show nothing.
    case 'board':
    case 'led':
    case 'button':
    case 'pot':
    case 'servo':
    case 'hcsr04':
    case 'dht22':
    case 'lcd':
      return state
  }
}

function pictureOf(pixels: Uint8Array): ImageData {
  const picture = new ImageData(OLED_WIDTH, OLED_HEIGHT)
  for (let y = 0; y < OLED_HEIGHT; y++) {
    for (let x = 0; x < OLED_WIDTH; x++) {
      const isLit = pixels[(y >> 3) * OLED_WIDTH + x]! & (1 << (y & 7))
      const at = 4 * (y * OLED_WIDTH + x)
      picture.data.fill(0xff, isLit ? at : at + 3, at + 4)
    }
  }
  return picture
}
