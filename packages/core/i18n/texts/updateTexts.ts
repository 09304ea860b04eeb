import type { Texts } from '../lookup.ts'

/** Updates, and taking over what an earlier version left. */
export const updateTexts = {
  'update.downloadingNew': ['正在下载新版本', 'Downloading new version'],
  'update.available': ['发现新版本', 'Update Available'],
  'update.notes': ['更新内容', "What's new"],
  'update.noNotes': ['本次更新暂无发布说明，可直接安装。', 'No release notes for this version.'],
  'update.installNow': ['立即安装', 'Install Now'],
  'update.silentInstall': ['静默安装', 'Install on Quit'],
  'update.skipVersion': ['跳过此版本（下次启动不再提示）', 'Skip this version (do not notify me again)'],
  'update.failedTitle': ['下载失败', 'Download Failed'],
  'update.upToDate': ['已是最新版本', "You're up to date"],

  'legacy.title': ['迁移旧版 Arduino 环境', 'Migrate legacy Arduino environment'],
  'legacy.question': [
    '检测到旧版 Pelorand 环境。以下核心/数据尚未在官方目录 {folder} 中找到：\n{names}\n\n是否复制过去以共用编译链？此操作只复制、不删除、不覆盖已有内容。',
    'Legacy Pelorand environment detected. These cores/data are missing from the official dir {folder}:\n{names}\n\nCopy to share the toolchain? (copy-only, no overwrite).',
  ],
  'legacy.copy': ['复制并共用', 'Copy & share'],
  'legacy.skip': ['跳过', 'Skip'],
  'legacy.done': ['旧环境已复制', 'The old environment has been copied'],
  'legacy.failed': [
    '迁移失败（下次启动可重试）：{msg}',
    'Copying failed, and is offered again at the next start: {msg}',
  ],
} satisfies Texts
