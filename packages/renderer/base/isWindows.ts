export const isWindows = /windows/i.test(navigator.userAgent)
