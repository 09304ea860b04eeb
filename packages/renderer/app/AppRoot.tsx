import { ToastHost } from '../base/kit/ToastHost.tsx'
import { NewProjectDialog } from '../features/newProject/NewProjectDialog.tsx'
import { ToolchainPrompt } from '../features/toolchain/ToolchainPrompt.tsx'
import { WorkbenchLayout } from './frame/WorkbenchLayout.tsx'

/** The workbench and all that can lie above it. */
export function AppRoot() {
  return (
    <>
      <WorkbenchLayout />
      <NewProjectDialog />
      <ToolchainPrompt />
      <ToastHost />
    </>
  )
}
