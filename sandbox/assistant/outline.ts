import type { SessionMessagePart } from './messages.ts'
import type { Session } from './session.ts'

const previewCharacters = 80

/** What machines write in the user's place: stops, task reports, summaries. */
const isMachineText = /^\s*(\[(中断记录|后台任务|\d+ 个后台任务)|This session is being continued)/

/** The words that the user added around a quote, a forwarded message or attached files. */
const ownWords = (text: string) =>
  text
    .replace(/^\[引用\] [\s\S]*?\n---\n?/, '')
    .replace(/^【IM 转发】[\s\S]*\n"""\n(?:[^\n]* 附言:)?/, '')
    .replace(/\n*\[附件(文件|视频) · [\s\S]*$/, '')
    .replace(/^\[语音转写 — .*\]\n/, '')

/** One line for a user's message; none for a message that nobody wrote. */
export function previewOf(content: readonly SessionMessagePart[]) {
  const texts = content.flatMap((part) => (part.type === 'text' && !part.hidden ? [part.text] : []))
  if (texts.some((text) => isMachineText.test(text))) return undefined
  const line = texts.map(ownWords).join(' ').replace(/\s+/g, ' ').trim()
  return [...line].slice(0, previewCharacters).join('') || '（图片/附件）'
}

interface Entry {
  role: string
  content?: readonly SessionMessagePart[]
  carried?: boolean
}

/** The user's turns of a list, by their positions. */
export const turnsOf = (entries: readonly Entry[]) =>
  entries.flatMap(({ role, content = [], carried }, i) => {
    const preview = role === 'user' && !carried ? previewOf(content) : undefined
    return preview ? [{ i, preview }] : []
  })

/** What was said last, in one line. */
export const lastText = ({ messages }: Session) => {
  const last = messages.findLast(({ role, runStop }) => role !== 'tool' && !runStop)
  return last && previewOf(last.content)
}
