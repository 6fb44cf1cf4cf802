import type { AiColleague } from '#people/roster/colleague.ts'
import { parseJson } from '#shared/json.ts'
import { fieldsOf } from '#shared/records.ts'

/** The making of a colleague that nobody has confirmed yet: another try mustn't make them twice. */
export interface Attempt {
  host: string
  name: string
  /** When the youngest colleague was made that lived there before. */
  newest: number
  /** More was written since. */
  isOutdated?: boolean
}

type Rows = readonly AiColleague[]

/** Taken before the computer is asked, from a fresh roster. */
export const attemptOn = (rows: Rows, host: string, name: string): Attempt => ({
  host,
  name,
  newest: Math.max(0, ...rows.filter(({ hostId }) => hostId === host).map(({ createdAt }) => createdAt)),
})

/** Who has come of it. An older colleague may have the same name; a conversation becomes one colleague only. */
export const resultOf = ({ host, name, newest }: Attempt, rows: Rows, sessionId?: string) =>
  rows.find((row) =>
    sessionId
      ? row.sessionId === sessionId
      : row.hostId === host && row.name === name && row.createdAt > newest,
  )

export function readAttempt(text: string | undefined): Attempt | undefined {
  const { host, name, newest, isOutdated } = fieldsOf(parseJson(text ?? ''))
  if (typeof host !== 'string' || typeof name !== 'string' || typeof newest !== 'number') return undefined
  return { host, name, newest, isOutdated: isOutdated === true }
}
