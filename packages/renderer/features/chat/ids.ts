const RANDOM_DIGITS = 6

let messageCount = 0

const now = () => Date.now().toString(36)

export const newMessageId = (): string => `m_${now()}_${(++messageCount).toString(36)}`

export function newSessionId(): string {
  const random = Math.floor(Math.random() * 36 ** RANDOM_DIGITS)
  return now() + random.toString(36).padStart(RANDOM_DIGITS, '0')
}
