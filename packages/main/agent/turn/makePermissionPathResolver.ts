/**
 * Which file a call would really write, with every link on the way followed, or in which folder its command would run: the
 * permission policy goes by that.
 */
import { basename, dirname, join } from 'node:path'
import { COMMAND_TOOLS, FILE_TOOLS, toolFacts } from '@larkspan/core/agent/toolFacts.ts'
import type { Fields } from '@larkspan/core/json/jsonFields.ts'
import { errorText } from '@larkspan/core/result.ts'
import { makePathHelpers } from '@larkspan/system/makePathHelpers.ts'
import { canonicalTargetPath, isLink } from '@larkspan/system/pathGuard.ts'
import { trimmedArg } from '../../base/tools/toolArgs.ts'
import type { ToolScope } from '../../base/tools/toolContext.ts'
import { targetIn } from '../../workspace/project/fileOperations.ts'

type Scope = Pick<ToolScope, 'workspacePath' | 'projectPath' | 'rootName'>

/** Nothing for other tools, and for a path that the tool itself will refuse. */
export function makePermissionPathResolver(scope: Scope): (name: string, args: Fields) => string | undefined {
  const targetOf = makeTargetResolver(scope)
  return (name, args) => {
    try {
      return targetOf(name, args)
    } catch {
      return undefined
    }
  }
}

/** With what words the tool will refuse its path, which the user need not be asked about; nothing when it takes it. */
export function whyPathRefused(scope: Scope, name: string, args: Fields): string | undefined {
  try {
    makeTargetResolver(scope)(name, args)
    return undefined
  } catch (error) {
    return errorText(error)
  }
}

/** It reads the arguments just as the tools do: to `add_file`, " .git/config" means ".git/config". */
function makeTargetResolver(scope: Scope): (name: string, args: Fields) => string | undefined {
  const { resolvePath, resolveEntry, resolveProjectName } = makePathHelpers(
    scope.workspacePath,
    scope.rootName,
  )
  const follow = (path: string) => canonicalTargetPath(resolvePath(path))
  return (name, args) => {
    // The agent may have opened another product meanwhile.
    if (toolFacts(name)?.does === 'proposes') {
      return scope.projectPath && canonicalTargetPath(scope.projectPath)
    }
    const path = trimmedArg(name === 'delete_folder' ? args.folder : args.file_path)
    const isCommand = COMMAND_TOOLS.includes(name)
    if (!isCommand && (!path || !FILE_TOOLS.includes(name))) return undefined
    if (name === 'run_test') return follow(trimmedArg(args.subpath) || scope.projectPath)
    if (isCommand) return follow(trimmedArg(args.cwd))
    if (toolFacts(name)?.does === 'deletesFiles') return placeOf(resolveEntry(path))
    if (name !== 'add_file') return follow(path)
    const project = resolveProjectName(trimmedArg(args.sketch_name))
    return project && canonicalTargetPath(targetIn(project, path))
  }
}

/** A deletion does not follow a link. */
const placeOf = (path: string) =>
  isLink(path) ? join(canonicalTargetPath(dirname(path)), basename(path)) : canonicalTargetPath(path)
