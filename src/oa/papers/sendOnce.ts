import { tr } from '#i18n/locale.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import { isUncertain } from '#shared/RequestKeys.ts'

export interface Written {
  title: string
  body: string
}

/** Sent, and nobody knows whether it arrived. */
export interface LostPaper extends Written {
  /** The papers that were there before. */
  earlier: readonly string[]
}

interface Parts {
  /** From an earlier try, perhaps before the app was started anew. */
  lost: LostPaper | undefined
  /** Stores what is on its way, and nothing once its end is certain. */
  keep: (lost: LostPaper | undefined) => void
  /** The newest ones that the user has written; fails with a text for them. */
  newest: () => Promise<readonly (Written & { id: string })[]>
  send: () => Promise<Answer | undefined>
}

const unconfirmedText = (error = '') =>
  `${error} ${tr('结果未确认，请关闭后刷新核实，不要重复保存。')}`.trim()

const refusalText = ({ error }: Answer) => error || tr('操作未成功，请重试')

/** Adds a paper once: when an answer got lost, the newest ones tell whether it arrived. Answers with what went wrong. */
export async function sendOnce(
  paper: Written,
  { keep, lost, newest, send }: Parts,
): Promise<string | undefined> {
  const hasArrived = async ({ body, earlier, title }: LostPaper, rows = newest()) =>
    (await rows).some(
      (row) => !earlier.includes(row.id) && row.body === body && (!title || row.title === title),
    )
  let sent: LostPaper
  try {
    const known = newest()
    if (lost && (await hasArrived(lost, known))) {
      keep(undefined)
      const isSame = lost.title === paper.title && lost.body === paper.body
      return isSame ? undefined : tr('之前的内容已经提交，再次提交会新建一条。')
    }
    sent = { ...paper, earlier: (await known).map(({ id }) => id) }
  } catch (error) {
    return lost ? unconfirmedText() : (error as Error).message
  }
  keep(sent)
  const answer = await send()
  if (!answer) return ''
  if (!answer.ok && isUncertain(answer) && !(await hasArrived(sent).catch(() => false)))
    return unconfirmedText(answer.error)
  keep(undefined)
  return answer.ok || isUncertain(answer) ? undefined : refusalText(answer)
}

/** The same for a change of something that is there already: whoever asks can look whether it has come about. */
export async function changeOnce(asked: Promise<Answer | undefined>, hasHappened: () => Promise<boolean>) {
  const answer = await asked
  if (!answer) return ''
  if (answer.ok) return
  if (!isUncertain(answer)) return refusalText(answer)
  return (await hasHappened()) ? undefined : unconfirmedText(answer.error)
}

export const trimmed = ({ body, title }: Written): Written => ({ title: title.trim(), body: body.trim() })
