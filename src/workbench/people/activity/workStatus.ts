/*
 * Puts the states and steps of work into words and sorts states into tones. The two lookups are
 * independent: a label needs the exact word, while a tone ignores case and outer spaces. isLive
 * builds on the tone and so settles what counts as running.
 */
import type { WorkbenchTranslate } from '../../texts/workbenchTr.ts'

/** How states and steps of work are called. */
const workStatusLabels: Readonly<Record<string, readonly [string, string]>> = {
  unavailable: ['状态未知', 'Status unavailable'],
  queued: ['排队中', 'Queued'],
  pending: ['待执行', 'Queued'],
  waiting_collaborator: ['等待协同', 'Waiting on collaborator'],
  running: ['运行中', 'Running'],
  cancelling: ['停止中', 'Stopping'],
  cancelled: ['已取消', 'Cancelled'],
  done: ['已完成', 'Completed'],
  failed: ['失败', 'Failed'],
  error: ['失败', 'Failed'],
  denied: ['已拒绝', 'Declined'],
  awaiting: ['待确认', 'Awaiting approval'],
  paused: ['已暂停', 'Paused'],
  command: ['命令', 'Command'],
  team: ['子代理任务', 'Agent team'],
  read: ['读取', 'Read'],
  edit: ['编辑', 'Edit'],
  test: ['测试', 'Test'],
  search: ['搜索', 'Search'],
  think: ['思考', 'Thinking'],
  other: ['工具调用', 'Tool call'],
}

/** A word that nobody here knows stays as it came. */
export function workStatusLabel(word: string, tr: WorkbenchTranslate) {
  // Looks at own keys only; a word such as "constructor" would otherwise find an inherited
  // function, and spreading that would throw.
  const label = Object.hasOwn(workStatusLabels, word) ? workStatusLabels[word] : undefined
  return label ? tr(...label) : word
}

type ActivityTone = 'live' | 'ok' | 'warn' | 'err' | 'muted'

/** States come as the relay's words, and from older computers as Chinese ones. */
const toneWords = {
  live: /^(running|cancelling|in_progress|active|运行中|进行中|停止中)$/,
  ok: /^(done|completed|已完成)$/,
  warn: /^(awaiting|queued|pending|waiting_collaborator|paused|待确认|排队中|待接单|待执行|等待协同|已暂停)$/,
  err: /^(failed|error|denied|失败|已拒绝)$/,
} as const

export function activityTone(status: string): ActivityTone {
  // The patterns are anchored and in lower case, so the word has to be trimmed and lowered first.
  const word = status.trim().toLowerCase()
  const tones = Object.keys(toneWords) as (keyof typeof toneWords)[]
  return tones.find((tone) => toneWords[tone].test(word)) ?? 'muted'
}

/**
 * Work that is being stopped is still live.
 */
export const isLive = ({ status }: { status: string }) => activityTone(status) === 'live'
