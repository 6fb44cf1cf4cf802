import { tr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { sameJson } from '#shared/sameJson.ts'
import { LostAnswer, type LostSending } from '#shared/sync/LostAnswer.ts'
import { withoutDirectionMarks } from '#shared/text/directionMarks.ts'

export interface Written {
  title: string
  body: string
  /** Of a report. */
  kind?: string | undefined
  /** Who is told of a report. */
  to?: readonly string[] | undefined
}

/** Sent, and nobody knows whether it arrived. */
export type LostPaper = LostSending<Written & { sentAt: number }>

interface Known extends Partial<Written> {
  id: string
  createdAt: number
}

interface Parts {
  /** From an earlier try, perhaps before the app was started anew. */
  lost: LostPaper | undefined
  /** Stores what is on its way, and nothing once its end is certain. */
  keep: (lost: LostPaper | undefined) => void
  /** What is on the screen, and so was there before. */
  shown: readonly { id: string }[]
  /** The newest ones that the user has written; fails with a text for them. */
  newest: () => Promise<readonly Known[]>
  send: () => Promise<Answer | undefined>
}

/** Why something wasn't done. */
export interface Trouble {
  /** Empty when it is of no more use: somebody has signed out. */
  text: string
  /** It may have been done all the same: what was written is kept until somebody has looked. */
  isUnconfirmed?: boolean
}

/** A phone's clock may be hours off; yesterday's report may read the same, and not be on the screen. */
const clockErrorMs = 12 * 3_600_000
/** Where nobody asks, last night's mustn't pass for this one: most clocks are right. */
const usualClockErrorMs = 60_000
/** Whoever sends the same later than this means another one, such as that of the next day. */
export const againMs = 12 * 3_600_000

const unconfirmedWarning = () => tr('结果未确认，请关闭后刷新核实，不要重复保存。')

export const unconfirmed = (error = ''): Trouble => ({
  text: `${error} ${unconfirmedWarning()}`.trim(),
  isUnconfirmed: true,
})

/** What an answer that isn't a yes means. */
export const troubleOf = (answer: Answer): Trouble =>
  isUncertain(answer) ? unconfirmed(answer.error) : { text: answer.error || tr('操作未成功，请重试') }

const isLike = ({ body, kind, sentAt, title }: LostPaper['what'], row: Known, errorMs = clockErrorMs) =>
  row.body === body &&
  row.kind === kind &&
  (!title || row.title === title) &&
  row.createdAt > sentAt - errorMs

/** Whether a draft that was sent in vain, as it seemed, is one of these. What was changed since is another paper. */
export function hasArrived(draft: Written & { lost?: LostPaper | undefined }, rows: readonly Known[]) {
  const { kind, lost, to } = draft
  if (!lost) return false
  const { sentAt, ...sent } = lost.what
  if (!sameJson(sent, { ...trimmed(draft), kind, to })) return false
  return rows.some((row) => !lost.earlier.includes(row.id) && isLike(lost.what, row, usualClockErrorMs))
}

/** Adds a paper once: when an answer got lost, the newest ones tell whether it arrived. */
export async function sendOnce(paper: Written, parts: Parts): Promise<Trouble | undefined> {
  const { keep, lost, newest, send, shown } = parts
  const sending = new LostAnswer({
    lost,
    keep,
    find: async ({ what }) => (await newest()).filter((row) => isLike(what, row)).map(({ id }) => id),
  })
  const arrived = await sending.arrived().catch(() => null)
  if (arrived === null) return unconfirmed()
  if (arrived) {
    const { sentAt, ...sent } = arrived
    const isSame = sameJson(sent, paper) && systemClock.now() - sentAt < againMs
    return isSame ? undefined : { text: tr('之前的内容已经提交，再次提交会新建一条。') }
  }
  const what = { ...paper, sentAt: systemClock.now() }
  const answer = await sending.send({ what, earlier: shown.map(({ id }) => id) }, send)
  if (!answer) return { text: '' }
  if (!answer.ok) return troubleOf(answer)
}

/** The same for a change of something that is there already: whoever asks can look whether it has come about. */
export async function changeOnce(
  asked: Promise<Answer | undefined>,
  hasHappened: () => Promise<boolean>,
): Promise<Trouble | undefined> {
  const answer = await asked
  if (!answer) return { text: '' }
  if (answer.ok) return
  // What is gone by now may have been deleted by this very request, which browsers repeat on a broken line.
  const isOpen = isUncertain(answer) || answer.status === 404
  if (isOpen && (await hasHappened())) return
  return troubleOf(answer)
}

/** As it is sent: a title that comes back is the same. */
export const trimmed = ({ body, title }: Written): Written => ({
  title: withoutDirectionMarks(title).trim(),
  body: body.trim(),
})
