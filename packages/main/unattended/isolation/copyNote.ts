import { basename } from 'node:path'

/**
 * What the model is told of the copy in which it works. In the chat the workspace is the project's parent, so a
 * conversation that moves here names every file otherwise.
 */
export const copyNote = (folder: string): string => `## ISOLATED COPY
The workspace directory is a copy of the folder "${basename(folder)}" itself; the user reviews your changes afterwards. What lies around that folder, such as the rest of its repository, is not in the copy: if a request needs that, say so. Each request of the user begins with a new copy, which holds of your earlier changes only those that the user has applied. Submodules are empty in it, though not in the project: do not write them anew. Write "main.c", not "${basename(folder)}/main.c", whatever earlier messages did, and give add_file "." as sketch_name. You can compile and run nothing here: say in your answer what is not verified.`
