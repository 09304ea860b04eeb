/** From a project's flat listing to its tree, and from the tree to the rows that show. */
import type { ProjectFileEntry } from '@larkspan/core/types/project.ts'

export interface TreeNode {
  name: string
  /** From the project's folder, with slashes. */
  relPath: string
  fullPath: string
  /** Only folders have them. */
  children?: TreeNode[]
  isLink?: boolean
}

export interface TreeRow {
  node: TreeNode
  depth: number
}

/** Made with the first tree: the system's sorting rules take long to load, and the start screen needs none. */
let names: Intl.Collator | undefined

/** Digits compare by value: part2 comes before part10. */
function byName(a: string, b: string): number {
  names ??= new Intl.Collator(undefined, { numeric: true })
  return names.compare(a, b)
}

export const toSlashes = (path: string): string => path.replaceAll('\\', '/')

/** The folder that holds a path with slashes; the empty text at the top. */
export const slashParent = (path: string): string => path.slice(0, Math.max(0, path.lastIndexOf('/')))

/** The listing names a folder only when it is empty; all others are found in the paths of what they hold. */
export function buildFileTree(projectPath: string, entries: readonly ProjectFileEntry[]) {
  const roots: TreeNode[] = []
  const childrenByFolder = new Map([['', roots]])

  function childrenOf(relPath: string, isLink?: boolean): TreeNode[] {
    let children = childrenByFolder.get(relPath)
    if (!children) {
      children = []
      childrenByFolder.set(relPath, children)
      const name = relPath.slice(relPath.lastIndexOf('/') + 1)
      const fullPath = `${toSlashes(projectPath)}/${relPath}`
      childrenOf(slashParent(relPath)).push({ name, relPath, fullPath, children, isLink })
    }
    return children
  }

  for (const { name, path, relativePath, isDir, isLink } of entries) {
    const relPath = toSlashes(relativePath)
    if (isDir) childrenOf(relPath, isLink)
    else childrenOf(slashParent(relPath)).push({ name, relPath, fullPath: path, isLink })
  }
  for (const children of childrenByFolder.values())
    children.sort((a, b) => rankOf(a) - rankOf(b) || byName(a.name, b.name))

  return {
    roots,
    fileCount: entries.filter((entry) => !entry.isDir).length,
    folderCount: childrenByFolder.size - 1,
  }
}

/** Depth first, without what lies in a collapsed folder. */
export function visibleRows(
  nodes: readonly TreeNode[],
  collapsed: ReadonlySet<string>,
  depth = 0,
): TreeRow[] {
  return nodes.flatMap((node) => [
    { node, depth },
    ...(node.children && !collapsed.has(node.relPath)
      ? visibleRows(node.children, collapsed, depth + 1)
      : []),
  ])
}

/** Folders, then sketches, then headers, then the rest. */
function rankOf({ name, children }: TreeNode): number {
  if (children) return 0
  if (name.endsWith('.ino')) return 1
  return name.endsWith('.h') ? 2 : 3
}
