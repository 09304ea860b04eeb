/** Makes a browser's window behave as an application's: it shows the workbench and nothing else, and asks before closing. */
import { isWebAddress, openOutside } from '../outside.ts'
import { WINDOW_HOST } from '../server/LoopbackServer.ts'
import type { BrowserPage } from './launchBrowser.ts'

const ORIGIN = `http://${WINDOW_HOST}`

const PERMISSIONS = {
  microphone: 'granted',
  camera: 'denied',
  notifications: 'granted',
  'clipboard-read': 'granted',
  'loopback-network': 'granted',
}

const isOwn = (url: string) => url.startsWith(`${ORIGIN}/`)

/** Answers the function that reloads the page, which no one else outside the page may do. */
export function confineWindow(page: BrowserPage, onCloseRequest: () => void): () => void {
  const { browser, targetId, sessionId } = page
  const tellPage = (method: string, params?: object) => browser.tell(method, params, sessionId)

  // Leaving the page and closing the window raise the same question; only a navigation is announced before it.
  let navigation: 'allowed' | 'refused' | undefined
  browser.on('Page.frameRequestedNavigation', ({ frameId, url, disposition }) => {
    if (frameId === targetId && disposition === 'currentTab') navigation = isOwn(url) ? 'allowed' : 'refused'
    else if (disposition !== 'currentTab') openInOwnBrowser(url)
  })
  browser.on('Page.frameStartedNavigating', ({ frameId }) => {
    if (frameId === targetId) navigation ??= 'refused' // the browser's own Reload or Back would drop unsaved tabs
  })
  for (const over of ['Page.frameNavigated', 'Page.frameStoppedLoading', 'Page.navigatedWithinDocument'])
    browser.on(over, ({ frame, frameId = frame.id }) => {
      if (frameId === targetId) navigation = undefined
    })
  browser.on('Page.javascriptDialogOpening', ({ type }) => {
    if (type !== 'beforeunload') return // other dialogs are the user's to answer
    tellPage('Page.handleJavaScriptDialog', { accept: navigation === 'allowed' })
    if (!navigation) onCloseRequest()
    navigation = undefined
  })

  browser.on('Fetch.requestPaused', ({ requestId, frameId, request }) => {
    if (frameId !== targetId || isOwn(request.url)) tellPage('Fetch.continueRequest', { requestId })
    else tellPage('Fetch.failRequest', { requestId, errorReason: 'Aborted' }) // any other reason shows an error page
  })
  browser.on('Page.windowOpen', ({ url }) => openInOwnBrowser(url))
  browser.on('Target.targetCreated', ({ targetInfo }) => {
    if (!targetInfo.url.startsWith('devtools:'))
      browser.tell('Target.closeTarget', { targetId: targetInfo.targetId })
  })

  for (const [name, setting] of Object.entries(PERMISSIONS))
    browser.tell('Browser.setPermission', { origin: ORIGIN, permission: { name }, setting })
  // Not awaited: the browser takes commands in order, and the answers would wait for the empty page's process.
  tellPage('Page.enable')
  tellPage('Fetch.enable', { patterns: [{ urlPattern: '*', resourceType: 'Document' }] })

  return () => {
    navigation = 'allowed'
    tellPage('Page.reload')
  }
}

function openInOwnBrowser(url: string): void {
  if (!isWebAddress(url) || isOwn(url)) return
  openOutside(url).catch((error) => console.warn('[Shell] Could not open a link:', error.message))
}
