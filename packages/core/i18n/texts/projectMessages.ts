import type { Texts } from '../lookup.ts'

export const projectMessages = {
  'project.nameEmpty': ['项目名不能为空', '项目名不能为空'],
  'project.nameHasSeparator': ['项目名不能包含路径分隔符: {name}', '项目名不能包含路径分隔符: {name}'],
  'project.nameHasDots': ['项目名不能包含 "..": {name}', '项目名不能包含 "..": {name}'],
  'project.exists': ['项目已存在: {path}', '项目已存在: {path}'],
  'project.notFound': ['Project not found: {path}', 'Project not found: {path}'],
  'project.badScaffoldPath': ['脚手架文件路径非法: {file}', '脚手架文件路径非法: {file}'],
  'project.pluginFolderGone': [
    '插件 {pluginId} 目录不存在，无法展开 {pluginDir}（脚手架引用了插件打包的资源）',
    '插件 {pluginId} 目录不存在，无法展开 {pluginDir}（脚手架引用了插件打包的资源）',
  ],
  'project.badCreatePlace': [
    '创建位置不是可用的工作区路径（须经对话框选择或位于当前工作空间内）',
    '创建位置不是可用的工作区路径（须经对话框选择或位于当前工作空间内）',
  ],
  'project.badCopyPlace': [
    '另存位置不是可用的目的地（须经「另存为」对话框选择或位于工作区内）',
    '另存位置不是可用的目的地（须经「另存为」对话框选择或位于工作区内）',
  ],
  'project.badArchivePlace': [
    '导出位置不是可用的目的地（须经「另存为」对话框选择或位于工作区内）',
    '导出位置不是可用的目的地（须经「另存为」对话框选择或位于工作区内）',
  ],
  'project.copyIntoItself': [
    '目标目录不能位于源项目内部，请选择其它位置',
    '目标目录不能位于源项目内部，请选择其它位置',
  ],
  'project.archiveFailed': ['Failed to archive project', 'Failed to archive project'],
  'project.pathGone': ['路径不存在: {path}', '路径不存在: {path}'],
  'project.chooser.open': ['Open Project', 'Open Project'],
  'project.chooser.saveAs': ['Save Project As', 'Save Project As'],
  'project.chooser.workspace': ['Select Workspace Directory', 'Select Workspace Directory'],
  'project.chooser.file': ['选择文件', '选择文件'],
  'file.pathEmpty': ['路径不能为空', '路径不能为空'],
  'file.pathAbsolute': ['路径不能是绝对路径: {path}', '路径不能是绝对路径: {path}'],
  'file.pathHasDrive': ['路径不能是盘符绝对路径: {path}', '路径不能是盘符绝对路径: {path}'],
  'file.pathHasDots': ['路径不能包含 "..": {path}', '路径不能包含 "..": {path}'],
  'file.pathHasEmptySegment': [
    '路径含空段（连续的 // 或首尾分隔符）: {path}',
    '路径含空段（连续的 // 或首尾分隔符）: {path}',
  ],
  'file.pathIsProject': [
    '不能删除或重命名项目文件夹本身',
    'The project folder itself cannot be deleted or renamed',
  ],
  'file.exists': ['文件已存在: {path}（不会覆盖同名文件）', '文件已存在: {path}（不会覆盖同名文件）'],
  'file.sourceGone': ['源文件不存在', '源文件不存在'],
  'file.targetExists': ['目标已存在，无法重命名：{path}', '目标已存在，无法重命名：{path}'],
  'file.tooLarge': [
    '文件过大，无法打开（{mb} MB，上限 {limitMb} MB）',
    'The file is too large to open ({mb} MB; the limit is {limitMb} MB)',
  ],
  'file.notRegular': ['不是普通文件: {path}', 'Not a regular file: {path}'],
  'file.notPicked': ['文件未经过对话框选择，拒绝读取', '文件未经过对话框选择，拒绝读取'],
  'file.gone': ['文件不存在', '文件不存在'],
  'file.imageTooLarge': ['图片超过 15MB 上限', '图片超过 15MB 上限'],
  'workspace.nameEmpty': ['工作空间名不能为空', '工作空间名不能为空'],
  'workspace.badName': ['工作空间名不能包含路径分隔符或 ".."', '工作空间名不能包含路径分隔符或 ".."'],
  'workspace.exists': ['工作空间已存在: {path}', '工作空间已存在: {path}'],

  'image.noPath': ['路径不能为空', 'The path is empty'],
  'image.outside': ['路径不在当前工作空间内，拒绝读取', 'The path lies outside the workspace'],
  'image.unsupported': ['仅支持 png / jpg / webp 图片', 'Only png, jpg and webp images can be shown'],
  'image.gone': ['图片文件不存在', 'The image does not exist'],
  'image.tooLarge': ['图片超过 5MB 上限', 'The image is larger than 5 MB'],
  'image.notAnImage': [
    '文件内容不是有效图片（magic bytes 与扩展名不匹配）',
    'The file is not the image that its extension promises',
  ],
} satisfies Texts
