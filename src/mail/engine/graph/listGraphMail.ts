import type { MailCommands } from '../MailBackend.ts'
import { MobileGraphError } from './GraphClient.ts'
import type { GraphFolder, GraphRow } from './graphIndex.ts'

const timeOf = ({ internalDate, sentAt }: GraphRow) => internalDate ?? sentAt ?? 0

/** Newest first; of one moment the last to come. */
const byTime = (one: GraphRow, other: GraphRow) => timeOf(other) - timeOf(one) || other.uid - one.uid

/** The time and number of the last row on the page before. */
function readCursor(cursor: string, uidValidity: number) {
  const [validity, time = Number.NaN, uid = 0, ...more] = cursor.split(':').map(Number)
  const isSound = Number.isSafeInteger(time) && Number.isSafeInteger(uid) && uid >= 1 && !more.length
  if (validity !== uidValidity || !isSound)
    throw new MobileGraphError('MAIL_UIDVALIDITY_CHANGED', 'Refresh the mail folder')
  return { time, uid }
}

/** A page of the mails that the index has of a folder. */
export function listGraphMail(
  state: GraphFolder | undefined,
  { limit = 20, cursor }: { limit?: number; cursor?: string },
): MailCommands['mail.messages'][1] {
  if (!state) return { messages: [] }
  const { uidValidity } = state.folder
  const after = cursor ? readCursor(cursor, uidValidity) : undefined
  const isLeft = (row: GraphRow) =>
    !after || timeOf(row) < after.time || (timeOf(row) === after.time && row.uid < after.uid)
  const left = state.rows.filter(isLeft).sort(byTime)
  const page = left.slice(0, Math.min(200, Math.max(1, Math.floor(limit))))
  const last = page.at(-1)
  return {
    messages: page.map(({ graphId: _, ...message }) => message),
    ...(last && left.length > page.length && { nextCursor: `${uidValidity}:${timeOf(last)}:${last.uid}` }),
  }
}
