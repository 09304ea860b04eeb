/** A product's outer form, as `design/shape.json` lists it. Paths are relative to the project. */
import { asNumber } from '../json/coerce.ts'
import { fieldsOf, firstText, listOf, parseJson } from '../json/jsonFields.ts'

export interface ShapeView {
  kind: string
  file: string
  label?: string
}

export interface ProductShape {
  unit: string
  /** Width, depth and height. */
  dims: { w: number; h: number; d: number } | null
  /** The 3-D source, such as a `.scad` file. */
  model: string | null
  mesh: string | null
  views: ShapeView[]
  confirmed: boolean
}

export const EMPTY_SHAPE: ProductShape = {
  unit: 'mm',
  dims: null,
  model: null,
  mesh: null,
  views: [],
  confirmed: false,
}

/** Never fails: what cannot be read is empty. */
export function parseShape(json = ''): ProductShape {
  const stored = fieldsOf(parseJson(json))
  const size = fieldsOf(stored.dims)
  const dims = { w: asNumber(size.w), h: asNumber(size.h), d: asNumber(size.d ?? size.depth) }
  return {
    unit: firstText(stored.unit, EMPTY_SHAPE.unit),
    dims: Object.values(dims).every((length) => length > 0) ? dims : null,
    model: normalizeProjectPath(firstText(stored.model)) || null,
    mesh: normalizeProjectPath(firstText(stored.mesh)) || null,
    views: listOf(stored.views)
      .map(fieldsOf)
      .map(({ kind, file, label }) => ({
        kind: firstText(kind, 'view'),
        file: normalizeProjectPath(firstText(file)),
        label: typeof label === 'string' ? label : undefined,
      }))
      .filter(({ file }) => file),
    confirmed: stored.confirmed === true,
  }
}

/** Spells a path as the project's listing does: forward slashes, no "." and no empty segments. It guards nothing. */
export const normalizeProjectPath = (path: string): string =>
  path
    .trim()
    .split(/[\\/]+/)
    .filter((segment) => segment !== '.')
    .join('/')

/** A mesh alone is no shape yet. */
export const hasShape = ({ model, views, dims }: ProductShape): boolean =>
  Boolean(model || dims || views.length)

/** The model, the mesh and the views' pictures, as far as they are named. */
export const shapeFiles = ({ model, mesh, views }: ProductShape): string[] =>
  [model, mesh, ...views.map(({ file }) => file)].filter((file) => file !== null)

/** "120×80×45 mm" */
export const sizeOf = ({ dims, unit }: ProductShape): string | undefined =>
  dims ? `${dims.w}×${dims.h}×${dims.d} ${unit}` : undefined
