/** The parts that the simulator knows: their names, pins, and the attributes that do something. */

export interface Label {
  zh: string
  en: string
}

export interface AttributeDef {
  key: string
  type: 'color' | 'string' | 'boolean' | 'number' | 'enum'
  /** Who reads it: the drawing, the simulation, or both. */
  target: 'visual' | 'behavior' | 'both'
  default: string
  label: Label
  min?: number
  max?: number
  options?: { value: string; label: Label }[]
}

export interface PartCatalogEntry {
  type: string
  label: Label
  category: 'board' | 'output' | 'input' | 'basic'
  pins: string[]
  attrs: AttributeDef[]
  /** Pins that are one inside the part. */
  pinGroups?: string[][]
}

type Limits = Pick<AttributeDef, 'min' | 'max' | 'options'>

const attr = (
  key: string,
  type: AttributeDef['type'],
  target: AttributeDef['target'],
  initial: string,
  [zh, en]: [string, string],
  limits?: Limits,
): AttributeDef => ({ key, type, target, default: initial, label: { zh, en }, ...limits })

const choices = (...rows: [value: string, zh: string, en: string][]): Limits => ({
  options: rows.map(([value, zh, en]) => ({ value, label: { zh, en } })),
})

const part = <Kind extends string, Category extends PartCatalogEntry['category']>(
  kind: Kind,
  category: Category,
  [zh, en]: [string, string],
  pins: string,
  attrs: AttributeDef[] = [],
  pinGroups?: string[][],
): PartCatalogEntry & { type: `wokwi-${Kind}`; category: Category } => ({
  type: `wokwi-${kind}`,
  label: { zh, en },
  category,
  pins: pins.match(/\S+/g) ?? [],
  attrs,
  pinGroups,
})

const COLOR = attr('color', 'color', 'visual', 'red', ['颜色', 'Color'])
const LABEL = attr('label', 'string', 'visual', '', ['标签', 'Label'])
const i2cAddress = (address: string) =>
  attr('i2cAddress', 'string', 'behavior', address, ['I2C 地址', 'I2C address'])
const common = (limits: Limits) =>
  attr('common', 'enum', 'behavior', 'anode', ['公共端极性', 'Common polarity'], limits)

