import { existsSync, realpathSync, symlinkSync, unlinkSync } from 'node:fs'
import { expect, test } from 'vitest'
import { toolsAt } from '../tools/testing/toolsAt.ts'
import { makePermissionPathResolver, whyPathRefused } from './makePermissionPathResolver.ts'

const add = (file_path: unknown, sketch_name: unknown = 'app') =>
  ['add_file', { file_path, sketch_name }] as const
const write = (file_path: string) => ['write_file', { file_path }] as const

test.each([
  [...write(' app / .env '), 'app/.env'],
  [...write('app\\link\\config'), 'app/.git/config'],
  [...add(' .git/hooks/pre-commit'), 'app/.git/hooks/pre-commit'],
  [...add('link\\config'), 'app/.git/config'],
  [...add('app/a.txt', 7), '7/app/a.txt'],
])('%s %j is judged by the file that it writes', async (name, args, written) => {
  const { at, call, workspace } = toolsAt({ 'app/.git/HEAD': '', '7/b.txt': '' })
  symlinkSync(at('app/.git'), at('app/link'))
  const judged = makePermissionPathResolver({ workspacePath: realpathSync(workspace), projectPath: '' })(
    name,
    args,
  )
  expect(existsSync(at(written))).toBe(false)
  await call(name, args)
  expect(judged).toBe(realpathSync(at(written)))
})

test('the deletion of a link is judged by where the link is, not by where it leads', () => {
  const { at, workspace } = toolsAt({ 'app/.git/HEAD': '' })
  const judge = makePermissionPathResolver({ workspacePath: realpathSync(workspace), projectPath: '' })
  for (const target of [at('app/.git'), '/etc/hosts']) {
    symlinkSync(target, at('app/link'))
    const link = `${realpathSync(at('app'))}/link`
    expect(judge('delete_file', { file_path: 'app/link' })).toBe(link)
    expect(judge('delete_folder', { folder: 'app/link' })).toBe(link)
    unlinkSync(at('app/link'))
  }
})

test('a command is judged in its folder', () => {
  const { at, workspace } = toolsAt({ 'app/a.txt': '' })
  symlinkSync(at('app'), at('link'))
  const scope = { workspacePath: realpathSync(workspace), projectPath: realpathSync(at('app')) }
  const resolvePath = makePermissionPathResolver(scope)
  const folders = [
    resolvePath('terminal', { cwd: 'app' }),
    resolvePath('terminal', { cwd: 'link' }),
    resolvePath('run_test', { subpath: 'app' }),
    resolvePath('run_test', {}),
  ]
  expect(folders).toEqual(Array(4).fill(scope.projectPath))
  expect(resolvePath('terminal', {})).toBe(scope.workspacePath)
})

test.each([
  ['write_file', { file_path: '../key', content: '' }],
  ['delete_file', { file_path: '/etc/hosts' }],
  ['delete_folder', { folder: '/etc' }],
  ['terminal', { command: 'ls', cwd: '..' }],
])('%s %j is refused before the user is asked, as by the tool', async (name, args) => {
  const { call, workspace } = toolsAt({ 'app/a.txt': '' })
  const reason = whyPathRefused({ workspacePath: realpathSync(workspace), projectPath: '' }, name, args)
  expect(reason).toContain('outside workspace')
  expect(JSON.stringify(await call(name, args))).toContain(`${reason}`)
})
