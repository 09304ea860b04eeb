export const isMac = /Macintosh|Mac OS X/.test(navigator.userAgent)
