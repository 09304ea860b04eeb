/** Four tools that are just enough to repair a Node.js project. None of the file tools reaches outside its folder. */
import { readdir, readFile } from 'node:fs/promises'
import { resolve } from 'node:path'
import type { Fields } from '@larkspan/core/json/jsonFields.ts'
import type { ToolDef } from '@larkspan/core/types/chat.ts'
import type { ToolCategory } from '@larkspan/core/types/permissions.ts'
import { validateWithin } from '@larkspan/system/pathGuard.ts'
import { writeStoredFile } from '@larkspan/system/writeStoredFile.ts'
import { execCommand } from '../commands/execCommand.ts'

interface Tool {
  name: string
  description: string
  category: ToolCategory
  /** The names of its arguments, which are all texts and all required. */
  takes: string[]
  run(args: Fields): Promise<string>
}

/** The options of a run that concern its tools. */
export function smallTools(folder: string, isCancelled: () => boolean) {
  const locate = (path: unknown) => validateWithin(folder, resolve(folder, String(path)))
  const tools: Tool[] = [
    {
      name: 'list_files',
      description: 'Lists the files of the project.',
      category: 'query',
      takes: [],
      run: async () => (await readdir(folder, { recursive: true })).join('\n'),
    },
    {
      name: 'read_file',
      description: 'Gives the text of a file.',
      category: 'query',
      takes: ['file_path'],
      run: ({ file_path }) => readFile(locate(file_path), 'utf8'),
    },
    {
      name: 'edit_file',
      description: 'Replaces a text that stands in a file exactly once.',
      category: 'modify',
      takes: ['file_path', 'old_string', 'new_string'],
      async run({ file_path, old_string, new_string }) {
        const parts = (await readFile(locate(file_path), 'utf8')).split(String(old_string))
        if (parts.length !== 2) return `Error: old_string stands ${parts.length - 1} times in ${file_path}`
        await writeStoredFile(locate(file_path), parts.join(String(new_string)))
        return `Changed ${file_path}`
      },
    },
    {
      name: 'run_test',
      description: 'Runs the tests of the project.',
      category: 'execute',
      takes: [],
      async run() {
        const command = `"${process.execPath}" --test`
        const { success, output } = await execCommand(command, { cwd: folder, isCancelled })
        return `TEST ${success ? 'PASSED' : 'FAILED'}\n${output}`
      },
    },
  ]
  const find = (name: string) => tools.find((tool) => tool.name === name)
  return {
    toolDefs: tools.map(toToolDef),
    getToolCategory: (name: string) => find(name)?.category ?? 'execute',
    executeTool: async (name: string, args: Fields) => find(name)?.run(args) ?? `Error: no tool ${name}`,
  }
}

function toToolDef({ name, description, category, takes }: Tool): ToolDef {
  const properties = Object.fromEntries(takes.map((argument) => [argument, { type: 'string' }]))
  const parameters = { type: 'object', properties, required: takes }
  return { name, description, parameters, concurrencySafe: category === 'query' }
}
