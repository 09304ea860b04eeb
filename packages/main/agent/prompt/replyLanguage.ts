/** In which language the agent answers: the one of the interface, unless the user writes in another. */
import { appLanguage } from '../../base/say.ts'

const WORDS = {
  'zh-CN': {
    rule: 'Reply in Simplified Chinese unless the user writes in another language.',
    unverified: '未验证项',
  },
  en: {
    rule: 'Reply in English unless the user writes in another language. Notes that the program adds in Chinese are not the user’s words.',
    unverified: 'Not verified',
  },
}

export const replyWords = () => WORDS[appLanguage()]
