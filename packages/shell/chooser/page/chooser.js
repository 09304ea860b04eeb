/** The chooser's page. It shows what the core answers; whether something can be chosen is decided in `Choice.ts`. */
import { EntryList } from './EntryList.js'
import { icon } from './icons.js'

const CONFIRM_TEXTS = { folder: 'chooseFolder', file: 'open', files: 'open', save: 'save' }

document.documentElement.dataset.theme = new URLSearchParams(location.search).get('theme')
const ui = Object.fromEntries([...document.querySelectorAll('[id]')].map((element) => [element.id, element]))
const question = await ask('start')
const { kind } = question
const text = (key) => question.texts[`chooser.${key}`]

let listing = question.listing
/** The name of the existing file about which the user has just been asked. */
let nameToReplace
let latestRequest = 0

const list = new EntryList(ui.entries, {
  isMultiple: kind === 'files',
  onPick() {
    const [entry] = list.picked
    if (entry && !entry.isFolder) ui.name.value = entry.name
    showMessage()
  },
  onOpen: (entry) => (entry?.isFolder ? act('list', [entry.path]) : confirm()),
})

drawFrame()
listen()
// First, for a field that is hidden cannot be scrolled to its end.
document.body.hidden = false
showListing()
const firstField = kind === 'save' ? ui.name : ui.path
firstField.select()

async function ask(action, input = {}) {
  const response = await fetch(action, { method: 'POST', body: JSON.stringify(input) })
  return response.json()
}

/** Answers whether the core did it. */
async function act(action, names) {
  const mine = ++latestRequest
  const step = await ask(action, { folder: listing.path, names, mayReplace: names[0] === nameToReplace })
  if (mine !== latestRequest) return false
  if (step.listing) {
    listing = step.listing
    showListing()
  } else {
    showMessage(step.problem ?? step.replaces, step.replaces && names[0])
  }
  return !step.problem
}

function confirm() {
  const files = list.picked.filter((entry) => !entry.isFolder)
  const typed = ui.path.value.trim()
  if (nameToReplace) return act('choose', [nameToReplace])
  if (typed && typed !== listing.path) return act('choose', [typed])
  if (kind === 'save') return ui.name.value.trim() && act('choose', [nameToSave()])
  return act(
    'choose',
    (files.length > 0 ? files : list.picked).map((entry) => entry.path),
  )
}

/** A name without an ending gets the one of the chosen file type. */
function nameToSave() {
  const name = ui.name.value.trim()
  const [extension = '*'] = chosenExtensions()
  return name.includes('.') || extension === '*' ? name : `${name}.${extension}`
}

function chosenExtensions() {
  return question.filters[ui.filter.selectedIndex]?.extensions ?? ['*']
}

function isOffered({ name, isFolder }) {
  const hasEnding = (extension) =>
    extension === '*' || name.toLowerCase().endsWith(`.${extension.toLowerCase()}`)
  return isFolder || (kind !== 'folder' && chosenExtensions().some(hasEnding))
}

function showListing() {
  const offered = listing.entries.filter(isOffered)
  list.show(offered)
  ui.empty.hidden = offered.length > 0
  ui.newFolderName.hidden = true
  ui.path.value = listing.path
  ui.path.scrollLeft = ui.path.scrollWidth
  for (const place of ui.places.children) place.ariaCurrent = String(place.title === listing.path)
  showMessage()
}

function showMessage(message = '', replacedName = undefined) {
  nameToReplace = replacedName
  ui.message.textContent = ui.message.title = message
  ui.confirm.textContent = text(nameToReplace ? 'replace' : CONFIRM_TEXTS[kind])
  ui.confirm.className = `ui-btn ${nameToReplace ? 'ui-btn--danger' : 'ui-btn--primary'}`
}

function drawFrame() {
  document.documentElement.lang = question.language
  ui.title.textContent = question.title
  ui.note.textContent = question.note
  ui.empty.textContent = text(kind === 'folder' ? 'noFolders' : 'empty')
  for (const element of document.querySelectorAll('[data-text]')) element.append(text(element.dataset.text))
  for (const element of document.querySelectorAll('[data-label]'))
    element.ariaLabel = text(element.dataset.label)
  for (const element of document.querySelectorAll('[data-icon]')) element.prepend(icon(element.dataset.icon))
  ui.up.title = text('up')
  ui.newFolderName.placeholder = text('newFolderName')

  for (const place of question.places) {
    const button = Object.assign(document.createElement('button'), {
      className: 'chooser__row',
      title: place.path,
    })
    button.append(icon(place.icon), place.name)
    button.onclick = () => act('list', [place.path])
    ui.places.append(button)
  }
  for (const { name, extensions } of question.filters)
    ui.filter.append(new Option(`${name} (${extensions.map((extension) => `*.${extension}`).join(', ')})`))

  ui.name.value = question.name
  ui.newFolder.hidden = !question.newFolder
  ui.name.hidden = ui.nameLabel.hidden = kind !== 'save'
  ui.filter.hidden = question.filters.length === 0
  ui.details.hidden = ui.name.hidden && ui.filter.hidden
}

function listen() {
  // The Enter that ends a composition of Chinese input is not meant for the field.
  const onEnter = (field, action) =>
    field.addEventListener('keydown', (event) => event.key === 'Enter' && !event.isComposing && action())
  const goUp = () => act('list', ['..'])

  ui.up.onclick = goUp
  ui.confirm.onclick = confirm
  ui.cancel.onclick = () => ask('cancel')
  ui.filter.onchange = showListing
  ui.path.oninput = ui.name.oninput = () => showMessage()
  onEnter(ui.path, confirm)
  onEnter(ui.name, confirm)

  ui.newFolder.onclick = () => {
    Object.assign(ui.newFolderName, { hidden: false, value: '' }).focus()
  }
  onEnter(ui.newFolderName, async () => {
    const name = ui.newFolderName.value.trim()
    if (name && (await act('makeFolder', [name]))) (kind === 'save' ? ui.name : ui.confirm).focus()
  })

  addEventListener('keydown', (event) => {
    const { key, target } = event
    if (event.isComposing) return
    // WebKit lets a frame move the focus only once its user has done something there.
    if (target === document.body) firstField.focus()
    if (key === 'Escape' && target === ui.newFolderName) {
      ui.newFolderName.hidden = true
      ui.newFolder.focus()
    } else if (key === 'Escape') void ask('cancel')
    else if ((key === 'ArrowUp' && event.altKey) || (key === 'Backspace' && target === ui.entries))
      void goUp()
    else if (key === 'ArrowDown' && target === ui.path) ui.entries.focus()
    else if (key === 'Tab' && !event.shiftKey && target === ui.confirm) ui.places.firstChild.focus()
    else if (key === 'Tab' && event.shiftKey && target === ui.places.firstChild) ui.confirm.focus()
    else return
    event.preventDefault()
  })
}
