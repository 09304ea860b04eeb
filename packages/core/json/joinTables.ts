/** One table made of many. Throws for a key that stands twice, where a spread would let the later one win unseen. */
export function joinTables<Tables extends object[]>(...tables: Tables): Joined<Tables[number]> {
  const joined: Record<string, unknown> = {}
  for (const [key, value] of tables.flatMap(Object.entries)) {
    if (Object.hasOwn(joined, key)) throw new Error(`"${key}" stands in two tables`)
    joined[key] = value
  }
  return joined as Joined<Tables[number]>
}

type Joined<Table> = (Table extends unknown ? (table: Table) => void : never) extends (all: infer All) => void
  ? All
  : never
