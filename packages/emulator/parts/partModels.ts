import type { WiredPartType } from '@larkspan/core/circuit/partCatalog.ts'
import { photoresistorModel, potentiometerModel } from './analogModels.ts'
import { buzzerModel } from './buzzerModel.ts'
import { dht22Model } from './dht22Model.ts'
import { hcsr04Model } from './hcsr04Model.ts'
import { lcd1602Model } from './lcd1602Model.ts'
import { ledModel, rgbLedModel } from './ledModels.ts'
import type { PartModel } from './PartModel.ts'
import { pullModel, pushbuttonModel } from './pushbuttonModel.ts'
import { servoModel } from './servoModel.ts'
import { sevenSegmentModel } from './sevenSegmentModel.ts'
import { ssd1306Model } from './ssd1306Model.ts'

/** A part of the catalogue that is missing here does not compile. */
const models: Record<WiredPartType, PartModel> = {
  'wokwi-led': ledModel,
  'wokwi-rgb-led': rgbLedModel,
  'wokwi-pushbutton': pushbuttonModel,
  'wokwi-resistor': pullModel,
  'wokwi-potentiometer': potentiometerModel,
  'wokwi-buzzer': buzzerModel,
  'wokwi-servo': servoModel,
  'wokwi-photoresistor-sensor': photoresistorModel,
  'wokwi-7segment': sevenSegmentModel,
  'wokwi-hc-sr04': hcsr04Model,
  'wokwi-dht22': dht22Model,
  'wokwi-lcd1602': lcd1602Model,
  'wokwi-ssd1306': ssd1306Model,
}

export const PART_MODELS = new Map<string, PartModel>(Object.entries(models))
