/** Whether a folder is a library's, or holds some: what lies there goes when the library's next version comes. */
export const isInLibrary = (folder: string): boolean => /[\\/]libraries([\\/]|$)/i.test(folder)
