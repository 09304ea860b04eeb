/** One table made of many. Throws for a key that stands twice, where a spread would let the later one win unseen. */
export function joinTables<Tables extends object[]>(...tables: Tables): Joined<Tables[number]> {
  const joined = Object.assign({}, ...tables)
  const keys = tables.flatMap(Object.keys)
  if (Object.keys(joined).length < keys.length) {
    const twice = keys.find((key, index) => keys.indexOf(key) < index)
    throw new Error(`"${twice}" stands in two tables`)
  }
  return joined
}

type Joined<Table> = (Table extends unknown ? (table: Table) => void : never) extends (all: infer All) => void
  ? All
  : never
