/** The last segment of a path with either separator; empty where the path ends in one. */
export const baseName = (path: string): string => path.split(/[/\\]/).at(-1)!
