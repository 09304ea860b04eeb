/** What the agent's tools for a product answer: the user reads it in the step, the model corrects itself by it. */
import type { Texts } from '../lookup.ts'

export const proposalMessages = {
  'proposal.noProject': [
    '当前没有打开的产品项目。先让用户打开或新建一个产品项目。',
    'No product project is open. Ask the user to open or create one.',
  ],
  'proposal.noFolder': ['项目路径不存在：{path}', 'The project does not exist: {path}'],
  'proposal.notFolder': ['项目路径不是目录：{path}', 'The project is not a folder: {path}'],
  'proposal.unreadable': [
    '读取 {file} 失败（{error}）。{consequence}',
    '{file} could not be read ({error}). {consequence}',
  ],
  'proposal.nothingWritten': ['本次未写入。', 'Nothing was written.'],
  'proposal.nothing': ['无', 'none'],

  'criteria.none': [
    'criteria 不能为空。先把需求收敛成至少一条可验收条件再写。',
    'criteria is missing. Settle at least one criterion first.',
  ],
  'criteria.textKept': [
    '为避免覆盖现有正文，本次未写入。',
    'Nothing was written, to keep the text that is there.',
  ],
  'criteria.written': [
    '已写入 spec.json：{count} 条验收条件（confirmed: false，等用户在看板上确认）。\n{list}\n下一步：等用户确认后，再按条件做造型与选型。',
    'Wrote the criteria ({count}) to spec.json. The user confirms them on the board.\n{list}\nNext: shape and parts, once the user has confirmed.',
  ],

  'criteria.noText': ['第 {number} 条条件没有 text。', 'Criterion {number} has no text.'],
  'criteria.badId': [
    '条件 id "{id}" 不合法（字母开头，最多 16 位字母数字/下划线/短横线）。',
    'The id "{id}" is not valid (a letter, then up to 15 letters, digits, underscores or hyphens).',
  ],
  'criteria.twice': ['条件 id 重复："{id}"。', 'The id "{id}" is used twice.'],
  'criteria.taken': [
    '这些条件 id 已有通过的证据，但证明的是原来的条件，不是新写的：{ids}。每条都请换一个新的 id。',
    'There is evidence for these ids, but it proves the criteria that they stood for before: {ids}. Choose a new id for each.',
  ],

  'bom.none': ['items 不能为空。', 'items is missing.'],
  'bom.noSource': [
    '以下器件缺 source.url（数据手册 / 官网 / 商城链接）：{parts}。\n整批未写入。先用 web_search / web_fetch 查证型号与出处；查不到就问用户，不要编。',
    'These parts have no source.url (datasheet, maker or shop): {parts}.\nNothing was written. Look them up with web_search and web_fetch, or ask the user; do not invent one.',
  ],
  'bom.constraintsKept': [
    'bom.json 已写入，约束文件未动。',
    'bom.json was written; the constraints were left alone.',
  ],
  'bom.written': [
    '已写入 bom.json：{count} 个器件，全部 status=pending（等用户确认）。\n{list}',
    'Wrote the parts ({count}) to bom.json. The user confirms them.\n{list}',
  ],
  'bom.writtenWithConstraints': [
    '已写入 bom.json：{count} 个器件，全部 status=pending（等用户确认）；constraints.json 已更新（引脚 {pins} · 总线 {buses}）。\n{list}',
    'Wrote the parts ({count}) to bom.json, and constraints.json (pins: {pins} · buses: {buses}). The user confirms them.\n{list}',
  ],
  'bom.noPart': ['第 {number} 个器件没有 part（型号）。', 'Part {number} has no model name (part).'],

  'shape.listKept': [
    '为避免覆盖现有清单，本次未写入。',
    'Nothing was written, to keep the list that is there.',
  ],
  'shape.notJson': [
    'design/shape.json 存在但不是合法 JSON（可能被手改坏了）。请先修好它，或明确要整体覆盖。',
    'design/shape.json is not valid JSON (edited by hand, perhaps). Repair it first, or say that it is to be replaced.',
  ],
  'shape.filesMissing': [
    '已写入 design/shape.json，但以下文件还不存在：{files}。造型阶段会显示"阻塞"——记得真的把模型/视图生成出来（或从清单里去掉）。',
    'Wrote design/shape.json, but these files do not exist yet: {files}. The stage is blocked until they are made, or taken off the list.',
  ],
  'shape.written': [
    '已写入 design/shape.json：{size} · 源码 {model} · 网格 {mesh} · 视图 {views} 个（confirmed: false，等用户确认）。',
    'Wrote design/shape.json: {size} · model {model} · mesh {mesh} · views: {views}. The user confirms it.',
  ],
  'shape.noSize': ['无尺寸', 'no size'],
  'shape.missing': ['**缺**', '**missing**'],
  'shape.needsMesh': [
    '注意：没有 mesh，看板没有 3D 预览，造型阶段也不会算完成——把模型导出成 .stl（或由脚本生成三角面）再登记一次。',
    'Note: without a mesh there is no 3D preview, and the stage is not done. Export the model as .stl (or let a script make it) and register it.',
  ],
  'shape.badSize': [
    'dims 需要 w/h/d 三个正数（毫米）。只给一两个的话先补齐，或干脆不传 dims。',
    'dims needs all of w, h and d in millimetres. Complete it, or leave it out.',
  ],
  'shape.badPath': [
    '{name} 必须是项目内的相对路径（如 {example}），不能是绝对路径或含 ..。',
    '{name} must be a path inside the project, such as {example}: not an absolute one, and without "..".',
  ],
  'shape.tooManyViews': ['视图最多 {max} 个。', 'At most {max} views.'],
  'shape.badView': [
    '第 {number} 个视图的 file 必须是项目内相对路径（如 design/views/iso.png）。',
    'View {number}: file must be a path inside the project, such as design/views/iso.png.',
  ],

  'claim.none': [
    'claim 不能为空（一句话写清这条证据证明了什么）。',
    'claim is missing: say in one sentence what is proven.',
  ],
  'claim.notAdded': ['为避免写出重复 id，本次未追加。', 'Nothing was added, so that no id is used twice.'],
  'claim.nothingToVoid': [
    '找不到要作废的证据 {id}。现有 id：{ids}。',
    'The evidence {id}, which is to be voided, was not found. Ids: {ids}.',
  ],
  'claim.badResult': [
    'result 必须是 pass / fail / inconclusive（作废记录除外）。',
    'result must be pass, fail or inconclusive (unless this voids another entry).',
  ],
  'claim.unknownCriteria': [
    'covers 里的条件 id 不存在：{unknown}。spec.json 现有条件：{ids}。',
    'covers names criteria that do not exist: {unknown}. spec.json has: {ids}.',
  ],
  'claim.voidCoversNothing': [
    '作废记录不要带 covers —— 作废只针对旧证据本身。',
    'An entry that voids another proves nothing itself: leave out covers.',
  ],
  'claim.noLimits': [
    'result=pass 且 covers 非空时必须写 does_not_cover（这条证据没有证明到什么）。例如：["实物硬件行为", "未建模的外设"]。',
    'A pass that covers criteria needs does_not_cover, such as ["real hardware", "parts that are not simulated"].',
  ],
  'claim.badStage': [
    'stage 必须是 {stages} 之一（不要用 L0–L5）。',
    'stage must be one of {stages} (not L0 to L5).',
  ],
  'claim.added': [
    '已追加证据 {id}（{stage} · {result}）：{claim}\n覆盖 {hit}/{total} 条验收条件。',
    'Added the evidence {id} ({stage} · {result}): {claim}\n{hit} of {total} criteria are covered.',
  ],
  'claim.void': ['作废', 'voids another'],
  'claim.noIds': ['（空）', '(none)'],
} satisfies Texts
