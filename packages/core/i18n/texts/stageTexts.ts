import { type Texts, textLookup } from '../lookup.ts'

/** Where each stage of a product stands. The page shows these; the model reads the Chinese ones. */
export const stageTexts = {
  'idea.none': ['还没有验收条件', 'No criteria yet'],
  'idea.waiting': ['{n} 条验收条件待确认', '{n} to confirm'],
  'idea.done': ['{n} 条验收条件已确认', '{n} confirmed'],
  'shape.none': ['还没有 2D/3D 结构', 'No 2D/3D structure yet'],
  'shape.missing': ['引用的结构文件不存在：{missing}', 'Missing files: {missing}'],
  'shape.noMesh': ['还没有 3D 网格（.stl）：3D 预览要靠它', 'No mesh (.stl) yet: the 3D preview needs one'],
  'shape.noViews': ['还没有 2D 视图（俯视/正视/等轴测）', 'No 2D views yet (top, front, isometric)'],
  'shape.waiting': ['{n} 个视图待确认', '{n} to confirm'],
  'shape.done': ['{n} 个视图 + 3D 网格已确认', 'Confirmed (mesh, views:\u00a0{n})'],
  'hardware.none': ['还没有选型', 'No parts selected yet'],
  'hardware.unsourced': ['有器件缺来源，需补齐或替换', 'A part has no source: add one or replace it'],
  'hardware.waiting': ['{n} 个器件待确认', '{n} to confirm'],
  'hardware.done': ['{n} 个器件已确认', '{n} confirmed'],
  'software.none': ['还没有固件', 'No firmware yet'],
  'software.waiting': ['{n} 个文件，还没有编译证据', 'Not built yet (files:\u00a0{n})'],
  'software.failed': ['{n} 个文件，最近一次编译未通过', 'The last build failed (files:\u00a0{n})'],
  'software.changed': ['{n} 个文件，改动后还没有编译', 'Changed since the last build (files:\u00a0{n})'],
  'software.done': ['{n} 个文件，编译通过', 'Build passed (files:\u00a0{n})'],
  'integration.none': ['还没有联调记录', 'No bring-up records yet'],
  'integration.failed': ['有联调项未通过', 'A bring-up check failed'],
  'integration.covered': ['覆盖 {hit}/{total} 条验收条件', '{hit}/{total} criteria covered'],
  'integration.firmwareChanged': [
    '覆盖 {hit}/{total} 条验收条件；证明之后固件又改过',
    '{hit}/{total} covered; firmware changed since',
  ],
  'integration.circuitChanged': [
    '覆盖 {hit}/{total} 条验收条件；证明之后电路又改过',
    '{hit}/{total} covered; circuit changed since',
  ],
  'integration.recorded': [
    '覆盖 {hit}/{total} 条验收条件；{auto} 条系统证据（编译/仿真）',
    '{hit}/{total} criteria covered; recorded runs: {auto}',
  ],
} satisfies Texts

export const tStage = textLookup(stageTexts)
