import { finiteNumber, isRecord, readRows, scalarText } from '#shared/records.ts'
import { givenName } from '#shared/text/directionMarks.ts'

/** An earlier approval that a form may link to. */
export interface LinkableApproval {
  id: string
  /** The number that people know it by. */
  sn: string
  title: string
  /** What is left of its amount, in yuan; null for one without an amount. */
  remaining: number | null
}

function readLinkable(row: unknown): LinkableApproval | undefined {
  const id = isRecord(row) && scalarText(row.id)
  if (!id) return
  return {
    id,
    sn: scalarText(row.sn),
    title: givenName(row.title) ?? '',
    remaining: finiteNumber(row.remaining) ?? null,
  }
}

export const readLinkables = (rows: unknown) => readRows(rows, readLinkable)

export const linkableName = ({ sn, title }: LinkableApproval) => `${sn} · ${title}`

/** What the linked approvals have left together, as one types an amount; empty when that is nothing. */
export function linkedAmount(lists: Iterable<readonly LinkableApproval[]>): string {
  const chosen = new Map([...lists].flat().map((approval) => [approval.id, approval]))
  const fen = [...chosen.values()].reduce((sum, { remaining }) => sum + Math.round((remaining ?? 0) * 100), 0)
  return fen === 0 ? '' : String(fen / 100)
}
