/** The terminal's shell while the user has chosen none. */
export const defaultShell = (isWindows: boolean): string => (isWindows ? 'powershell.exe' : '/bin/bash')
