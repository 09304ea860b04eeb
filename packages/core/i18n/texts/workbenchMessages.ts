import type { Texts } from '../lookup.ts'

/** What the core process says of skills, the proxy, the terminal, interpreters, the tray and updates. */
export const workbenchMessages = {
  'skills.noName': ['技能名必填', 'A skill needs a name'],
  'skills.incomplete': ['技能 description 与 prompt 必填', 'A skill needs a description and an instruction'],
  'skills.writeFailed': ['写技能失败: {error}', 'The skill could not be written: {error}'],
  'skills.removeFailed': ['删除技能失败: {error}', 'The skill could not be deleted: {error}'],
  'skills.shared': ['共享技能不可删除', 'A shared skill cannot be deleted'],
  'skills.badName': ['非法技能名', 'That is no skill’s name'],
  'skills.taken': [
    '该名称与技能「{name}」占用同一文件夹，请换一个名称',
    'That name would take the folder of the skill “{name}”. Choose another.',
  ],

  'proxy.probeFailed': ['探测失败: {error}', 'Detection failed: {error}'],
  'proxy.refused': [
    '无法通过代理 {proxy} 连接（{error}），请检查 设置 → 常规 → 网络',
    'no connection through the proxy {proxy} ({error}). Check Settings → General → Network.',
  ],
} satisfies Texts
