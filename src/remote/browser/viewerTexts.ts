/*
 * Turns a snapshot of the browser viewer into the Chinese sentences that the user reads: who has
 * the browser, what went wrong, and what a paused picture means. The status and error functions
 * test their conditions in order, so the first match decides.
 */
import type { BrowserViewerSnapshot } from './viewerRecords.ts'

/** Who uses the browser just now. */
export function statusOf({ state, error, refusal }: BrowserViewerSnapshot) {
  if (!state) return error ? '未连接浏览器' : '正在连接浏览器'
  // Tested before the refusals, so one that is still in the snapshot stays unseen while the user
  // has control.
  if (state.phase === 'human') return '你正在操作 · AI 已暂停'
  if (refusal === 'already_claimed') return '另一台设备正在操作 · AI 已暂停'
  if (refusal === 'browser_unavailable') return '暂时无法接管 · AI 继续使用这个浏览器'
  if (refusal === 'not_controlling') return '已自动交回AI · 这次 ✓ 未生效'
  return 'AI 正在使用这个浏览器 · 点页面即可接手'
}

const noConversation = '请先创建或选择一个有效会话。'

const errorTexts: Partial<Record<string, string>> = {
  not_authorized: '没有权限访问此会话浏览器。',
  unsupported_method: '此宿主版本不支持浏览器接管，请更新 Pemberlo。',
  browser_unavailable: '此宿主的浏览器未能启动，请检查浏览器安装和运行配置后重试。',
  unavailable: '此宿主的浏览器暂不可用，请稍后重新连接。',
  invalid_scope: noConversation,
  not_found: noConversation,
}

/** What went wrong, and what that means for the assistant. */
export function errorCopy({ state, error = '', uncertain, completing, canWatch }: BrowserViewerSnapshot) {
  if (uncertain) return '操作结果未确认，请先查看最新画面，勿重复操作。'
  // A code without an entry, such as "connection", falls through to the sentences that depend on
  // the phase.
  const text = errorTexts[error]
  if (text) return text
  if (!state) return '无法连接这个浏览器。'
  if (state.phase === 'ai') return '连接中断；AI 照常工作。'
  return completing || !canWatch ? '连接中断；尚未确认交回AI。' : '连接中断；2 分钟内未恢复会自动交回AI。'
}

export const pauseText = ({ state, canWatch }: BrowserViewerSnapshot) =>
  state?.phase === 'human' && canWatch
    ? '已暂停刷新，回到这里继续 · 2 分钟内未回来将自动交回AI'
    : '已暂停刷新，回到这里继续'
