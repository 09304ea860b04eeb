import { join } from 'node:path'
import { type RequestChannel, readInput } from '@larkspan/core/channels/define.ts'
import { errorText } from '@larkspan/core/result.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, test, vi } from 'vitest'
import { answerRequest, requestLines } from './answerRequest.ts'
import { pageAt } from './testing/pageAt.ts'

/** Notes whatever this process does in the folder, except for asking whether the named path itself is there. */
const watched = vi.hoisted(() => {
  const watched = { folder: '/nowhere', path: '', isTouched: false }
  const [fs, processes] = ['node:fs', 'node:child_process'].map(process.getBuiltinModule) as any[]
  for (const api of [fs, fs.promises, processes]) {
    for (const name of Object.keys(api)) {
      if (typeof api[name] !== 'function' || /^[A-Z]/.test(name)) continue
      const isQuestion = /^(exists|stat)/.test(name)
      api[name] = new Proxy(api[name], {
        apply(call, self, args) {
          const places = [args[0], args.at(-1)?.cwd]
          const isInside = places.some((place) => String(place).startsWith(watched.folder))
          if (isInside && !(isQuestion && args[0] === watched.path)) watched.isTouched = true
          return Reflect.apply(call, self, args)
        },
      })
    }
  }
  process.getBuiltinModule('node:module').syncBuiltinESMExports()
  return watched
})

const SAMPLES = ['local', [], 1, true, {}, undefined]

/** What the check of the line lets through, with this path for everything that is called like one. */
function inputNaming(path: string, line: RequestChannel): unknown {
  const refused: Record<string, number> = {}
  const samplesOf = (key: string) =>
    /^(?!rel).*(path|dir|root|file|folder)/i.test(key) ? [path, ...SAMPLES] : SAMPLES
  const input = new Proxy({}, { get: (_, key: string) => samplesOf(key)[refused[key] ?? 0] })
  for (;;) {
    try {
      return readInput(line, input)
    } catch (error) {
      const key = errorText(error).split(': ')[1]!
      refused[key] = (refused[key] ?? 0) + 1
      if (refused[key] > SAMPLES.length) return undefined
    }
  }
}

test('no request touches a folder that the user has not shown', async () => {
  pageAt()
  watched.folder = tempFolder({ 'main.ino': '' })
  const touching = new Set<string>()
  for (const line of requestLines.values()) {
    // What was dropped on the page has been shown.
    if (line.channel === 'file:registerDropped') continue
    for (const path of [watched.folder, join(watched.folder, 'main.ino')]) {
      const input = inputNaming(path, line)
      if (!JSON.stringify(input)?.includes(JSON.stringify(path))) continue
      Object.assign(watched, { path, isTouched: false })
      await answerRequest(line.channel, input).catch(() => {})
      if (watched.isTouched) touching.add(line.channel)
    }
  }
  expect([...touching]).toEqual([])
})
