/** The workbench as a page of the Arduino plugin reaches it from its frame: by messages, like any plugin's. */
import { type Language, type TextValues, textLookup } from '@larkspan/core/i18n/lookup.ts'
import { catalogTexts } from '@larkspan/core/i18n/texts/catalogTexts.ts'
import { makeStore } from '../../base/kit/makeStore.ts'
import type { HostMethod, PLUGIN_HOST_METHODS } from '../pluginViews/hostMethods.ts'
import type { HostMessage, ViewMessage } from '../pluginViews/messages.ts'

type AnswerOf<Method extends HostMethod> = Awaited<ReturnType<(typeof PLUGIN_HOST_METHODS)[Method][1]>>
export type TextKey = keyof typeof catalogTexts

const WORKBENCH_KEY = /^(?![acvxyz])[a-z,]$/i

const lookUp = textLookup(catalogTexts)
const languageStore = makeStore<{ language: Language }>(() => ({ language: 'en' }))
const unanswered = new Map<string, PromiseWithResolvers<any>>()
const eventListeners = new Map<string, (payload: any) => void>()
let lastId = 0

/** Resolves when the workbench has told its language. */
export function connectToHost(): Promise<void> {
  const { dataset } = document.documentElement
  dataset.theme = new URLSearchParams(location.search).get('theme') ?? 'light'
  window.addEventListener('keydown', passShortcutOn)
  return new Promise((resolve) => {
    window.addEventListener('message', ({ source, data: message }: MessageEvent<HostMessage>) => {
      if (source !== parent) return
      if (message.type === 'host.theme') {
        dataset.theme = message.theme
      } else if (message.type === 'host.language') {
        document.documentElement.lang = message.language
        languageStore.setState({ language: message.language })
        resolve()
      } else if (message.type === 'state.push') {
        eventListeners.get(message.key)?.(message.value)
      } else if (message.type === 'host.invoke.result') {
        const call = unanswered.get(message.id)
        unanswered.delete(message.id)
        if (message.ok) call?.resolve(message.data)
        else call?.reject(new Error(message.error))
      }
    })
    post({ type: 'ready' })
  })
}

/** Rejects with the core's message. A refused call would never be answered, but this plugin may call every method. */
export function invoke<Method extends HostMethod>(method: Method, args?: object): Promise<AnswerOf<Method>> {
  const [id, answer] = [String(++lastId), Promise.withResolvers<AnswerOf<Method>>()]
  unanswered.set(id, answer)
  post({ type: 'host.invoke', id, method, args })
  return answer.promise
}

/** Hears one of the events that the manifest lists for this view. */
export function onEvent<Payload>(name: string, listener: (payload: Payload) => void): void {
  eventListeners.set(name, listener)
}

export function useCatalogText(): (key: TextKey, values?: TextValues) => string {
  const language = languageStore((state) => state.language)
  return (key, values) => lookUp(key, language, values)
}

/** So that Ctrl+R compiles here too, straight after an install. The keys that edit text stay with the page. */
function passShortcutOn(event: KeyboardEvent): void {
  const { key, code, ctrlKey, metaKey, shiftKey, altKey, repeat } = event
  if (!(ctrlKey || metaKey) || altKey || !WORKBENCH_KEY.test(key)) return
  event.preventDefault()
  post({ type: 'host.shortcut', press: { key, code, ctrlKey, metaKey, shiftKey, repeat } })
}

const post = (message: ViewMessage) => parent.postMessage(message, '*')
