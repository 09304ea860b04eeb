/** Every command of the workbench. The menus, the palette and the keys all read this table; a feature adds its entry. */
import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import {
  Activity,
  ArrowRight,
  Blocks,
  Bot,
  ChartLine,
  Check,
  CircleAlert,
  CircuitBoard,
  ClipboardPaste,
  Columns2,
  Command as CommandKey,
  Copy,
  Download,
  Files,
  FolderOpen,
  FolderX,
  GitBranch,
  Globe,
  Info,
  Languages,
  Library,
  LogOut,
  type LucideIcon,
  Maximize,
  Package,
  PanelLeft,
  Play,
  Plus,
  Redo2,
  RefreshCw,
  Replace,
  RotateCw,
  Save,
  SaveAll,
  Scissors,
  ScrollText,
  Search,
  SearchCode,
  Settings,
  SquareTerminal,
  SunMoon,
  TextSelect,
  Undo2,
  Wrench,
} from 'lucide-react'
import { bridge } from '../../base/bridge.ts'
import { isMac } from '../../base/isMac.ts'
import { inLeftPanel } from '../../base/kit/inLeftPanel.ts'
import { switchLanguage, switchTheme } from '../../base/state/preferences.ts'
import { showBottomTab } from '../../base/state/toggleBottomTab.ts'
import { uiStore } from '../../base/state/uiStore.ts'
import { openAbout, openWebsite } from '../../features/about/aboutStore.ts'
import { exportCompiledBinary } from '../../features/compile/exportCompiledBinary.ts'
import { isBuildBusy } from '../../features/compile/isBuildBusy.ts'
import { compileSketch, uploadSketch } from '../../features/compile/runBuild.ts'
import {
  hasActiveEditor,
  runEditorAction,
  saveCurrentFileWithToast,
} from '../../features/editor/editorActions.ts'
import { editorStore } from '../../features/editor/editorStore.ts'
import { closeProject } from '../../features/explorer/closeProject.ts'
import { openProjectFromDialog } from '../../features/explorer/openProject.ts'
import { saveProjectAs } from '../../features/explorer/saveProjectAs.ts'
import { showFiles, showProductFactory } from '../../features/product/showBoard.ts'
import { canRunProject, runProjectCommand } from '../../features/run/runProject.ts'
import { toggleSerialMonitor } from '../../features/serial/monitorConnection.ts'
import { symbolSearchStore } from '../../features/symbolSearch/symbolSearchStore.ts'
import { showTerminal } from '../../features/terminal/shellSession.ts'
import { showToolchainTab } from '../../features/toolchain/showToolchainTab.ts'
import { canUpload, toolchainCan, toolchainStore } from '../../features/toolchain/toolchainStore.ts'
import { checkForUpdates } from '../../features/updates/updateStore.ts'
import { saveAndForceReload, saveAndReload } from '../saveAndReload.ts'
import { AI_COMMANDS } from './aiCommands.ts'
import type { Command } from './Command.ts'
import { editInField } from './editInField.ts'
import { paletteStore } from './paletteStore.ts'

/**
 * The parts follow the order that `keys` asks for. Keys are plain strings, so the same parts in
 * another order would be a different value.
 */
export const PALETTE_KEYS = 'Mod+Shift+P'

/**
 * This is the getter, not its result: `ui()` reads the store when a command runs, while a state
 * taken at load would grow old.
 */
const ui = uiStore.getState
/**
 * Passed as `isEnabled` and called anew each time, so saving and closing are open to the user just
 * while a project is there.
 */
const hasProject = () => editorStore.getState().project !== null
/**
 * While the info is null, the board and library managers are disabled.
 */
const hasToolchain = () => toolchainStore.getState().info !== null

