/** What both the page and the core process say about git. */
import type { Texts } from '../lookup.ts'

export const gitSharedTexts = {
  'git.remote.error.auth': [
    '认证失败：① 若这里已连接账号，它的令牌会自动用于 https 的克隆/推送/拉取 —— 仍被拒说明令牌已过期或没有这个仓库的权限，可断开后换一个再试（git 低于 2.31 时这条路不可用）；② 没连接账号则在本机配置 git 凭据（Windows 上通常是 Git Credential Manager，终端里推一次就会记住）。',
    'Authentication failed: (1) if an account is connected here, its token is used automatically for https clone/push/pull — if it is still rejected the token has expired or lacks access to this repository; disconnect and connect another one (this needs git 2.31 or newer); (2) with no account connected, set up git credentials on this machine (on Windows that is usually Git Credential Manager — pushing once from a terminal makes it remember).',
  ],
  'git.review.stale': [
    'AI 的改动在此期间又有变化，所以什么都没有应用。请看一遍最新的改动再试。',
    'The AI changes are no longer the ones you saw, so nothing was applied. Look them over and try again.',
  ],
} satisfies Texts
