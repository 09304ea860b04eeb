/**
 * What is written and not yet sent outlasts the page: the core process has a copy, and it comes back into the composer,
 * or into the form in which it was written.
 */
import { joinStops } from '@larkspan/core/async/joinStops.ts'
import { bridge } from '../../base/bridge.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { inPauses } from '../../base/kit/inPauses.ts'
import { lastingForms } from '../../base/kit/useKeptState.ts'
import { lastUser, noteFormerUser } from '../modelAccess/account.ts'
import { cardAnswers, forgetCard, writtenOn } from './cards/cardAnswers.ts'
import {
  composerStore,
  type Draft,
  putBack,
  takeBackUnsent,
  unsentMessages,
} from './composer/composerStore.ts'
import { decisionsOf, type TurnState, turnStore } from './turn/turnStore.ts'

/** Until the copy of the last page is back, it must not be written over. */
let isBack = false
let kept = ''

export function followUnsent(): () => void {
  void takeBackKept()
  // A message that has just been sent is in the saved chat before the pause is over.
  const keepInPause = inPauses(keepUnsent)
  const keepSoon = () => keepInPause()
  return joinStops(
    composerStore.subscribe(keepSoon),
    turnStore.subscribe((now, before) => {
      takeOffClosedCards(now, before)
      if (now.queue !== before.queue) keepSoon()
    }),
    cardAnswers.subscribe(keepSoon),
    lastingForms.subscribe(keepSoon),
  )
}

/** Never rejects. */
export async function keepUnsent(): Promise<void> {
  const { messages, forms } = unsent()
  const now = JSON.stringify({ messages, forms })
  if (!isBack || now === kept) return
  kept = now
  await bridge.unsaved.keepMessages(messages, lastUser(), forms).catch((error) => {
    ignoreFailure(error)
    kept = ''
  })
}

async function takeBackKept(): Promise<void> {
  const found = await bridge.unsaved.findMessages().catch(ignoreFailure)
  const { messages = [], forms, writer } = found ?? {}
  kept = JSON.stringify({ messages, forms })
  isBack = true
  if (writer) noteFormerUser(writer)
  takeBackUnsent(messages)
  if (forms) lastingForms.setState((now) => ({ ...JSON.parse(forms), ...now }))
}

/** What a card has sent is no longer on it when it closes. */
function takeOffClosedCards(now: TurnState, before: TurnState): void {
  const open = decisionsOf(now)
  for (const id of decisionsOf(before).filter((id) => !open.includes(id))) {
    const drafts = draftsOn(id)
    forgetCard(id)
    putBack(drafts)
  }
}

const draftsOn = (decisionId: string) =>
  writtenOn(decisionId).map((text): Draft => ({ text, skillIds: [], attachments: [] }))

/** Also what stands on the cards of background tasks. */
function unsent() {
  const onCards = Object.keys(cardAnswers.getState()).flatMap(draftsOn)
  const forms = JSON.stringify(lastingForms.getState())
  return {
    messages: unsentMessages([...turnStore.getState().queue, ...onCards]),
    forms: forms === '{}' ? undefined : forms,
  }
}