/** In the order of the palette, which is also the order inside a group of a menu. */
export const COMMANDS: Command[] = [
  {
    id: 'file.new',
    title: 'menu.newProject',
    icon: Plus,
    keywords: 'new project simulator simulation 新建 仿真',
    menu: 'file/open',
    keys: 'Mod+N',
    run() {
      // The tab is chosen before the flag is set, so what answers the flag finds the files already
      // selected.
      ui().setLeftPanelTab('files')
      ui().setNewProjectOpen(true)
    },
  },
  {
    id: 'file.open',
    title: 'menu.openProject',
    icon: FolderOpen,
    keywords: 'open project 打开',
    menu: 'file/open',
    keys: 'Mod+O',
    run: openProjectFromDialog,
  },
  {
    id: 'file.clone',
    title: 'menu.cloneProject',
    icon: GitBranch,
    keywords: 'git clone 克隆 仓库',
    menu: 'file/open',
    // There is no `isEnabled`, as cloning needs no open project; canRun takes a missing check as
    // true.
    run: () => ui().setCloneProjectOpen(true),
  },
  {
    id: 'file.save',
    title: 'menu.save',
    icon: Save,
    keywords: 'save 保存',
    menu: 'file/save',
    keys: 'Mod+S',
    isEnabled: hasProject,
    run: saveCurrentFileWithToast,
  },
  {
    id: 'file.saveAs',
    title: 'menu.saveAs',
    icon: SaveAll,
    keywords: 'save as 另存为',
    menu: 'file/save',
    keys: 'Mod+Shift+S',
    isEnabled: hasProject,
    run: saveProjectAs,
  },
  {
    id: 'file.close',
    title: 'menu.closeProject',
    icon: FolderX,
    keywords: 'close 关闭',
    menu: 'file/close',
    keys: 'Mod+W',
    isEnabled: hasProject,
    run: closeProject,
  },
  {
    id: 'file.quit',
    title: 'menu.quit',
    icon: LogOut,
    keywords: 'quit exit 退出',
    menu: 'file/quit',
    // The arrow puts off the access to `bridge.app` until the command runs, so building this table
    // does not touch it, and `quit` is called as a method of its object.
    run: () => bridge.app.quit(),
  },

  ...AI_COMMANDS,

  {
    id: 'project.compile',
    title: 'menu.compile',
    icon: Check,
    keywords: 'compile verify build 编译 验证',
    menu: 'project/build',
    keys: 'Mod+R',
    // Both must hold: a toolchain that can compile and no build under way. The check is repeated
    // when the keys are pressed, so a second Mod+R during a build is turned away.
    isEnabled: () => toolchainCan('compile') && !isBuildBusy(),
    run: compileSketch,
  },
  {
    id: 'project.upload',
    title: 'toolbar.upload',
    icon: ArrowRight,
    keywords: 'upload flash 上传 烧录',
    menu: 'project/build',
    keys: 'Mod+U',
    // Shares the busy check with compiling, so a running build blocks both commands. What the
    // upload itself needs is asked of canUpload.
    isEnabled: () => canUpload() && !isBuildBusy(),
    run: uploadSketch,
  },
  {
    id: 'project.run',
    title: 'run.title',
    icon: Play,
    keywords: 'run start 运行',
    menu: 'project/build',
    isEnabled: canRunProject,
    run: runProjectCommand,
  },
  {
    id: 'project.export',
    title: 'menu.exportBinary',
    icon: Package,
    keywords: 'export binary hex 导出 固件',
    menu: 'project/export',
    keys: 'Mod+Alt+S',
    // Depends on the toolchain's ability to compile and not on whether a build is running.
    isEnabled: () => toolchainCan('compile'),
    run: exportCompiledBinary,
  },
  {
    id: 'project.monitor',
    title: 'menu.toggleMonitor',
    menuTitle: 'menu.serialMonitor',
    icon: Activity,
    keywords: 'serial 串口',
    menu: 'project/monitor',
    keys: 'Mod+Shift+M',
    run: toggleSerialMonitor,
  },
  {
    id: 'project.boards',
    title: 'menu.boardManager',
    icon: CircuitBoard,
    keywords: 'board port 开发板 端口',
    menu: 'tools/managers',
    isEnabled: hasToolchain,
    run: inLeftPanel(() => showToolchainTab('device')),
  },
  {
    id: 'project.libraries',
    title: 'menu.libraryManager',
    icon: Library,
    keywords: 'libraries 库',
    menu: 'tools/managers',
    isEnabled: hasToolchain,
    run: inLeftPanel(() => showToolchainTab('libraries')),
  },

  {
    id: 'view.palette',
    title: 'palette.openPanel',
    icon: CommandKey,
    menu: 'view/palette',
    keys: PALETTE_KEYS,
    // The palette leaves this command out of its own list, where it would open what is open
    // already. The entry serves the View menu and the keys, and so has no search words.
    run: () => paletteStore.setState({ isOpen: true }),
  },
  {
    id: 'view.files',
    title: 'sidebar.files',
    icon: Files,
    keywords: 'files explorer 文件树',
    menu: 'view/sidebar',
    run: inLeftPanel(showFiles),
  },
  {
    id: 'view.agents',
    title: 'sidebar.agents',
    icon: Bot,
    keywords: 'agents inbox 智能体 收件箱 任务',
    menu: 'view/sidebar',
    run: inLeftPanel(() => ui().setLeftPanelTab('agents')),
  },
  {
    id: 'view.product',
    title: 'sidebar.product',
    icon: Package,
    keywords: 'product factory simulator simulation 产品 看板 仿真',
    menu: 'view/sidebar',
    run: inLeftPanel(showProductFactory),
  },
  {
    id: 'view.git',
    title: 'sidebar.git',
    icon: GitBranch,
    keywords: 'git source control 源代码管理',
    menu: 'view/sidebar',
    run: inLeftPanel(() => ui().setLeftPanelTab('git')),
  },
  {
    id: 'view.plugins',
    title: 'sidebar.plugins',
    icon: Blocks,
    keywords: 'extensions plugins 插件',
    menu: 'view/sidebar',
    run: inLeftPanel(() => ui().setLeftPanelTab('plugins')),
  },

  {
    id: 'view.toggleLeft',
    title: 'menu.toggleLeftPanel',
    icon: PanelLeft,
    keywords: 'sidebar 侧栏',
    menu: 'view/columns',
    // In the View menu this stands below `ai.focus`, which belongs to the same group: AI_COMMANDS
    // is spread in further up, and a group keeps the order of the table.
    run: () => ui().toggleLeftPanel(),
  },
  {
    id: 'view.toggleEditor',
    title: 'menu.toggleEditor',
    icon: Columns2,
    keywords: 'editor 编辑器',
    menu: 'view/columns',
    // Without an `isEnabled` the column can be toggled even when no project is open.
    run: () => ui().toggleEditor(),
  },
  {
    id: 'view.output',
    title: 'menu.output',
    icon: ScrollText,
    keywords: 'output 输出',
    menu: 'view/panel',
    // This and the next three entries differ in the name of the tab they hand to showBottomTab.
    // The terminal has a function of its own instead.
    run: () => showBottomTab('output'),
  },
  {
    id: 'view.problems',
    title: 'palette.problems',
    menuTitle: 'panel.problems',
    icon: CircleAlert,
    keywords: 'problems errors 问题 错误',
    menu: 'view/panel',
    // The palette lists this command under `title`, while toItem prefers `menuTitle` for the menu,
    // so the two wordings can differ.
    run: () => showBottomTab('problems'),
  },
  {
    id: 'view.monitor',
    title: 'menu.serialMonitor',
    icon: Activity,
    keywords: 'serial monitor 串口',
    menu: 'view/panel',
    // Shows the tab, whereas `project.monitor` runs toggleSerialMonitor and owns the keys. Both
    // carry the same text in their menus, so take care which of the two you change.
    run: () => showBottomTab('monitor'),
  },
  {
    id: 'view.plotter',
    title: 'menu.plotter',
    icon: ChartLine,
    keywords: 'plotter 绘图 图表',
    menu: 'view/panel',
    run: () => showBottomTab('plotter'),
  },
  {
    id: 'view.terminal',
    title: 'panel.terminal',
    icon: SquareTerminal,
    keywords: 'terminal shell 终端',
    menu: 'view/panel',
    run: showTerminal,
  },
  {
    id: 'view.fullscreen',
    title: 'menu.fullscreen',
    icon: Maximize,
    keywords: 'full screen 全屏',
    menu: 'view/window',
    keys: 'F11',
    // The document itself says which way to go, so leaving full screen with Escape does not put
    // the command out of step. A browser grants full screen only soon after a click or key press,
    // and the zero delay of runSoon is short enough for that.
    run: () =>
      document.fullscreenElement ? document.exitFullscreen() : document.documentElement.requestFullscreen(),
  },
  {
    id: 'view.reload',
    title: 'menu.reload',
    icon: RotateCw,
    keywords: 'reload 重新加载',
    menu: 'view/window',
    run: saveAndReload,
  },
  {
    id: 'view.forceReload',
    title: 'menu.forceReload',
    icon: RefreshCw,
    keywords: 'force reload 强制重新加载',
    menu: 'view/window',
    run: saveAndForceReload,
  },
  {
    id: 'view.devTools',
    title: 'menu.devTools',
    icon: Wrench,
    keywords: 'developer tools 开发者',
    menu: 'view/window',
    // Goes over the bridge, since a page cannot open the developer tools by itself.
    run: () => bridge.app.openDevTools(),
  },

  editorCommand('menu.undo', Undo2, 'edit/history', 'Mod+Z', 'undo'),
  editorCommand('menu.redo', Redo2, 'edit/history', 'Mod+Shift+Z', 'redo'),
  editorCommand('menu.cut', Scissors, 'edit/clipboard', 'Mod+X', 'editor.action.clipboardCutAction'),
  editorCommand('menu.copy', Copy, 'edit/clipboard', 'Mod+C', 'editor.action.clipboardCopyAction'),
  editorCommand(
    'menu.paste',
    ClipboardPaste,
    'edit/clipboard',
    'Mod+V',
    'editor.action.clipboardPasteAction',
  ),
  editorCommand('menu.selectAll', TextSelect, 'edit/clipboard', 'Mod+A', 'editor.action.selectAll'),
  editorCommand('menu.find', Search, 'edit/search', 'Mod+F', 'actions.find'),
  editorCommand(
    'menu.replace',
    Replace,
    'edit/search',
    isMac ? 'Mod+Alt+F' : 'Mod+H',
    'editor.action.startFindReplaceAction',
  ),
  {
    id: 'edit.searchSymbols',
    title: 'ai.symbolSearch.title',
    icon: SearchCode,
    keywords: 'symbol function class definition 符号 函数 类 定义',
    menu: 'edit/search',
    // Writes straight to the store of the feature. AppRoot reads the same flag and mounts the
    // dialog while it is set, so nothing has to be called on the dialog itself.
    run: () => symbolSearchStore.setState({ isOpen: true }),
  },

  {
    id: 'settings.open',
    title: 'palette.openSettings',
    menuTitle: 'menu.settings',
    icon: Settings,
    keywords: 'preferences 设置',
    menu: 'tools/settings',
    keys: 'Mod+,',
    // Sets the flag rather than flipping it, so Mod+, pressed again leaves open settings open.
    run: () => ui().setSettingsOpen(true),
  },
  {
    id: 'settings.appearance',
    title: 'menu.toggleTheme',
    icon: SunMoon,
    keywords: 'theme dark light 主题 深色 浅色',
    menu: 'view/look',
    run: switchTheme,
  },
  {
    id: 'settings.language',
    title: 'palette.language',
    icon: Languages,
    keywords: 'language 中文 english',
    menu: 'view/look',
    run: switchLanguage,
  },

  {
    id: 'help.about',
    title: 'menu.about',
    icon: Info,
    keywords: 'about 关于 版本',
    menu: 'help/about',
    run: openAbout,
  },
  {
    id: 'help.website',
    title: 'menu.openWebsite',
    icon: Globe,
    keywords: 'website 官网',
    menu: 'help/about',
    run: openWebsite,
  },
  {
    id: 'help.update',
    title: 'menu.checkUpdate',
    icon: Download,
    keywords: 'update 更新 升级',
    menu: 'help/update',
    run: checkForUpdates,
  },
]

/**
 * Builds an entry for an action that the editor or a text field knows by itself. Its keys are
 * marked as native: what has the focus answers them, and running the command as well would do the
 * work twice. This has to stay a function declaration, because COMMANDS calls it while the module
 * loads, before this line is reached; a `const` would throw there.
 */
function editorCommand(
  title: AppTextKey,
  icon: LucideIcon,
  menu: Command['menu'],
  keys: string,
  action: string,
): Command {
  // The text field comes first, and the action goes to the editor only if editInField returns
  // something falsy. In the other order, Undo chosen from the menu while a field has the focus
  // could change the code instead. From the menu or the palette this runs through runSoon, when
  // the focus is back where the user was working.
  const run = () => editInField(action) || runEditorAction(action)
  // The id is the action with `edit.` before it: `undo` becomes `edit.undo`, and `actions.find`
  // becomes `edit.actions.find`. Each action may therefore be used for one entry only, since the
  // palette takes the id as the key of the row and as part of its element id.
  return {
    id: `edit.${action}`,
    title,
    icon,
    menu,
    keys,
    keysAreNative: true,
    isEnabled: hasActiveEditor,
    run,
  }
}
