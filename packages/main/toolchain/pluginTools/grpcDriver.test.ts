import { createRequire } from 'node:module'
import { expect, test } from 'vitest'
import { runningPlugin, toolsOf } from '../plugins/testing/runningPlugin.ts'

const PROTO = `syntax = "proto3";
package probe.v1;
message Ask { string project_path = 1; int32 count = 2; bool fast = 3; repeated int32 pins = 4; uint64 serial = 5; }
message Line { bytes out = 1; }
service Daemon {
  rpc Echo(Ask) returns (Ask);
  rpc Fail(Ask) returns (Ask);
  rpc Lines(Ask) returns (stream Line);
  rpc Upload(stream Ask) returns (Ask);
}`
const library = (name: string) => `require(${JSON.stringify(createRequire(import.meta.url).resolve(name))})`
const SERVER = `
const { Server, ServerCredentials } = ${library('@grpc/grpc-js')}
const server = new Server()
server.addService(${library('@grpc/proto-loader')}.loadSync('proto/daemon.proto', { keepCase: true })['probe.v1.Daemon'], {
  Echo: ({ request }, answer) => answer(null, request),
  Fail: (_call, answer) => answer(new Error('no board')),
  Lines(call) {
    for (const text of ['a', '', '板']) call.write({ out: Buffer.from(text) })
    if (call.request.fast) call.end()
  },
})
server.bindAsync('127.0.0.1:' + process.argv.at(-1), ServerCredentials.createInsecure(), () => {})`

test("a plugin's own gRPC server answers its tools", async () => {
  const service = 'Daemon'
  const { call } = await runningPlugin(
    {
      backends: [{ type: 'grpc', port: 0, command: process.execPath, args: ['server.cjs'] }],
      tools: toolsOf('grpc', {
        echo: { service, method: 'Echo', argMap: { n: 'count' } },
        fail: { service, method: 'Fail' },
        lines: { service: 'probe.v1.Daemon', method: 'Lines', response: { field: 'out', join: '|' } },
        bytes: { service, method: 'Lines' },
        upload: { service, method: 'Upload' },
        escape: { service, method: 'Echo', proto: '../other/daemon.proto' },
      }),
    },
    { 'proto/daemon.proto': PROTO, 'server.cjs': SERVER },
  )
  const serial = '18446744073709551615'
  const echo = await call('echo', {
    projectPath: '/p',
    n: '12',
    fast: 'yes',
    pins: ['1', 2],
    serial,
    stray: 1,
  })
  expect(JSON.parse(String(echo))).toEqual({
    project_path: '/p',
    count: 12,
    fast: false,
    pins: [1, 2],
    serial,
  })
  expect(await call('lines', { fast: 1 })).toBe('a|板')
  expect(await call('bytes', { fast: true })).toBe('out: a\nout: \nout: 板')
  expect(await call('fail')).toMatch(/^Error: gRPC Daemon.Fail 调用失败: .*no board/)
  expect(await call('upload')).toMatch(/^Error: .*client-streaming/)
  expect(await call('escape')).toMatch(/^Error: .*越出插件目录/)

  const cancel = new AbortController()
  const endless = call('lines', {}, cancel.signal)
  await call('echo')
  cancel.abort()
  expect(await endless).toMatch(/^\(.*已被用户取消\)$/)
})
