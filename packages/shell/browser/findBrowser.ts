import { homedir } from 'node:os'
import { join } from 'node:path'
import { findProgram } from '@larkspan/system/findProgram.ts'

/** The user's Chrome, Edge or Chromium, or the one that `LARKSPAN_BROWSER` names. */
export function findBrowser(): string | undefined {
  const { LARKSPAN_BROWSER: wanted } = process.env
  return (wanted ? [wanted] : usualPlaces()).map((place) => findProgram(place)).find(Boolean)
}

function usualPlaces(): string[] {
  const under = (roots: (string | undefined)[], paths: string[]) =>
    paths.flatMap((path) => roots.flatMap((root) => (root ? [join(root, path)] : [])))
  switch (process.platform) {
    case 'win32':
      return under(
        [process.env.PROGRAMFILES, process.env['PROGRAMFILES(X86)'], process.env.LOCALAPPDATA],
        [
          'Google/Chrome/Application/chrome.exe',
          'Microsoft/Edge/Application/msedge.exe',
          'Chromium/Application/chrome.exe',
        ],
      )
    case 'darwin':
      return under(
        ['/Applications', join(homedir(), 'Applications')],
        ['Google Chrome', 'Microsoft Edge', 'Chromium'].map((name) => `${name}.app/Contents/MacOS/${name}`),
      )
    default:
      return [
        'google-chrome-stable',
        'google-chrome',
        'microsoft-edge-stable',
        'microsoft-edge',
        'chromium',
        'chromium-browser',
      ]
  }
}
