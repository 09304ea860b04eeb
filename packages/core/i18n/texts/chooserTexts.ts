/** The chooser of files and folders. */
import type { Texts } from '../lookup.ts'

export const chooserTexts = {
  'chooser.saveTitle': ['另存为', 'Save As'],
  'chooser.path': ['路径', 'Path'],
  'chooser.name': ['名称', 'Name'],
  'chooser.fileType': ['文件类型', 'File type'],
  'chooser.places': ['位置', 'Places'],
  'chooser.contents': ['文件夹内容', 'Contents of the folder'],
  'chooser.up': ['上一级', 'Up one folder'],
  'chooser.newFolder': ['新建文件夹', 'New folder'],
  'chooser.newFolderName': ['新文件夹的名称', 'Name of the new folder'],
  'chooser.empty': ['此文件夹中没有可选的内容', 'Nothing to choose in this folder'],
  'chooser.noFolders': [
    '此文件夹中没有子文件夹。可以直接选择此文件夹。',
    'There are no folders in here. This folder itself can be chosen.',
  ],

  'chooser.home': ['主文件夹', 'Home'],
  'chooser.desktop': ['桌面', 'Desktop'],
  'chooser.documents': ['文档', 'Documents'],
  'chooser.downloads': ['下载', 'Downloads'],
  'chooser.computer': ['此电脑', 'This computer'],

  'chooser.cancel': ['取消', 'Cancel'],
  'chooser.chooseFolder': ['选择文件夹', 'Choose folder'],
  'chooser.open': ['打开', 'Open'],
  'chooser.save': ['保存', 'Save'],
  'chooser.replace': ['替换', 'Replace'],

  'chooser.replaceQuestion': ['“{path}”已存在。要替换它吗？', '“{path}” exists already. Replace it?'],
  'chooser.notFound': ['找不到 {path}', 'There is nothing at {path}'],
  'chooser.notFolder': ['{path} 不是文件夹', '{path} is not a folder'],
  'chooser.exists': ['{path} 已存在', '{path} exists already'],
  'chooser.taken': ['“{path}”已存在，请换一个名称', '“{path}” exists already; choose another name'],
  'chooser.reserved': ['Windows 不允许使用名称 {path}', 'Windows does not allow the name {path}'],
  'chooser.denied': ['没有访问 {path} 的权限', 'You have no permission for {path}'],
} satisfies Texts
