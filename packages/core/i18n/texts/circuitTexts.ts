import { type Texts, textLookup } from '../lookup.ts'

/** What is wrong with a circuit. The page, its worker and the core process all read these. */
export const circuitTexts = {
  'diagram.notJson': ['diagram.json 不是合法 JSON：{message}', 'diagram.json is not valid JSON: {message}'],
  'diagram.notObject': ['diagram.json 顶层不是对象', 'diagram.json does not hold an object'],
  'diagram.noParts': ['diagram.json 缺少 parts 数组', 'diagram.json has no list of parts'],
  'diagram.badPart': ['跳过了一个缺少 id/type 的元件', 'Skipped a part without an id or a type'],
  'diagram.duplicatePart': [
    '元件 id 重复：{id}（只保留第一个）',
    'Two parts have the id {id}: only the first is kept',
  ],
  'diagram.badWire': ['跳过了一条格式不对的连线', 'Skipped a wire that is written wrongly'],
  'diagram.wireWithoutPart': [
    '连线端点指向不存在的元件：{from} ↔ {to}',
    'A wire ends at a part that does not exist: {from} ↔ {to}',
  ],
  'diagram.wireWithoutPin': [
    '连线端点缺少引脚名：{from} ↔ {to}',
    'A wire has an end without a pin name: {from} ↔ {to}',
  ],
  'wiring.noSuchPin': [
    '{end}：元件没有这个引脚，这条连线不起作用（它的引脚：{pins}）',
    '{end}: the part has no such pin, so the wire does nothing (its pins: {pins})',
  ],
  'diagram.tooLarge': [
    '电路过大：只读取前 {parts} 个元件和 {wires} 条连线',
    'The circuit is too large: only its first {parts} parts and {wires} wires are read',
  ],
  'wiring.unknownPart': [
    '{id}：仿真不认识 {type}，经过它的连线可能不通',
    '{id}: the simulator does not know {type}, so what is wired through it may not work',
  ],
  'wiring.parallelLcd': [
    '{id}：并口 LCD 暂不支持行为（P2 只做 I2C 模式）',
    '{id}: a parallel LCD cannot be simulated yet (choose the I2C interface in its properties)',
  ],
  'wiring.i2cNotWired': [
    '{id}：SDA/SCL 没有接到 A4/A5，I2C 器件不会响应',
    '{id}: SDA/SCL are not wired to A4/A5, so the I2C device will not answer',
  ],
  'wiring.shortCircuit': [
    '短路：{supply} 和 {other} 用导线直接连在一起，实物会烧坏（拆掉它们之间的导线）',
    'Short circuit: {supply} and {other} are joined by wires alone, and a real board may burn out (take away the wire between them)',
  ],
  'wiring.heldInReset': [
    'RESET 一直和 GND 连着，板子停在复位状态，程序不会运行（拆掉这条连线，或在中间接一个按键）',
    'RESET is always joined with GND, so the board never starts the sketch (take that wire away, or put a button into it)',
  ],
  'wiring.resetAtSupply': [
    '{id}：RESET 本来就是高电平，按键的另一侧又接在电源上，按下去没有变化（把那一侧改接 GND）',
    '{id}: RESET is high already and the other side of the button leads to the supply, so pressing it changes nothing (wire that side to GND instead)',
  ],
  'wiring.shortWhenPressed': [
    '{id}：一按下就短路，电源直接接到 GND（按键的一侧和电源或 GND 之间少了一个电阻）',
    '{id}: pressing it is a short circuit, the supply straight to GND (a resistor is missing between one of its sides and the supply or GND)',
  ],
  'wiring.buttonOpen': [
    '{id}：按键的另一侧没有接线，按下去不起作用（1 和 2 两侧各接一根线）',
    '{id}: nothing is wired to its other side, so pressing it does nothing (one wire belongs to a leg 1, one to a leg 2)',
  ],
  'wiring.noResistor': [
    '{id}：LED 没有串联电阻，实物的 LED 或给它供电的引脚会烧坏（串联一个 220 Ω 左右的电阻）',
    '{id}: without a resistor a real LED, or the pin that feeds it, may burn out (put one of some 220 Ω in series with each LED)',
  ],
  'wiring.tooMuchResistance': [
    '{id}：{resistors} 的阻值太大，流过的电流太小，LED 不会亮（换成 220 Ω 左右的电阻）',
    '{id}: with {resistors} so little current flows that the LED stays dark (take a resistor of some 220 Ω)',
  ],
  'wiring.joinedPins': [
    '{pins} 用导线直接连在一起：仿真算不出这种接法；实物上，其中作为输出的引脚可能烧坏（拆掉它们之间的导线）',
    '{pins} are joined by wires alone: the simulator cannot follow that, and on a real board a pin that is an output may burn out (take away the wire between them)',
  ],
  'wiring.sharedPin': [
    '{id}：它们的信号都接到引脚 {pin}，互相干扰，哪个都不能正常工作（让它们各用一个引脚）',
    '{id}: their signals meet at pin {pin} and disturb each other, so none of them works as it should (give each a pin of its own)',
  ],
  'wiring.shortWhenTurned': [
    '{id}：SIG 直接接在电源或 GND 上，旋到头就会短路（SIG 应接模拟引脚）',
    '{id}: SIG is wired to the supply or GND, so turned to one end it is a short circuit (SIG belongs to an analog pin)',
  ],
  'wiring.sameRail': [
    '{id}：按键和引脚上的电阻接在同一极，按下去没有变化（一个接 5V，另一个接 GND）',
    '{id}: the button and the resistor at its pin lead to the same pole, so pressing it changes nothing (wire one to 5V and the other to GND)',
  ],
  'wiring.otherCommonPin': [
    '{id}：{pins} 的接法与所选的公共端极性相反，不会亮（在属性里换成另一种，或把 {pins} 接到另一极）',
    '{id}: {pins} is not wired as its common polarity needs, so it stays dark (choose the other one in its properties, or wire {pins} to the other pole)',
  ],
  'wiring.ledReversed': [
    '{id}：这样接没有电流流过，LED 不会亮（长脚 A 接正极一侧，短脚 C 接 GND 一侧）',
    '{id}: wired like this no current flows, so the LED stays dark (A belongs to the positive side, C to the side of GND)',
  ],
  'wiring.tooManyLeds': [
    '{id}：这一路上的 LED 一共需要 {volts} V，电压不够，点不亮（让每个 LED 各走一路，各串一个电阻）',
    '{id}: the LEDs in this row need {volts} V together, more than there is, so they stay dark (give each a way and a resistor of its own)',
  ],
  'wiring.openEnd': [
    '{id}：{pins} 和板子之间没有电流能流过，所以没有反应（后面少接一根线，或者那里有 LED 接反了）',
    '{id}: no current can flow between {pins} and the board, so it does nothing (a wire is missing further on, or an LED there is the wrong way round)',
  ],
  'wiring.notFollowed': [
    '{id}：仿真还算不出这种接法，这里显示的不可信',
    '{id}: the simulator cannot follow this wiring, so do not trust what it shows here',
  ],
  'wiring.noSupply': [
    '{id}：{pins} 没有接线，缺了它实物不会工作',
    '{id}: nothing is wired to {pins}, and without that a real part does not work',
  ],
  'wiring.deadEnd': [
    '{id}：{pins} 接在 {deadEnd} 上，在那里得不到它需要的电或信号，实物不会工作（供电接 5V 和 GND，信号接程序里用的引脚）',
    '{id}: {pins} is wired to {deadEnd}, which does not give it the power or the signal that it needs, so a real part does not work (power comes from 5V and GND, signals from the pins that the sketch uses)',
  ],
  'wiring.wrongPole': [
    '{id}：{pins} 接反了电源正负极，实物不会工作，还可能烧坏（GND 接 GND，另一极接电源）',
    '{id}: wired to the wrong pole of the supply at {pins}, so a real part does not work, and may burn out (GND belongs to GND, the other pole to the supply)',
  ],
  'wiring.signalAtRail': [
    '{id}：{pins} 接在了电源或 GND 上，程序读写不了它（把 {pins} 接到程序里用的引脚）',
    '{id}: {pins} is wired to the supply or GND, so the sketch cannot reach it (wire {pins} to the pin that the sketch uses)',
  ],
  'wiring.swappedOutputs': [
    '{id}：AO 和 DO 接反了，程序读不到连续变化的亮度（AO 接模拟引脚 A0 到 A5，DO 接数字引脚）',
    '{id}: AO and DO are exchanged, so the sketch cannot read how bright it is (AO belongs to an analog pin, A0 to A5, and DO to a digital one)',
  ],
  'wiring.i2cWrongPin': [
    '{line} 接在 {pin}，Uno/Nano 的 I2C 固定是 {fixed}（Wire 只会用 {fixed}）',
    '{line} is wired to {pin}; on an Uno/Nano it is always {fixed} (Wire uses only {fixed})',
  ],
} satisfies Texts

export const tCircuit = textLookup(circuitTexts)
