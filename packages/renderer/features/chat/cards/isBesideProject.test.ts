/*
 * Checks, case by case, when a call counts as reaching beyond the open project.
 */
import { expect, test } from 'vitest'
import { isBesideProject } from './isBesideProject.ts'

test.each([
  [
    'the folder around the project',
    '/w/lamp',
    { path: '/real/w', projectPath: '/w/lamp', isOutside: true },
    true,
  ],
  [
    'the project, by a link',
    '/w/lamp',
    { path: '/real/w/lamp', projectPath: '/w/lamp', isOutside: false },
    false,
  ],
  [
    'a project of the agent alone',
    '/w/lamp',
    { path: '/w/tests', projectPath: '/w/tests', isOutside: false },
    true,
  ],
  [
    'one that the user has gone to',
    '/w/tests',
    { path: '/w/tests', projectPath: '/w/lamp', isOutside: true },
    false,
  ],
])('a command that runs in %s', (_where, openPath, target, isBeside) => {
  // When the open project is the agent's, `isOutside` decides; otherwise the path does. The first
  // two rows take the first way, the last two the second.
  expect(isBesideProject(openPath, { ...target, isNew: false })).toBe(isBeside)
})
