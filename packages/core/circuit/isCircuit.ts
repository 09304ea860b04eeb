/** Lines of a circuit depend on each other wherever they stand: two edits of one are never merged by their places. */
export const isCircuit = (path: string): boolean => /(?:^|[/\\])diagram\.json$/.test(path)
