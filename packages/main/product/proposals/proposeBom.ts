import { asNumber } from '@larkspan/core/json/coerce.ts'
import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { type Fields, fieldsOf, firstText, listOf, parseJson } from '@larkspan/core/json/jsonFields.ts'
import { type BomItem, partWithQuantity, unsourcedParts } from '@larkspan/core/product/hardware.ts'
import { oneLine } from '@larkspan/core/text/oneLine.ts'
import { asStoredJson } from '../productFiles.ts'
import { type Proposal, readOrRefuse } from './Proposal.ts'

export const MAX_BOM_ITEMS = 50

/** Replaces all parts, and those groups of the constraints that are given. */
export const proposeBom: Proposal = (root, args, write) => {
  const proposed = listOf(args.items).map(fieldsOf)
  if (proposed.length === 0) throw new Error('items 不能为空。')
  if (proposed.length > MAX_BOM_ITEMS)
    throw new Error(`器件最多 ${MAX_BOM_ITEMS} 项（收到 ${proposed.length} 项）。`)
  const items = proposed.map(checkItem)
  const unsourced = unsourcedParts(items)
  if (unsourced.length > 0) {
    throw new Error(
      `以下器件缺 source.url（数据手册 / 官网 / 商城链接）：${unsourced.join('、')}。\n整批未写入。先用 web_search / web_fetch 查证型号与出处；查不到就问用户，不要编。`,
    )
  }
  write('bom.json', asStoredJson({ items }))

  let aboutConstraints = ''
  if (isRecord(args.constraints)) {
    const oldText = readOrRefuse(root, 'constraints.json', 'bom.json 已写入，约束文件未动。')
    const constraints = mergeConstraints(fieldsOf(parseJson(oldText)), args.constraints)
    write('constraints.json', asStoredJson(constraints))
    aboutConstraints = `；constraints.json 已更新（引脚 ${constraints.pins.length} · 总线 ${constraints.buses.length}）`
  }
  const names = items.map((item) => `${item.role} ${partWithQuantity(item)}`).join('、')
  return `已写入 bom.json：${items.length} 个器件，全部 status=pending（等用户确认）${aboutConstraints}。\n${names}`
}

function checkItem(item: Fields, index: number): BomItem {
  const part = oneLine(item.part, 120)
  if (!part) throw new Error(`第 ${index + 1} 个器件没有 part（型号）。`)
  const source = fieldsOf(item.source)
  const url = firstText(source.url).trim()
  return {
    role: oneLine(item.role, 20) || 'other',
    part,
    qty: Math.max(1, Math.floor(asNumber(item.qty))),
    status: 'pending',
    source: /^https?:\/\//i.test(url) ? { type: oneLine(source.type, 20) || 'datasheet', url } : null,
  }
}

function mergeConstraints(old: Fields, { power, pins, buses }: Fields) {
  const checkPin = ({ pin, use, conflict }: Fields) => ({
    pin,
    use: oneLine(use, 40) || undefined,
    conflict: conflict === true,
  })
  const checkBus = ({ kind, addr, devices }: Fields) => ({
    kind: oneLine(kind, 12) || undefined,
    addr: oneLine(addr, 20) || undefined,
    devices: listOf(devices).flatMap((device) => oneLine(device, 40) || []),
  })
  return {
    power: { ...fieldsOf(old.power), ...fieldsOf(power) },
    pins: Array.isArray(pins) ? pins.map(fieldsOf).map(checkPin) : listOf(old.pins),
    buses: Array.isArray(buses) ? buses.map(fieldsOf).map(checkBus) : listOf(old.buses),
  }
}
