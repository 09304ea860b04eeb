/** An uploader has its port to itself, whatever the user and other tools do meanwhile. */
import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { Wire } from '../tools/virtual-board/Wire.ts'
import { installPlugin } from './support/installPlugin.ts'
import { testApp } from './support/testApp.ts'

test('the monitor cannot take a lent port, and returns to it unless the user has moved on', async () => {
  const app = await testApp()
  const { page } = app
  const folder = app.home.makeProject('ports')
  const [a, b] = [join(folder, 'ttyA'), join(folder, 'ttyB')]
  const wires = [new Wire(a), new Wire(b)]
  onTestFinished(() => {
    for (const wire of wires) wire.close()
  })
  const held = () => wires.map((wire) => wire.read() !== null)
  const script = 'touch "$0.begun"; until [ -e "$0.end" ]; do sleep 0.05; done'
  await installPlugin(app, {
    id: 'demo',
    commands: [
      {
        id: 'flash',
        title: 'Flash',
        kind: 'action',
        placement: 'plugin.panel',
        transport: 'cli',
        cli: { command: ['sh', '-c', script, '{mark}'], pauseSerialPort: true },
      },
    ],
  })
  const listenOn = (port: string) => page.evaluate((port) => roreruzOZI.monitor.open(port, 9600), port)
  async function whileFlashing(name: string, meanwhile: () => Promise<void>) {
    const mark = join(folder, name)
    const flash = page.evaluate((args) => toolchainAPI.command.invoke('demo.flash', args), { port: a, mark })
    await expect.poll(() => existsSync(`${mark}.begun`)).toBe(true)
    await meanwhile()
    writeFileSync(`${mark}.end`, '')
    expect(await flash).toMatchObject({ ok: true })
  }

  await listenOn(a)
  await whileFlashing('first', async () => {
    await expect(listenOn(a)).rejects.toThrow('is being uploaded to')
    expect(held()).toEqual([false, false])
  })
  expect(held()).toEqual([true, false])

  await whileFlashing('second', () => listenOn(b))
  expect(held()).toEqual([false, true])
})
