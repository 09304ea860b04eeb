import { status } from '@grpc/grpc-js'
import { expect, test, vi } from 'vitest'
import { arduinoCoreService } from './ArduinoCoreClient.ts'
import { type Stream, startDaemon } from './testing.ts'

test('a compile request has the bytes that the Arduino CLI expects', () => {
  const request = { instance: { id: 7 }, fqbn: 'a', sketch_path: 'b', warnings: 'c', verbose: true }
  // fields 1, 2, 3, 9 and 10; as field 4, `verbose` would only make the daemon print its properties
  expect(arduinoCoreService.Compile!.requestSerialize(request).toString('hex')).toBe(
    '0a0208071201611a01624a01635001',
  )
})

test('connects once to a port, and anew after a disconnect', async () => {
  const { connection, port, created } = await startDaemon()
  await connection.connectToBackend(port)
  await connection.connectToBackend(port)
  expect([connection.isConnected(), connection.getInstance(), created.mock.calls.length]).toEqual([
    true,
    { id: 7 },
    1,
  ])

  connection.disconnect()
  expect(connection.isConnected()).toBe(false)
  expect(() => connection.getClient()).toThrow('not connected')
  await connection.connectToBackend(port)
  expect(created).toHaveBeenCalledTimes(2)
})

test('is connected during a long Init, and a failed Init counts as done', async () => {
  const init = Promise.withResolvers<Stream>()
  const { connection, port } = await startDaemon({ Init: init.resolve })
  await connection.connectToBackend(port, { initTimeoutMs: 1 })
  const done = vi.fn()
  const waiting = connection.waitForInit().then(done)
  const call = await init.promise
  expect([connection.isConnected(), done.mock.calls.length]).toEqual([true, 0])

  call.emit('error', { code: status.UNKNOWN, details: 'no network' })
  await waiting
})

test('a newer port overtakes the attempts on a dead one', async () => {
  const dead = await startDaemon()
  dead.server.forceShutdown()
  const { connection, port } = await startDaemon()
  const overtaken = expect(connection.connectToBackend(dead.port)).rejects.toThrow('closed')
  await connection.connectToBackend(port)
  await overtaken
  expect(connection.isConnected()).toBe(true)
})

test("a failing stream delivers every message, then the daemon's reason", async () => {
  const { connection, port } = await startDaemon({
    Compile(call: Stream) {
      for (let n = 0; n < 500; n++) call.write({ err_stream: Buffer.from('x') })
      call.emit('error', { code: status.UNKNOWN, details: 'exit status 1' })
    },
  })
  await connection.connectToBackend(port)
  const heard = vi.fn()
  const request = {
    instance: connection.getInstance(),
    fqbn: '',
    sketch_path: '',
    warnings: '',
    verbose: true,
  }
  await expect(connection.getClient().stream('Compile', request, heard)).rejects.toThrow(/^exit status 1$/)
  expect(heard).toHaveBeenCalledTimes(500)
})
