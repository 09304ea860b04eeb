/** Why a change of the agent's could not be taken back or made again. */
import type { Texts } from '../lookup.ts'

export const changeMessages = {
  'hunk.noContext': [
    '改动块无上下文且文件非空，无法安全定位',
    'The change has no lines around it and the file is not empty, so it cannot be located safely',
  ],
  'hunk.notLocated': [
    '改动块无法唯一定位（文件可能已被修改过）',
    'The change cannot be located uniquely (the file may have been edited)',
  ],

  'undo.failed': ['恢复失败：{error}', 'Could not be restored: {error}'],
  'undo.inTheWay': [
    '文件已被重新创建，未删除（保留你现在的版本）',
    'The file was created again; your version stays',
  ],
  'undo.writeFailed': ['回退写入失败：{error}', 'The reverted text could not be written: {error}'],
  'undo.notLocated': [
    '文件已被你修改，且 agent 的改动无法唯一定位，已跳过（保留你现在的版本）',
    "You have edited the file and the agent's change cannot be located uniquely; your version stays",
  ],
  'undo.notText': [
    '二进制文件内容已变化，无法安全回退（已跳过）',
    'The file has changed since and cannot be reverted safely; skipped',
  ],
  'undo.folderFailed': ['重建目录失败：{error}', 'The folder could not be rebuilt: {error}'],
  'undo.folderExists': [
    '目录已存在（可能被重新创建），未覆盖',
    'The folder exists (perhaps it was created again); not overwritten',
  ],
  'undo.tooLarge': [
    '内容过大，无法自动恢复，请到系统回收站中查找',
    "Too large to be brought back; look for it in the system's trash",
  ],

  'redo.failed': ['重放失败：{error}', 'Could not be redone: {error}'],
  'redo.inTheWay': ['文件已存在（非回滚后的空位），未覆盖', 'A file exists at this place; not overwritten'],
  'redo.writeFailed': ['重放写入失败：{error}', 'The redone text could not be written: {error}'],
  'redo.notLocated': [
    '文件已被你修改，且改动无法唯一定位，已跳过（保留你现在的版本）',
    'You have edited the file and the change cannot be located uniquely; your version stays',
  ],
  'redo.notText': [
    '二进制文件内容已变化，无法安全重放（已跳过）',
    'The file has changed since and cannot be redone safely; skipped',
  ],
  'redo.folderDiffers': [
    '目录内容与记录不一致（可能已被修改），未删除',
    'The folder differs from the record (perhaps it was edited); not deleted',
  ],
  'redo.folderGone': ['目录不存在（非可重放状态）', 'The folder does not exist, so there is nothing to redo'],
} satisfies Texts
