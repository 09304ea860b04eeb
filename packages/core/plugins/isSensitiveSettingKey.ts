const SECRET_WORDS = /password|passwd|secret|token|access[_-]?code|api[_-]?key|private[_-]?key/i

/** Whether a setting holds a secret, judged by the last part of its dotted key. */
export const isSensitiveSettingKey = (key: string): boolean =>
  SECRET_WORDS.test(key.slice(key.lastIndexOf('.') + 1))
