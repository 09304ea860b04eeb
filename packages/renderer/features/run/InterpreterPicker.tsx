/** The status bar's item that names a software project's interpreter and switches it. */
import { errorText } from '@larkspan/core/result.ts'
import { type InterpreterEntry, isRunLanguage, type RunLanguage } from '@larkspan/core/types/interpreters.ts'
import { Check, Cpu } from 'lucide-react'
import { type MouseEvent, useEffect, useState } from 'react'
import { bridge } from '../../base/bridge.ts'
import { useText } from '../../base/i18n/text.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { Menu } from '../../base/kit/Menu.tsx'
import { StatusItem } from '../../base/kit/StatusItem.tsx'
import { showToast } from '../../base/kit/showToast.ts'
import { preferences } from '../../base/state/preferences.ts'
import { editorStore } from '../editor/editorStore.ts'
import { samePath } from '../editor/paths.ts'
import { toolchainStore } from '../toolchain/toolchainStore.ts'

/**
 * Shown while no interpreter has been resolved for the project.
 */
const KIND_NAMES: Record<RunLanguage, string> = { python: 'Python', node: 'Node', cpp: 'C++', rust: 'Rust' }

/**
 * The key holds project and language, so a switch of either mounts a new `Picker`. Otherwise the
 * former project's interpreter, list and open menu would remain until new answers came.
 */
export function InterpreterPicker() {
  const projectPath = editorStore((state) => state.project?.path)
  // Without a project the type is undefined and this gives "python", so the check of `projectPath`
  // below is needed as well.
  const kind = editorStore((state) => interpreterKindForProjectType(state.project?.projectType))
  const needsToolchain = toolchainStore((state) => state.needsToolchain)
  return projectPath && kind && !needsToolchain ? (
    <Picker key={projectPath + kind} projectPath={projectPath} kind={kind} />
  ) : null
}

function Picker({ projectPath, kind }: { projectPath: string; kind: RunLanguage }) {
  const t = useText()
  // Read only to run the effect again. `choose` sets nothing here itself: the name changes when
  // these preferences do and the interpreter is resolved anew.
  const choices = preferences((state) => state.interpreters)
  const [current, setCurrent] = useState<InterpreterEntry | null>(null)
  const [menuAt, setMenuAt] = useState<DOMRect>()
  /** As last found: finding them runs each of them for its version. */
  const [items, setItems] = useState<InterpreterEntry[]>()
  // biome-ignore lint/correctness/useExhaustiveDependencies: the core process's answer depends on the choices
  useEffect(() => {
    // An answer for former choices may come after a newer one was asked for, and must not
    // overwrite it.
    let isWanted = true
    bridge.interpreters
      .resolveForProject(kind, projectPath)
      .then((found) => isWanted && setCurrent(found), ignoreFailure)
    return () => {
      isWanted = false
    }
  }, [kind, projectPath, choices])

  // With nothing resolved the comparison is against an empty path.
  const isCurrent = (path: string) => samePath(path, current?.path ?? '')

  // The menu opens at once with the items found last time, or with none at first, and fills in
  // when the new list arrives. If listing fails, the earlier items stay and a toast tells why.
  function open(click: MouseEvent) {
    setMenuAt(click.currentTarget.getBoundingClientRect())
    bridge.interpreters.list().then(
      (lists) => setItems(lists[kind].items),
      (error) => showToast(t('interpreter.listFailed', { msg: errorText(error) })),
    )
  }

  // Picking the entry that is already current sends undefined, so the same menu item both sets and
  // withdraws a choice.
  function choose(path: string) {
    bridge.interpreters
      .setActive(kind, isCurrent(path) ? undefined : path)
      .catch((error) => showToast(t('interpreter.switchFailed', { msg: errorText(error) })))
  }

  // The bar has little room, so only the first two words are shown: a label "Python 3.12.1 64-bit"
  // would read "Python 3.12.1". The tooltip keeps the full name.
  const name = current?.label ?? KIND_NAMES[kind]
  return (
    <>
      <StatusItem
        icon={<Cpu />}
        isName
        tone={current ? 'accent' : undefined}
        title={t(current ? 'interpreter.current' : 'interpreter.none', { name })}
        onClick={open}
      >
        {name.split(' ', 2).join(' ') + (current?.source === 'venv' ? ' (venv)' : '')}
      </StatusItem>
      {menuAt && (
        <Menu
          at={menuAt}
          opensUpward
          heading={t(items?.length === 0 ? 'interpreter.noCandidates' : 'interpreter.ofProject')}
          groups={[
            (items ?? []).map(({ path, label }) => ({
              label,
              shortcut: path,
              icon: <Check visibility={isCurrent(path) ? 'visible' : 'hidden'} />,
              run: () => choose(path),
            })),
          ]}
          onClose={() => setMenuAt(undefined)}
        />
      )}
    </>
  )
}

/**
 * A missing or "generic" type counts as Python. Any other type that is no run language gives
 * undefined, and the status bar then shows no item.
 */
function interpreterKindForProjectType(type: string | undefined): RunLanguage | undefined {
  if (!type || type === 'generic') return 'python'
  return isRunLanguage(type) ? type : undefined
}
