/** What the agent's tools for MCP servers, plugins and skills answer, to the model and the user. */
import type { Texts } from '../lookup.ts'

export const managementToolMessages = {
  'manage.trueOrFalse': ['true=启用 / false=停用', 'true switches it on, false off.'],
  'manage.notBoolean': ['{key} 必须是布尔值', '{key} must be true or false'],

  'mcpTool.none': [
    '当前没有配置任何 MCP 服务器。可用 mcp_add_server 添加。',
    'There are no MCP servers yet. Add one with mcp_add_server.',
  ],
  'mcpTool.list': [
    '已配置 {count} 个 MCP 服务器：\n{list}\n\n插件托管的服务器（名称含「 · 」）用插件管理处理；用户服务器用 mcp_add_server / mcp_remove_server / mcp_set_server_enabled。',
    'MCP servers: {count}\n{list}\n\nServers with “ · ” in their names belong to plugins: manage the plugin. For the others use mcp_add_server, mcp_remove_server and mcp_set_server_enabled.',
  ],
  'mcpTool.server': ['- {name}（{type}）：{target}', '- {name} ({type}): {target}'],
  'mcpTool.noTarget': ['(无)', '(none)'],
  'mcpTool.ofPlugin': ['[插件托管]', '[plugin]'],
  'mcpTool.state.connected': ['已连接（{count} 工具）', 'connected ({count} tool(s))'],
  'mcpTool.state.failed': ['连接失败', 'could not connect'],
  'mcpTool.state.failedFor': ['连接失败：{error}', 'could not connect: {error}'],
  'mcpTool.state.needs-auth': ['需授权', 'needs sign-in'],
  'mcpTool.state.connecting': ['连接中', 'connecting'],
  'mcpTool.state.none': ['未连接', 'not connected'],
  'mcpTool.whichToRemove': [
    '先用 mcp_list_servers 查看要删除的服务器名。',
    'See mcp_list_servers for the name.',
  ],
  'mcpTool.whichServer': ['先用 mcp_list_servers 查看服务器名。', 'See mcp_list_servers for the name.'],
  'mcpTool.removed': ['已删除 MCP 服务器「{name}」。', 'Removed the MCP server “{name}”.'],
  'mcpTool.enabled': ['已启用 MCP 服务器「{name}」。', 'Switched the MCP server “{name}” on.'],
  'mcpTool.enabledButOff': [
    '已启用 MCP 服务器「{name}」，但 MCP 总开关当前关闭，未连接——需先在设置中开启「启用 MCP 服务器」后才会连接。',
    'Switched the MCP server “{name}” on. MCP servers are switched off as a whole, though: it connects once they are on in Settings.',
  ],
  'mcpTool.disabled': ['已停用 MCP 服务器「{name}」。', 'Switched the MCP server “{name}” off.'],
  'mcpTool.notFound': [
    '未找到 MCP 服务器「{name}」。先用 mcp_list_servers 查看。',
    'The MCP server “{name}” was not found. See mcp_list_servers.',
  ],
  'mcpTool.notFoundToTest': [
    '未找到 MCP 服务器「{name}」。先用 mcp_list_servers 查看，或先用 mcp_add_server 添加。',
    'The MCP server “{name}” was not found. See mcp_list_servers, or add it with mcp_add_server.',
  ],
  'mcpTool.cannotRemove': [
    '「{name}」是插件托管的 MCP 服务器，请用插件管理（停用/卸载插件）处理，不能用 mcp_remove_server 删除。',
    'The MCP server “{name}” belongs to a plugin: switch the plugin off or uninstall it instead.',
  ],
  'mcpTool.cannotSwitch': [
    '「{name}」是插件托管的 MCP 服务器，请用插件管理处理启停。',
    'The MCP server “{name}” belongs to a plugin: switch the plugin on or off instead.',
  ],
  'mcpTool.testFailed': [
    'MCP 服务器「{name}」连接失败：{error}',
    'The MCP server “{name}” could not be reached: {error}',
  ],
  'mcpTool.testNeedsAuth': [
    'MCP 服务器「{name}」连接失败：{error}（需授权——在设置页 MCP 列表点「授权」完成 OAuth）',
    'The MCP server “{name}” could not be reached: {error} (it needs a sign-in: click “Sign in” in Settings → MCP)',
  ],
  'mcpTool.unknownError': ['未知错误', 'unknown error'],
  'mcpTool.tested': [
    'MCP 服务器「{name}」连接成功，{count} 个工具',
    'The MCP server “{name}” answers; its tools: {count}',
  ],
  'mcpTool.toolNames': ['：{names}', ' ({names})'],
  'mcpTool.whichName': [
    '先给服务器起个名称，如 "espressif-docs"。',
    'Give the server a name, such as "espressif-docs".',
  ],
  'mcpTool.badType': ['type 必须是 stdio / http / sse', 'type must be stdio, http or sse'],
  'mcpTool.exists': [
    '已存在同名 MCP 服务器「{name}」。先用 mcp_list_servers 查看，或 mcp_remove_server 删除后重加。',
    'There is already an MCP server “{name}”. See mcp_list_servers, or remove it first with mcp_remove_server.',
  ],
  'mcpTool.badName': ['name 不能包含「 · 」', 'a name cannot hold “ · ”'],
  'mcpTool.noCommand': ['stdio 类型需要 command', 'stdio needs a command'],
  'mcpTool.whichCommand': ['例如 "npx" 或可执行文件路径。', 'Such as "npx", or the path of a program.'],
  'mcpTool.noUrl': ['{type} 类型需要 url', '{type} needs a url'],
  'mcpTool.whichUrl': ['如 https://example.com/mcp', 'Such as https://example.com/mcp'],
  'mcpTool.added': [
    '已添加 MCP 服务器「{name}」（{type}）并开始连接。若需授权，会在设置页 MCP 列表显示「需授权」并弹出浏览器完成 OAuth；可用 mcp_test_server 测试连接，mcp_set_server_enabled 启停，mcp_remove_server 删除。',
    'Added the MCP server “{name}” ({type}), which is connecting. If it needs a sign-in, a browser opens and Settings → MCP shows it. mcp_test_server tests it, mcp_set_server_enabled switches it, mcp_remove_server removes it.',
  ],
  'mcpTool.addedButOff': [
    '已添加 MCP 服务器「{name}」（{type}），但 MCP 总开关当前关闭，未连接——需先在设置中开启「启用 MCP 服务器」后才会连接并注入工具（可先 mcp_test_server 测试连通性）。',
    'Added the MCP server “{name}” ({type}). MCP servers are switched off as a whole, though: it connects once they are on in Settings (mcp_test_server tests it now).',
  ],
  'mcpTool.dangerous': [
    'MCP stdio 命令被拒绝（{danger}）。请使用正常的 MCP 服务器启动命令（如 npx @scope/mcp-server）。',
    'Refused: the command contains "{danger}". Use the usual command of an MCP server, such as npx @scope/mcp-server.',
  ],
  'mcpTool.risky': [
    'MCP stdio 命令属高风险（内联代码执行/系统变更），不允许注册。请改用普通 MCP 服务器启动命令（如 npx @scope/mcp-server）。',
    'Refused: the command runs code from its own text, or changes the system. Use the usual command of an MCP server, such as npx @scope/mcp-server.',
  ],

  'pluginTool.started': [
    '已启动插件「{id}」，其能力/活动栏/AI 工具已生效。',
    'Started the plugin “{id}”, with its panel and its tools.',
  ],
  'pluginTool.startedWithBackend': [
    '已启动插件「{id}」，其能力/活动栏/AI 工具已生效，后端已启动。',
    'Started the plugin “{id}”, with its panel, its tools and its backend.',
  ],
  'pluginTool.noBackend': [
    '插件「{id}」已启用，但后端启动失败: {error}',
    'The plugin “{id}” is on, but its backend did not start: {error}',
  ],
  'pluginTool.stopped': [
    '已关闭插件「{id}」，其能力/活动栏/AI 工具已移除，后端已停止。',
    'Stopped the plugin “{id}”, with its tools and its backend.',
  ],
  'pluginTool.nothingToRestart': [
    '插件「{id}」无托管后端（stdio 由项目会话管理），无需重启。',
    'The plugin “{id}” has no backend that could be restarted.',
  ],
  'pluginTool.restarted': ['已重启插件「{id}」的后端进程。', 'Restarted the backend of the plugin “{id}”.'],
  'pluginTool.restartFailed': [
    '重启插件「{id}」后端失败: {error}',
    'The backend of the plugin “{id}” did not restart: {error}',
  ],
  'pluginTool.searchFirst': ['先用 plugin_market_search 查询市场插件', 'Find it with plugin_market_search.'],
  'pluginTool.installed': [
    '已从市场下载并安装插件「{id}」（版本 {version}）。插件默认未启用——如需启用请用 plugin_start。',
    'Installed the plugin “{id}” (version {version}). It is off until plugin_start starts it.',
  ],
  'pluginTool.whichToRemove': ['先用 list_plugins 查看已安装插件', 'See list_plugins.'],
  'pluginTool.uninstalled': ['已卸载插件「{id}」。', 'Uninstalled the plugin “{id}”.'],
  'pluginTool.switchedOn': [
    '已启用插件「{id}」，其能力/活动栏/AI 工具现已生效。',
    'Switched the plugin “{id}” on, with its panel and its tools.',
  ],
  'pluginTool.switchedOff': [
    '已停用插件「{id}」，其能力/活动栏/AI 工具已移除。',
    'Switched the plugin “{id}” off, with its panel and its tools.',
  ],
  'pluginTool.whichPlugin': ['先用 list_plugins 查看已安装插件 id', 'See list_plugins for the ids.'],
  'pluginTool.notInstalled': [
    '插件「{id}」未安装。先用 list_plugins 查看已安装插件。',
    'The plugin “{id}” is not installed. See list_plugins.',
  ],

  'pluginDev.begun': [
    '已生成插件骨架到 {folder}（{files}）。用 write_file 完善 plugin.json（工具/命令/视图），完成后调 plugin_dev_validate 校验。',
    'Created a plugin in {folder} ({files}). Complete its plugin.json with write_file (tools, commands, views), then check it with plugin_dev_validate.',
  ],
  'pluginDev.problems': ['manifest 有 {count} 处问题:', 'Faults in the manifest: {count}'],
  'pluginDev.sound': ['manifest 合规，可安装', 'The manifest is in order; the plugin can be installed'],
  'pluginDev.refused': [
    'manifest 校验未通过（{count} 处）:',
    'Not installed. Faults in the manifest: {count}',
  ],
  'pluginDev.installed': [
    '已安装插件「{name}」v{version}（id: {id}）。到「插件管理 → 已安装」启用即可使用。',
    'Installed the plugin “{name}” v{version} (id: {id}). Enable it under Plugins → Installed.',
  ],
  'pluginDev.noFolder': [
    '需要 dir 参数（插件目录路径，相对工作区或绝对路径）',
    "dir is missing (the plugin's folder, relative to the workspace or absolute)",
  ],
  'pluginDev.noManifest': ['目录里没有 plugin.json: {folder}', 'There is no plugin.json in {folder}'],
  'pluginDev.notJson': ['plugin.json 解析失败: {error}', 'plugin.json could not be read: {error}'],
  'pluginDev.badId': [
    'id 须为 kebab-case（小写字母/数字/连字符，如 my-toolchain）: {id}',
    'id must be small letters, digits and hyphens, such as my-toolchain: {id}',
  ],
  'pluginDev.emptyId': ['(空)', '(empty)'],

  'skillTool.added': [
    '已添加用户技能「{name}」。现在即可在对话框输入 / 看到并调用（技能已热刷新，无需重启）。',
    'Added the skill “{name}”. Type / in the chat to use it.',
  ],
  'skillTool.whichToLoad': [
    '先用 skill_list 或 system 里的 AVAILABLE SKILLS 查看技能 id。',
    'See skill_list, or AVAILABLE SKILLS in the system prompt, for the ids.',
  ],
  'skillTool.loaded': ['## 技能：{name}（id: {id}）\n\n{text}', '## Skill: {name} (id: {id})\n\n{text}'],
  'skillTool.empty': ['(技能正文为空)', '(The skill has no text)'],
  'skillTool.removed': ['已删除用户技能「{name}」。', 'Deleted the skill “{name}”.'],
  'skillTool.whichSkill': ['先用 skill_list 查看技能名', 'See skill_list for the names.'],
  'skillTool.switchedOn': ['已启用技能「{name}」。', 'Switched the skill “{name}” on.'],
  'skillTool.switchedOff': ['已停用技能「{name}」。', 'Switched the skill “{name}” off.'],
  'skillTool.notSwitched': ['切换失败', 'The skill could not be switched'],
  'skillTool.notFound': [
    '未找到技能「{name}」。先用 skill_list 查看可用技能 id。',
    'The skill “{name}” was not found. See skill_list for the ids.',
  ],
} satisfies Texts
