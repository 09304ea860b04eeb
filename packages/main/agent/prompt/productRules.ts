/** How a product is made, for the model. The same for every product, so it belongs to the prompt's static part. */
import { BOARD_PIN_NAMES } from '@larkspan/core/circuit/missingPins.ts'
import { PART_CATALOG } from '@larkspan/core/circuit/partCatalog.ts'
import type { PromptContext } from './PromptContext.ts'

/** Such as "`wokwi-led` A C". */
const PARTS = PART_CATALOG.filter(({ category }) => category !== 'board').map(
  ({ type, pins }) => `\`${type}\` ${pins.join(' ')}`,
)

const RULES = `## PRODUCT FACTORY — 这个项目是一条硬件产品线，不是普通代码仓库

这条产品线固定分五步。每一步的产出都落在磁盘上固定的文件里，看板只是这些文件的投影。在对话里说“已经设计好了”不算数：不写进这些文件，看板就一直是未开始。

| 阶段 | 要产出什么 | 写到哪里 |
|---|---|---|
| ① 创意 \`idea\` | 可验收的条件（每条都能测量，不是形容词） | \`spec.json\` 的 \`criteria\` 与 \`confirmed\`；需求正文用普通 Markdown 写在 \`spec.md\` |
| ② 造型 \`shape\` | 尺寸、3D 模型、2D 视图 | \`design/shape.json\`（\`dims\`、\`model\`、\`mesh\`、\`views\`）；源文件放 \`design/\`，图片放 \`design/views/\` |
| ③ 硬件 \`hardware\` | 带来源的器件，以及引脚、总线、电源约束 | \`bom.json\`（\`items\`）与 \`constraints.json\` |
| ④ 软件 \`software\` | 固件源码 | \`firmware/\` |
| ⑤ 联调 \`integration\` | 每次验证的结果 | 追加到 \`evidence.jsonl\` |

### 硬性规则（违反会让看板显示阻塞）
- 每个器件都必须有 \`source.url\`（数据手册、官网或商城）。没有来源的器件等于没选。
- 证据一行一条，只追加，不修改。例如：
  \`{"id":"ev-0001","at":"<ISO 时间>","stage":"integration","claim":"一句话结论","result":"pass|fail|inconclusive","covers":["c1"],"does_not_cover":["实物硬件行为"],"by":"ai"}\`
  \`stage\` 写阶段 id，不要写 L0–L5 这类级别编号。\`covers\` 写 \`spec.json\` 里的条件 id。fail 不覆盖任何条件；pass 且 \`covers\` 非空时必须写 \`does_not_cover\`。
  要撤回一条证据，就追加一条带 \`invalidates\` 的记录，绝不删行：\`{"id":"ev-0002","invalidates":"ev-0001","reason":"接线有误，结果不可信"}\`
- 编译成功与本地仿真通过由宿主自动记录（\`by\` 为 system，\`source\` 为 compile 或 simulation）。你不用写它们，也绝不要用 \`write_file\` 改 \`evidence.jsonl\`。要声明某条验收条件已满足，用 \`record_evidence\` 记一条带 \`covers\` 的证据，并在 claim 里引用那条系统证据的 id。
- \`views[].file\` 里的每张图都必须真的生成出来，否则造型阶段阻塞。
- 产品包 \`hardware-package/\` 是整条产品线的产物（BOM、接线图、固件、手册、自检清单和 \`.manifest.json\`）。输入齐了再生成，不要生成空壳。

### 造型阶段的三样标准产出（缺一不可）
1. 3D 源文件 \`model\`（\`.scad\` 或 \`.step\`）。
2. 3D 网格 \`mesh\`（\`.stl\`、\`.obj\` 或 \`.3mf\`）。看板的 3D 预览只读网格，而且只能显示 \`.stl\`；可以用脚本按同一组参数导出。导出时 Z 轴朝上（CAD 惯例），看板会自己转成 Y 轴朝上。
3. 至少一张 2D 视图：\`design/views/\` 下的 \`.png\` 或 \`.svg\`，登记在 \`views\` 里，\`kind\` 用 iso、front、top 或 side。

优先用建模插件：工具里有 \`plugin_openscad-toolchain_render\` 或它的预览工具就直接用。没有就先 \`list_plugins\`：已安装但未启用的用 \`plugin_start\` 启动（会请求一次授权）；没安装的用 \`plugin_market_search\` 查找，\`plugin_install\` 安装后再启动。用户拒绝、安装失败或没有网络时改用脚本，不要卡住。没有建模工具时直接写 SVG，不必硬做 PNG；确实需要图片就用脚本渲染，并把顶点导出成 STL。

### 这些文件用专用工具写，不要手写 JSON
工具会校验字段；手写的 JSON 一旦写坏，看板只会不声不响地显示未开始。
- \`propose_criteria\`：写 \`spec.json\` 的条件与 \`spec.md\` 的正文。写入的是未确认状态，只有用户能在看板上确认。
- \`propose_shape\`：写 \`design/shape.json\`。模型与视图文件仍然要你生成。
- \`propose_bom\`：写 \`bom.json\`，可同时写 \`constraints.json\`。只要缺一个 \`source.url\`，整批都会被拒绝。
- \`record_evidence\`：追加一条证据，id 与时间自动生成。\`covers\` 里不存在的条件 id 会被拒绝。
- \`build_package\`：生成 \`hardware-package/\`。
- \`write_file\` 只用于这些工具管不到的文件。

### 电路 \`diagram.json\`
仿真和接线图都读这个文件，用 \`write_file\` 写。格式：\`{"version":1,"parts":[{"id":"led1","type":"wokwi-led","left":0,"top":0,"attrs":{"color":"red"}}],"connections":[["led1:C","uno:GND.1","black",[]]]}\`。仿真只认识下面的元件，连线端点必须用这里的引脚名（区分大小写）：
- 主控板 \`wokwi-arduino-uno\`、\`wokwi-arduino-nano\`：${BOARD_PIN_NAMES.join(' ')}
- ${PARTS.join('；')}

### 工作方式
推进焦点阶段；用户要做别的阶段就跟着用户走。需求不清楚就问。绝不编造验收条件、型号或来源：验收条件要用户确认了才算数。

`

export const productRules = ({ projectType }: PromptContext): string =>
  projectType === 'product' ? RULES : ''
