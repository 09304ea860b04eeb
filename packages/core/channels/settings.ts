/** Settings, the system's pickers, the proxy, interpreters and user skills. */
import { anything, flag, maybe, request, requestBy, shapedEvent, signal, text } from './define.ts'

export interface FileFilter {
  name: string
  extensions: string[]
}

/** `null` opens the picker without a default folder, an absent path in the current project or workspace. */
const defaultPath = ['defaultPath', (value: unknown) => (value === null ? null : maybe(text)(value))] as const
const filters = ['filters', maybe<FileFilter[]>(anything)] as const

export const config = {
  get: request('config:get', ['key', text]).gives<any>(),
  set: request('config:set', ['key', text], 'value').gives<{ ok: boolean; error?: string }>(),
  getAll: request('config:getAll').gives<Record<string, any>>(),
  getWorkspace: requestBy('config:get', () => ({ key: 'workspacePath' })).gives<any>(),
  setWorkspace: requestBy('config:set', (path: string) => ({
    key: 'workspacePath',
    value: path as any,
  })).gives<{
    ok: boolean
    error?: string
  }>(),
  pickDirectory: request('dialog:pickDirectory', defaultPath).gives<string | null>(),
  pickFile: request('dialog:pickFile', filters, defaultPath).gives<string | null>(),
  pickFiles: request('dialog:pickFiles', filters, defaultPath).gives<string[] | null>(),
  onChanged: shapedEvent('config:changed', (payload): { key?: string } => payload ?? {}),
  onPersistFailed: shapedEvent('config:persistFailed', (payload) => ({
    message: String(payload?.message ?? ''),
  })),
}

export const proxy = {
  getStatus: request('proxy:getStatus').gives<any>(),
}

export const interpreters = {
  detectAll: request('interpreters:detectAll').gives<any>(),
  list: request('interpreters:list').gives<any>(),
  add: request('interpreters:add', ['lang', text], ['path', text]).gives<any>(),
  remove: request('interpreters:remove', ['lang', text], ['path', text]).gives<any>(),
  setActive: request('interpreters:setActive', ['lang', text], ['path', maybe(text)]).gives<any>(),
  resolveForProject: request(
    'interpreters:resolveForProject',
    ['lang', text],
    ['projectPath', maybe(text)],
  ).gives<any>(),
}

export const skills = {
  list: request('skills:list').gives<any>(),
  add: request('skills:add', ['name', text], ['description', text], ['prompt', text]).gives<any>(),
  remove: request('skills:remove', ['name', text]).gives<any>(),
  toggle: request('skills:toggle', ['name', text], ['enabled', flag]).gives<any>(),
  onChanged: signal('skills:changed'),
}
