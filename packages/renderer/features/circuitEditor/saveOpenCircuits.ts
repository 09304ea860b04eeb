/** Lets a closing window save a circuit whose autosave is still to come, without loading the editor to ask. */

export const openDocuments = new Set<{ saveDiagram(): Promise<boolean> }>()

/** Never rejects. */
export async function saveOpenCircuits(): Promise<void> {
  for (const document of openDocuments) await document.saveDiagram()
}
