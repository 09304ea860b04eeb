import type { Texts } from '../lookup.ts'

export const accountMessages = {
  'account.noService': ['未设置账号服务地址', 'No account service is set'],
  'account.signedOut': ['未登录', 'Not signed in'],
  'account.signInFirst': ['请先登录账号', 'Please sign in first'],
  'account.noSavedSession': ['No saved session', 'No saved session'],
  'account.tooOften': ['操作过于频繁，请稍后再试', 'Too many requests. Try again later.'],
  'account.busy': ['服务器繁忙，请稍后重试', 'The server is busy. Try again later.'],
  'account.serverError': ['服务器错误，请稍后重试', 'The server has a problem. Try again later.'],
  'account.requestFailed': ['请求失败，请稍后重试', 'The request failed. Try again later.'],
  'account.oddAnswer': ['服务器响应异常，请稍后重试', 'The server’s answer makes no sense. Try again later.'],
  'account.timedOut': ['请求超时，请稍后重试', 'The request timed out. Try again later.'],
  'account.unreachable': [
    '无法连接服务器，请检查网络后重试',
    'The server cannot be reached. Check your network and try again.',
  ],
  'account.noCredits': [
    '积分不足，请前往官网充值或升级套餐',
    'Insufficient credits. Top up or upgrade your plan on the website.',
  ],
} satisfies Texts
