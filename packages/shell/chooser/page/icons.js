/** The chooser's few line icons, on a grid of 16. */

const FOLDER = 'M1.5 4a1 1 0 0 1 1-1H6l1.5 1.8h6a1 1 0 0 1 1 1V12a1 1 0 0 1-1 1h-11a1 1 0 0 1-1-1z'
const OUTLINES = {
  folder: FOLDER,
  newFolder: `${FOLDER}M8 7v4M6 9h4`,
  file: 'M4 1.5h5.5L13 5v8.5a1 1 0 0 1-1 1H4a1 1 0 0 1-1-1v-11a1 1 0 0 1 1-1zM9.5 1.5V5H13',
  home: 'M2.5 7 8 2.2 13.5 7v6.5h-3.7v-4H6.2v4H2.5z',
  drive: 'M2.5 3h11a1 1 0 0 1 1 1v6a1 1 0 0 1-1 1h-11a1 1 0 0 1-1-1V4a1 1 0 0 1 1-1zM8 11v2.5M5.5 13.5h5',
  up: 'M8 13V3M3.5 7.5 8 3l4.5 4.5',
}

export function icon(name) {
  const holder = document.createElement('template')
  holder.innerHTML = `<svg class="icon" viewBox="0 0 16 16" aria-hidden="true"><path d="${OUTLINES[name]}"/></svg>`
  return holder.content.firstChild
}
