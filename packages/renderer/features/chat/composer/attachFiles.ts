/** Files become attachments: picked, dropped or pasted. Each that is refused gets a toast, and the others go on. */
import { extensionOf } from '@larkspan/core/project/projectParser.ts'
import type { ChatAttachment } from '@larkspan/core/types/conversation.ts'
import { bridge } from '../../../base/bridge.ts'
import { t } from '../../../base/i18n/text.ts'
import { ignoreFailure } from '../../../base/kit/ignoreFailure.ts'
import { showToast } from '../../../base/kit/showToast.ts'
import { baseName } from '../../editor/paths.ts'
import { aiStore } from '../aiStore.ts'
import { sendMessage } from '../turn/sendMessage.ts'
import { addAttachment, composerStore } from './composerStore.ts'

type Kind = ChatAttachment['kind']

const IMAGE_EXTENSIONS = 'png jpg jpeg gif webp bmp svg ico'.split(' ')
const TEXT_EXTENSIONS = [
  'txt md log json yaml yml toml ini cfg conf env csv js jsx ts tsx py c h cpp hpp cc ino pde java go rs rb php',
  'swift kt cs sh bash zsh ps1 bat html css scss less vue svelte sql xml proto cmake gradle properties diff patch',
].flatMap((line) => line.split(' '))
const MAX_MB = 25
/** Twice what a message shows, for dense screens. */
const THUMBNAIL = { width: 320, height: 240 }
/** How long a file that cannot be read may hold up the message. */
const READING_MS = 5_000

/** Settles when all that was chosen so far has been read. */
let reading: Promise<unknown> = Promise.resolve()

/** A file that is still being read goes with this message, not with the next. Who writes on meanwhile sends anew. */
export async function sendWithAttachments(): Promise<void> {
  const { text } = composerStore.getState()
  const { conversationEpoch } = aiStore.getState()
  await untilRead()
  const isSameChat = conversationEpoch === aiStore.getState().conversationEpoch
  if (isSameChat && text === composerStore.getState().text) sendMessage()
}

/** Ten photos take their time, of which only the silence counts. */
async function untilRead(): Promise<void> {
  const { length } = composerStore.getState().attachments
  await Promise.race([reading, new Promise((resolve) => setTimeout(resolve, READING_MS))])
  if (composerStore.getState().attachments.length > length) await untilRead()
}

export const pickAttachmentFiles = (): Promise<void> =>
  pick(t('ai.attach.textFilter'), [...TEXT_EXTENSIONS, 'pdf'])

export const pickAttachmentImages = (): Promise<void> => pick(t('ai.attach.imageFilter'), IMAGE_EXTENSIONS)

export function addAttachmentFiles(files: File[], from: 'drop' | 'paste'): void {
  reading = Promise.all([reading, attachFiles(files, from)])
}

async function attachFiles(files: File[], from: 'drop' | 'paste'): Promise<void> {
  for (const file of files) {
    const name = file.name || (from === 'paste' ? 'clipboard' : 'file')
    const kind = kindOf(name, file.type)
    if (!kind) showToast(t('ai.attach.unsupported', { name }))
    else if (file.size > MAX_MB * 2 ** 20) showToast(t('ai.attach.tooLarge', { name, mb: MAX_MB }))
    else await attachFile(file, name, kind, from).catch(reportUnread(name))
  }
}

async function pick(filterName: string, extensions: string[]): Promise<void> {
  const paths = await bridge.config.pickFiles([{ name: filterName, extensions }]).catch(ignoreFailure)
  reading = Promise.all([reading, attachPaths(paths ?? [])])
}

async function attachPaths(paths: string[]): Promise<void> {
  for (const path of paths) {
    const name = baseName(path)
    await attachPath(path, name, kindOf(name) ?? 'text').catch(reportUnread(name))
  }
}

function kindOf(name: string, mime = ''): Kind | undefined {
  const extension = extensionOf(name).slice(1)
  if (mime.startsWith('image/') || IMAGE_EXTENSIONS.includes(extension)) return 'image'
  if (mime === 'application/pdf' || extension === 'pdf') return 'pdf'
  return TEXT_EXTENSIONS.includes(extension) ? 'text' : undefined
}

/** The agent reads pictures and PDF files from the disk, so these need a path. */
async function attachFile(file: File, name: string, kind: Kind, from: 'drop' | 'paste'): Promise<void> {
  const dropped = from === 'drop' ? await bridge.file.registerDropped(file) : undefined
  const mime = file.type || undefined
  if (dropped?.ok) return attachPath(dropped.path, name, kind, mime)
  if (kind === 'pdf') return showToast(t('ai.attach.pdfNoPath'))
  if (kind === 'text') {
    const { content, path } = await bridge.file.readPasted(name, new Uint8Array(await file.arrayBuffer()))
    return addAttachment({ path: path || `dropped:${name}:${file.size}`, name, kind, content, mime })
  }
  const dataUri = await readAsDataUri(file)
  const saved = await bridge.file.savePasted(dataUri)
  if (!saved.ok) throw new Error(saved.error)
  addAttachment({ path: saved.path, name, kind, content: await thumbnailOf(dataUri), mime })
}

async function attachPath(path: string, name: string, kind: Kind, mime?: string): Promise<void> {
  if (kind === 'pdf') return addAttachment({ path, name, kind, content: '', mime })
  const read = await (kind === 'image' ? bridge.file.readPickedBase64(path) : bridge.file.readPicked(path))
  if (!read.ok) throw new Error(read.error)
  addAttachment({
    path,
    name,
    kind,
    content: 'dataUri' in read ? await thumbnailOf(read.dataUri) : read.content,
    mime,
  })
}

function readAsDataUri(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(file)
  })
}

/** The whole picture would be written again with every save of the conversation. */
async function thumbnailOf(dataUri: string): Promise<string> {
  const image = Object.assign(new Image(), { src: dataUri })
  await image.decode()
  const scale = Math.min(1, THUMBNAIL.width / image.width, THUMBNAIL.height / image.height)
  const size = { width: Math.ceil(image.width * scale), height: Math.ceil(image.height * scale) }
  const canvas = Object.assign(document.createElement('canvas'), size)
  canvas.getContext('2d')?.drawImage(image, 0, 0, size.width, size.height)
  return canvas.toDataURL('image/webp')
}

function reportUnread(name: string) {
  return (error: unknown) => {
    console.warn('[Chat] could not attach a file:', name, error)
    showToast(t('ai.attach.readFailed', { name }))
  }
}
