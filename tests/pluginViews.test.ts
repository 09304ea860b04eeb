/** Plugins' own pages in the workbench, and the two that the Arduino plugin brings. */

import { mkdirSync, readdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { request } from 'node:http'
import { join } from 'node:path'
import { tApp } from '@larkspan/core/i18n/appTexts.ts'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { build, pickBoard, showPluginPanel, verdict } from './support/buildActions.ts'
import { installPlugin } from './support/installPlugin.ts'
import { testApp } from './support/testApp.ts'
import { openProject } from './support/userActions.ts'

const viewOf = (page: Page) => page.frameLocator('.plugin-view')

async function openArduinoView(page: Page, tab: string) {
  await showPluginPanel(page)
  await page.getByRole('tab', { name: tab }).click()
  return viewOf(page)
}

const compiles = async (page: Page, projectPath: string, fqbn: string) =>
  (await page.evaluate((params) => toolchainAPI.capability.run('compile', params), { projectPath, fqbn })).ok

test('a library is searched, installed in a chosen version, built with at once, updated and removed', async () => {
  const { page, home, pageErrors } = await testApp()
  const sketch = home.makeSketch('Key', {
    'Key.ino': '#include <Debounce.h>\nvoid setup() {}\nvoid loop() {}\n',
  })
  await openProject(page, sketch)
  await pickBoard(page, 'Arduino UNO')
  expect(await build(page, 'Compile')).toBe('Compilation failed')
  await page.getByRole('button', { name: tApp('compile.findLibrary') }).click()
  const view = viewOf(page)
  // page.keyboard writes to whatever has the focus, so the wait for a focused search box has to
  // come before the typing.
  await view.getByRole('searchbox', { name: 'Search libraries' }).and(view.locator(':focus')).waitFor()
  await page.keyboard.type('debou')
  const row = view.getByRole('listitem', { name: 'Debounce' })
  await row.getByLabel(tApp('pluginDetails.version')).selectOption('1.0.0')
  await row.getByRole('button', { name: 'Install' }).click()
  await row.getByText('1.0.0 installed').waitFor()
  // The keys are pressed inside the view's frame, whose key events do not bubble up to the
  // workbench, and must still start a build there.
  await view.getByRole('searchbox').press('ControlOrMeta+r')
  expect(await verdict(page)).toBe('Compilation successful')

  await view.getByRole('button', { name: 'Show installed' }).click()
  await row.getByRole('button', { name: 'Update' }).click()
  await row.getByText('1.1.0 installed').waitFor()
  await row.getByRole('button', { name: 'Remove' }).click()
  await row.getByRole('button', { name: 'Remove' }).click()
  await view.getByText('No libraries yet').waitFor()
  expect(pageErrors).toEqual([])
})

test('a library that the user has copied there is shown, and replaced only when they agree', async () => {
  const { page, home } = await testApp()
  const own = join(home.workspace, 'libraries/Debounce')
  mkdirSync(own, { recursive: true })
  writeFileSync(join(own, 'Debounce.h'), '// mine')
  const view = await openArduinoView(page, 'Libraries')
  const row = view.getByRole('listitem', { name: 'Debounce' })
  await row.getByText('Installed').waitFor()

  const search = view.getByRole('searchbox')
  await search.fill('debou')
  await row.getByRole('button', { name: 'Install' }).click()
  await row.getByRole('alert').getByText('did not come from the catalogue').waitFor()
  // The question leaves the keyboard to whoever types.
  await search.press('End')
  // 'debou' and 'nce' make 'debounce' only if the question has not taken the focus meanwhile.
  await search.pressSequentially('nce')
  expect(await search.inputValue()).toBe('debounce')
  // Until the user agrees, the folder has to hold their header and nothing else.
  expect(readdirSync(own)).toEqual(['Debounce.h'])
  await row.getByRole('button', { name: 'Replace' }).click()
  await row.getByText('1.1.0 installed').waitFor()
})

test('a platform is installed, built for and removed; one that fails says why', async () => {
  const { page, home } = await testApp()
  const view = await openArduinoView(page, 'Boards')
  // A second press would lead back to what is installed.
  await view.getByRole('button', { name: 'Browse all' }).dblclick()
  const rowOf = (id: string) => view.getByRole('listitem').filter({ hasText: id })
  await rowOf('arduino:samd').getByRole('button', { name: 'Install' }).click()
  // This installation is left to run while the other platform is installed, used and removed. Its
  // failure is read at the very end, so the message must outlast all that.
  await rowOf('arduino:samd').getByRole('progressbar').waitFor()

  const row = rowOf('larkspan:avr')
  await row.getByLabel(tApp('pluginDetails.version')).selectOption('1.0.0')
  await row.getByRole('button', { name: 'Install' }).click()
  await row.getByText('1.0.0 installed').waitFor()
  // The new platform's board can be built for straight away, without a restart.
  expect(await compiles(page, home.makeSketch('Bare'), 'larkspan:avr:bare328')).toBe(true)
  await row.getByRole('button', { name: 'Remove' }).click()
  await row.getByRole('button', { name: 'Remove' }).click()
  await row.getByText('1.0.0 installed').waitFor({ state: 'detached' })

  expect(await rowOf('arduino:samd').getByRole('alert').textContent()).toMatch(/^Error/)
})

/**
 * A page that reports what it can do. reaches gives true when an attempt succeeds and false when
 * it throws or rejects; calling it inside the Promise turns a plain throw into a rejection. The
 * page says 'ready' at onload, when both images have loaded or failed, and the theme message that
 * comes back triggers the report: the theme, the image widths, where 0 means not loaded, and the
 * three attempts. A fetch of a missing file would still resolve, so false there means that the
 * request itself was stopped.
 */
const PROBE = `<script>
  const reaches = (attempt) => new Promise((resolve) => resolve(attempt())).then(() => true, () => false)
  addEventListener('message', async ({ data }) => {
    if (data.type !== 'host.theme') return
    const escapes = await Promise.all([() => parent.roreruzOZI, () => localStorage, () => fetch('a.png', { mode: 'no-cors' })].map(reaches))
    const widths = [...document.images].map(({ naturalWidth }) => naturalWidth)
    document.body.textContent = [data.theme, ...widths, ...escapes].join(' ')
  })
  onload = () => parent.postMessage({ type: 'ready' }, '*')
</script><img src="dot.svg"><img src="pelorand-plugin://probe/ui/dot.svg">`

test('a file that is dropped in a view does nothing, whatever its own policy, unless the view takes it', async () => {
  const app = await testApp()
  // The page forbids all scripts by its own policy, and it starts with a doctype: whatever the
  // program does to refuse drops has to work under that policy and must not push the page into
  // quirks mode.
  const page = `<!doctype html><meta http-equiv="Content-Security-Policy" content="script-src 'none'"><p>Drop here`
  await installPlugin(
    app,
    { id: 'taker', views: [{ id: 'main', slot: 'activitybar', type: 'webview', entry: 'ui/index.html' }] },
    { 'ui/index.html': page },
  )
  await app.page.getByRole('tab', { name: 'taker' }).click()
  const target = viewOf(app.page).getByText('Drop here')
  // dispatchEvent returns false once a listener has prevented the default, so the three answers
  // are the rendering mode, whether the browser may still open the file, and the effect set for
  // the drop.
  const drag = () =>
    target.evaluate((element) => {
      const dataTransfer = new DataTransfer()
      dataTransfer.items.add(new File([], 'a.txt'))
      // Chromium keeps none for what a script drags.
      Object.defineProperty(dataTransfer, 'dropEffect', { value: 'copy', writable: true })
      const mayBrowserOpen = element.dispatchEvent(
        new DragEvent('dragover', { bubbles: true, cancelable: true, dataTransfer }),
      )
      return [document.compatMode, mayBrowserOpen, dataTransfer.dropEffect]
    })
  expect(await drag()).toEqual(['CSS1Compat', false, 'none'])
  // A view that prevents the default itself takes the file, and its effect must then stay 'copy'
  // instead of being set to 'none'.
  await target.evaluate(() => addEventListener('dragover', (event) => event.preventDefault()))
  expect(await drag()).toEqual(['CSS1Compat', false, 'copy'])
})

test('a view shows its own files, and reaches neither the workbench, the network nor any other file', async () => {
  const app = await testApp({ settings: { theme: 'dark' } })
  const { page, home } = app
  await installPlugin(
    app,
    { id: 'probe', views: [{ id: 'main', slot: 'activitybar', type: 'webview', entry: 'ui/index.html' }] },
    {
      'ui/index.html': PROBE,
      'ui/dot.svg': '<svg xmlns="http://www.w3.org/2000/svg" width="7" height="7"/>',
    },
  )
  await page.getByRole('tab', { name: 'probe' }).click()
  await viewOf(page).getByText('dark 7 7 false false false').waitFor()

  const { host, port } = new URL((await page.locator('.plugin-view').getAttribute('src'))!)
  // Connects to the loopback address and passes the view's name as the Host header, so that the
  // name can be varied apart from the address. resume() discards the body, of which nothing is
  // needed but the status.
  const statusOf = (path: string, asHost = host) =>
    new Promise((resolve) =>
      request({ host: '127.0.0.1', port, path, headers: { host: asHost } }, (response) =>
        resolve(response.resume().statusCode),
      ).end(),
    )
  // The link lies within ui but leads out of it, so a check on the text of the path alone would
  // let it through.
  symlinkSync(
    join(home.dataFolder, 'config.json'),
    join(home.dataFolder, 'plugins', 'probe', 'ui', 'link.json'),
  )
  // '..%2F' turns into '../' when decoded and so names plugin.json outside ui, which gets 403; a
  // missing file within ui gets 404. '%zz' is no valid escape and cannot be decoded.
  const statuses = {
    '/ui/index.html': 200,
    '/ui/gone.html': 404,
    '/ui/': 403,
    '/plugin.json': 403,
    '/ui/..%2Fplugin.json': 403,
    '/ui/link.json': 403,
    '/ui/%zz': 500,
  }
  for (const [path, status] of Object.entries(statuses)) expect(await statusOf(path), path).toBe(status)
  const policyOf = async (url: string) =>
    (
      await page
        .context()
        .newPage()
        .then((other) => other.goto(url))
    )?.headers()['content-security-policy']
  expect(await policyOf(`http://${host}/ui/dot.svg`)).toContain("connect-src 'none'")
  // The semicolon is part of the check: nothing may follow 'self' in script-src.
  expect(await policyOf(page.url())).toContain("script-src 'self';")
  // Same port and path, but another first word in the host name: the view's files are served under
  // the right name only.
  expect(await statusOf('/ui/index.html', host.replace(/^\w+/, 'guessed'))).toBe(403)
  await page.evaluate(() => roreruzOZI.plugins.setActive('probe', false))
  expect(await statusOf('/ui/index.html')).toBe(404)
})
