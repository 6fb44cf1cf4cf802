import { type ImConversation, readConversation } from '#shared/im/conversations.ts'
import { isRecord } from '#shared/records.ts'
import { sameJson } from '#shared/sameJson.ts'

/** Reads the relay's list again and again: of thousands of rows, only those that have changed cost time. */
export class RowReader {
  #rows: ReadonlyMap<unknown, { sent: unknown; row: ImConversation }> = new Map()

  /** A row that came like this before gives the same object. Nothing for what isn't a list. */
  read(list: unknown): ImConversation[] | undefined {
    if (!Array.isArray(list)) return undefined
    const rows = new Map<unknown, { sent: unknown; row: ImConversation }>()
    for (const sent of list) {
      const id = isRecord(sent) ? sent.id : undefined
      if (rows.has(id)) continue
      const known = this.#rows.get(id)
      const row = known && sameJson(known.sent, sent) ? known.row : readConversation(sent)
      if (row) rows.set(id, { sent, row })
    }
    this.#rows = rows
    return Array.from(rows.values(), ({ row }) => row)
  }
}
