import type { Texts } from '../lookup.ts'

export const isolationMessages = {
  'isolation.noWorkspace': ['工作区不存在：{path}', 'The workspace does not exist: {path}'],
  'isolation.tooLarge': [
    '工作区太大，无法隔离（已扫到 {files} 个文件 / {mb}MB，上限 {maxFiles} / {maxMb}MB）。请改用 git 仓库，或缩小工作区。',
    'The workspace is too large to isolate ({files} files / {mb} MB so far; the limit is {maxFiles} / {maxMb} MB). Use a git repository, or a smaller workspace.',
  ],
  'isolation.note.current': [
    '本次运行在隔离副本里（基于你【当前】的工作区状态：含未提交的改动与未跟踪文件；被 .gitignore 的文件不在副本里）。改动不会直接落到你的文件上，会先进收件箱等你确认。',
    'This run worked in an isolated copy of your workspace as it was then, with uncommitted changes and untracked files but without ignored ones. Its changes wait in the inbox until you apply them.',
  ],
  'isolation.note.lastCommit': [
    '本次运行在 git worktree 隔离副本里（检出的是【上次提交】的干净状态，你未提交的改动不在其中。若任务改到了你未提交改动所在的行，那个文件的待审改动会被跳过 —— 这是这条退化路径的已知代价。）',
    'This run worked in a git worktree of the last commit, without your uncommitted changes. Where it changed the same lines as they do, the file will be skipped.',
  ],
  'isolation.note.copy': [
    '本次运行在隔离副本里（过滤复制，不含 .git / node_modules 等）',
    'This run worked in an isolated copy (without .git, node_modules and the like).',
  ],

  'patch.whole': ['(整份)', '(all)'],
  'patch.workspace': ['(工作区)', '(workspace)'],
  'patch.unparsable': ['待审改动无法解析', 'The pending changes cannot be read'],
  'patch.otherKind': ['暂不支持 {kind} 类型的改动', 'Changes of the kind {kind} are not supported'],
  'patch.outside': ['路径越界（不在工作区内），已拒绝', 'Refused: the path lies outside the workspace'],
  'patch.versionControl': [
    '拒绝写入版本控制目录（{segment}）—— 任务改动不会落到这类目录里',
    'Refused: a task never writes into a version-control folder ({segment})',
  ],
  'patch.linkOutside': [
    '路径越界（工作区内的符号链接指向外部），已拒绝',
    'Refused: a symbolic link on the path leads out of the workspace',
  ],
  'patch.noDeletions': [
    '删除类改动默认不应用（需在审阅里逐项勾选）',
    'Deletions are applied only when ticked in the review',
  ],
  'patch.deletesNothing': ['删除条目的基线为空，已忽略', 'Ignored: the deletion names no earlier content'],
  'patch.changedNotDeleted': [
    '文件在任务运行之后已被修改（保留你现在的版本，不删除）',
    'The file has changed since the run (your version is kept, not deleted)',
  ],
  'patch.changedNotWritten': [
    '文件在任务运行之后已被修改（保留你现在的版本，不覆盖）',
    'The file has changed since the run (your version is kept, not overwritten)',
  ],
  'patch.touching': [
    '第 {lines} 行两边都改过（保留你现在的版本，不覆盖）',
    'Your version has other changes in line(s) {lines} (it is kept, not overwritten)',
  ],
  'patch.deleteFailed': ['删除失败：{reason}', 'Could not delete it: {reason}'],
  'patch.writeFailed': ['写入失败：{reason}', 'Could not write it: {reason}'],
  'patch.applied': ['已应用 {applied} 个文件', 'Applied {applied} file(s)'],
  'patch.appliedWithDeletions': [
    '已应用 {applied} 个文件（含 {deleted} 个删除）',
    'Applied {applied} file(s), {deleted} of them deleted',
  ],
  'patch.skipped': ['{base}；跳过 {count} 个（{list}）', '{base}; skipped {count} ({list})'],

  'taskCommand.empty': ['命令为空', 'The command is empty'],
  'taskCommand.destructive': [
    '命令被判定为破坏性操作，已拒绝：{pattern}',
    'The command is refused as destructive: {pattern}',
  ],
  'taskCommand.hostRefused': [
    '命令里的出站目标被白名单拒绝：{refusal}',
    'The command names a host that is not on the allow list: {refusal}',
  ],
  'taskCommand.needsWriting': [
    '命令只允许用在「可写（隔离副本）」档的任务上（只读档的语义是无副作用，而命令必然有副作用）',
    'Only a writable task (isolated copy) may have a command: a read-only task has no side effects, and a command always has.',
  ],
} as const satisfies Texts
