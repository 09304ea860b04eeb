import { ToastHost } from '../kit/ToastHost.tsx'
import { NewProjectDialog } from '../newProject/NewProjectDialog.tsx'
import { ToolchainPrompt } from '../toolchain/ToolchainPrompt.tsx'
import { WorkbenchLayout } from '../workbench/WorkbenchLayout.tsx'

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
