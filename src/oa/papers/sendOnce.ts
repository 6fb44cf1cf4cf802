import { tr } from '#i18n/locale.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import { isUncertain } from '#shared/RequestKeys.ts'

export interface Written {
  title: string
  body: string
  /** Of a report. */
  kind?: string | undefined
}

/** Sent, and nobody knows whether it arrived. */
export interface LostPaper extends Written {
  /** The papers that were there before. */
  earlier: readonly string[]
}

interface Known extends Written {
  id: string
}

interface Parts {
  /** From an earlier try, perhaps before the app was started anew. */
  lost: LostPaper | undefined
  /** Stores what is on its way, and nothing once its end is certain. */
  keep: (lost: LostPaper | undefined) => void
  /** The newest ones that the user has written; fails with a text for them. */
  newest: () => Promise<readonly Known[]>
  send: () => Promise<Answer | undefined>
  remove: (id: string) => Promise<unknown>
}

export const unconfirmedText = (error = '') =>
  `${error} ${tr('结果未确认，请关闭后刷新核实，不要重复保存。')}`.trim()

const refusalText = ({ error }: Answer) => error || tr('操作未成功，请重试')

/** Those that have come of what was sent. */
const arrivals = ({ body, earlier, kind, title }: LostPaper, rows: readonly Known[]) =>
  rows.filter(
    (row) =>
      !earlier.includes(row.id) && row.body === body && row.kind === kind && (!title || row.title === title),
  )

/** Adds a paper once: when an answer got lost, the newest ones tell whether it arrived. Answers with what went wrong. */
export async function sendOnce(
  paper: Written,
  { keep, lost, newest, remove, send }: Parts,
): Promise<string | undefined> {
  let sent: LostPaper
  try {
    const known = await newest()
    if (lost && arrivals(lost, known).length > 0) {
      keep(undefined)
      const isSame = lost.title === paper.title && lost.body === paper.body && lost.kind === paper.kind
      return isSame ? undefined : tr('之前的内容已经提交，再次提交会新建一条。')
    }
    sent = { ...paper, earlier: known.map(({ id }) => id) }
  } catch (error) {
    return lost ? unconfirmedText() : (error as Error).message
  }
  keep(sent)
  const answer = await send()
  if (!answer) return ''
  if (!answer.ok && !isUncertain(answer)) {
    keep(undefined)
    return refusalText(answer)
  }
  const found = newest().then(
    (rows) => arrivals(sent, rows),
    () => [],
  )
  if (!answer.ok && (await found).length === 0) return unconfirmedText(answer.error)
  keep(undefined)
  // A browser repeats a request by itself when the line breaks before its answer.
  void found.then((twins) => Promise.all(twins.slice(1).map(({ id }) => remove(id))))
}

/** The same for a change of something that is there already: whoever asks can look whether it has come about. */
export async function changeOnce(asked: Promise<Answer | undefined>, hasHappened: () => Promise<boolean>) {
  const answer = await asked
  if (!answer) return ''
  if (answer.ok) return
  // What is gone by now may have been deleted by this very request, which browsers repeat on a broken line.
  const isOpen = isUncertain(answer) || answer.status === 404
  if (isOpen && (await hasHappened())) return
  return isUncertain(answer) ? unconfirmedText(answer.error) : refusalText(answer)
}

export const trimmed = ({ body, title }: Written): Written => ({ title: title.trim(), body: body.trim() })
