import type { Texts } from '../lookup.ts'

/** The Skills page. */
export const skillTexts = {
  'skills.heading': ['技能（对话框输入 / 调用）', 'Skills (type / in the chat)'],
  'skills.add': ['添加技能', 'Add skill'],
  'skills.collapse': ['收起', 'Collapse'],
  'skills.edit': ['编辑', 'Edit'],
  'skills.editing': ['编辑技能', 'Edit skill'],
  'skills.save': ['保存修改', 'Save changes'],
  'skills.delete': ['删除', 'Delete'],
  'skills.deleteQuestion': [
    '删除技能「{name}」？该技能正文将永久删除，无法撤销。',
    'Delete the skill “{name}”? Its text is deleted for good and cannot be restored.',
  ],
  'skills.toggle': ['启用/停用该技能', 'Enable or disable this skill'],
  'skills.alwaysOn': ['插件技能恒启用', 'A plugin’s skills are always on'],
  'skills.ofPlugin': ['（插件）', '(plugin)'],
  'skills.isShared': ['（共享）', '(shared)'],
  'skills.noDescription': ['（无描述）', '(no description)'],
  'skills.empty': [
    '未配置技能。技能是一段可复用的指令，例如「审查当前 Arduino 代码」「生成串口调试代码」。',
    'No skills yet. A skill is a reusable instruction, such as “Review the current Arduino code” or “Write serial debugging code”.',
  ],
  'skills.broken': [
    '{path} 未被列出：文件须以两行 --- 之间的头部开始，且其中有一行 description:。',
    '{path} is not listed: it must begin with a head between two lines of ---, with a line description: in it.',
  ],
  'skills.name': ['技能名（如 审查arduino代码）', 'Name (such as review-sketch)'],
  'skills.description': ['描述（弹出列表显示）', 'Description (shown in the pop-up list)'],
  'skills.prompt': [
    '指令正文。可用占位符：{activeFile} {board} {port} {workspace} {projectName}',
    'The instruction. Placeholders: {activeFile} {board} {port} {workspace} {projectName}',
  ],
  'skills.nameEmpty': ['技能名不能为空', 'The name must not be empty'],
  'skills.promptEmpty': ['指令不能为空', 'The instruction must not be empty'],
  'skills.fieldsRequired': ['技能名/描述/正文必填', 'Name, description and instruction are all needed'],
  'skills.exists': ['已存在同名技能「{name}」', 'There is a skill “{name}” already'],
  'skills.howTo': [
    '在对话框输入 / 弹出技能列表；选中后显示标签，可继续补写文字。',
    'Type / in the chat for the list of skills. The chosen one shows as a tag, and you can go on typing.',
  ],
} satisfies Texts