// biome-ignore format: a table, one attribute to a line
export const PART_CATALOG = [
  part('arduino-uno', 'board', ['Arduino Uno', 'Arduino Uno'], ''),
  part('arduino-nano', 'board', ['Arduino Nano', 'Arduino Nano'], ''),
  part('led', 'output', ['LED', 'LED'], 'A C', [
    COLOR,
    LABEL,
    attr('flip', 'boolean', 'visual', '', ['水平翻转', 'Flip']),
    attr('gamma', 'number', 'behavior', '2.8', ['亮度 gamma', 'Brightness gamma'], { min: 0.1, max: 10 }),
    attr('fps', 'number', 'behavior', '80', ['平均帧率', 'Averaging fps'], { min: 1, max: 1000 }),
  ]),
  part('rgb-led', 'output', ['RGB LED', 'RGB LED'], 'R COM G B', [
    common(choices(
      ['anode', '共阳（低电平点亮）', 'Common anode (active low)'],
      ['cathode', '共阴（高电平点亮）', 'Common cathode (active high)'],
    )),
  ]),
  part('7segment', 'output', ['七段数码管', '7-segment display'], 'A B C D E F G DP DIG1 DIG2 DIG3 DIG4 COM COM.1 COM.2 CLN', [
    attr('digits', 'number', 'both', '1', ['位数', 'Digits'], {
      min: 1,
      max: 4,
      options: ['1', '2', '3', '4'].map((value) => ({ value, label: { zh: `${value} 位`, en: `${value} digit` } })),
    }),
    common(choices(
      ['anode', '共阳（段低亮）', 'Common anode (segment low)'],
      ['cathode', '共阴（段高亮）', 'Common cathode (segment high)'],
    )),
    attr('colon', 'boolean', 'both', '', ['冒号', 'Colon']),
    attr('color', 'color', 'visual', 'red', ['点亮的颜色', 'Lit color']),
    attr('background', 'color', 'visual', 'black', ['背景色', 'Background']),
    attr('pins', 'enum', 'visual', 'top', ['引脚样式', 'Pin style'], choices(
      ['top', '顶部', 'Top'],
      ['extend', '两侧', 'Extended'],
      ['none', '不显示', 'None'],
    )),
  ], [['COM.1', 'COM.2']]),
  part('lcd1602', 'output', ['LCD1602（I2C）', 'LCD1602 (I2C)'], 'GND VCC SDA SCL', [
    attr('pins', 'enum', 'both', 'i2c', ['接口', 'Interface'], choices(
      ['i2c', 'I2C（PCF8574）', 'I2C (PCF8574)'],
      ['full', '并口（暂不支持行为）', 'Parallel (no behavior yet)'],
    )),
    i2cAddress('0x27'),
    attr('color', 'color', 'visual', 'black', ['文字颜色', 'Text color']),
    attr('background', 'enum', 'visual', 'green', ['背光颜色', 'Backlight color'], choices(
      ['green', '绿色', 'Green'],
      ['blue', '蓝色', 'Blue'],
    )),
  ]),
  part('ssd1306', 'output', ['OLED 128×64', 'OLED 128×64'], 'DATA CLK DC RST CS 3V3 VIN GND', [i2cAddress('0x3c')]),
  part('servo', 'output', ['舵机', 'Servo'], 'GND V+ PWM', [
    attr('horn', 'enum', 'visual', 'single', ['舵盘', 'Horn'], choices(
      ['single', '单臂', 'Single'],
      ['double', '双臂', 'Double'],
      ['cross', '十字', 'Cross'],
    )),
    attr('hornColor', 'color', 'visual', '#ccc', ['舵盘颜色', 'Horn color']),
  ]),
  part('buzzer', 'output', ['蜂鸣器', 'Buzzer'], '1 2'),
  part('pushbutton', 'input', ['按键', 'Pushbutton'], '1.l 1.r 2.l 2.r', [
    COLOR,
    LABEL,
    attr('xray', 'boolean', 'visual', '', ['显示内部接线', 'Show internals']),
    attr('bounce', 'enum', 'behavior', '1', ['触点抖动', 'Contact bounce'], choices(['1', '开', 'On'], ['0', '关', 'Off'])),
  ], [['1.l', '1.r'], ['2.l', '2.r']]),
  part('potentiometer', 'input', ['电位器', 'Potentiometer'], 'GND SIG VCC', [
    attr('value', 'number', 'both', '0', ['当前值', 'Value'], { min: 0, max: 1023 }),
    attr('min', 'number', 'both', '0', ['最小值', 'Minimum']),
    attr('max', 'number', 'both', '1023', ['最大值', 'Maximum']),
    attr('step', 'number', 'visual', '1', ['步进', 'Step']),
  ]),
  part('photoresistor-sensor', 'input', ['光敏电阻', 'Photoresistor'], 'VCC GND DO AO', [
    attr('lux', 'number', 'behavior', '500', ['光照（lux）', 'Light (lux)'], { min: 0.1, max: 100_000 }),
    attr('threshold', 'number', 'behavior', '2.5', ['DO 阈值（V）', 'DO threshold (V)'], { min: 0, max: 5 }),
    attr('rl10', 'number', 'behavior', '50', ['10lux 阻值（kΩ）', 'Resistance at 10 lux (kΩ)'], { min: 0.1 }),
    attr('gamma', 'number', 'behavior', '0.7', ['阻值曲线 gamma', 'Resistance gamma'], { min: 0.1, max: 5 }),
  ]),
  part('dht22', 'input', ['温湿度 DHT22', 'DHT22'], 'VCC SDA NC GND', [
    attr('temperature', 'number', 'behavior', '24', ['温度（°C）', 'Temperature (°C)'], { min: -40, max: 80 }),
    attr('humidity', 'number', 'behavior', '40', ['湿度（%）', 'Humidity (%)'], { min: 0, max: 100 }),
  ]),
  part('hc-sr04', 'input', ['超声波 HC-SR04', 'HC-SR04'], 'VCC TRIG ECHO GND', [
    attr('distance', 'number', 'behavior', '400', ['距离（cm）', 'Distance (cm)'], { min: 2, max: 400 }),
  ]),
  part('resistor', 'basic', ['电阻', 'Resistor'], '1 2', [
    attr('value', 'string', 'visual', '220', ['阻值（Ω）', 'Resistance (Ω)']),
  ]),
]

type Part = (typeof PART_CATALOG)[number]
/** All parts but the boards. */
export type WiredPartType = Exclude<Part, { category: 'board' }>['type']
export type InputPartType = Extract<Part, { category: 'input' }>['type']

export const findCatalogEntry = (type: string): PartCatalogEntry | undefined =>
  PART_CATALOG.find((entry) => entry.type === type.toLowerCase())

/** Every input and output has one; boards and the resistor have none. */
export const hasBehaviorModel = (type: string): boolean =>
  ['input', 'output'].includes(findCatalogEntry(type)?.category ?? '')
