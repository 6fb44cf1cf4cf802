import { tr } from '#i18n/locale.ts'
import { readRows } from '#shared/records.ts'
import type { Page } from '#shared/sync/Pages.ts'
import type { Organisation } from '../Organisation.ts'

export const paperPageSize = 30

interface Wanted<Row> {
  offset: number
  limit?: number
  /** Further conditions. */
  query?: Record<string, string>
  read: (value: unknown) => Row | undefined
  /** What is said when the relay gives no reason. */
  trouble: string
  /** Gets all of the answer. */
  take?: (answer: Record<string, unknown>) => void
}

/** One page of a list whose answer calls it by the last part of its path. It fails with a text for the user. */
export async function fetchPapers<Row>(
  { ask, path }: Pick<Organisation, 'ask' | 'path'>,
  name: string,
  { limit = paperPageSize, offset, query, read, take, trouble }: Wanted<Row>,
): Promise<Page<Row, number> | undefined> {
  const asked = new URLSearchParams({ ...query, limit: String(limit), offset: String(offset) })
  const answer = await ask('GET', `${path}/${name}?${asked}`)
  if (!answer) return
  const rows: unknown = answer.ok?.[name.slice(name.lastIndexOf('/') + 1)]
  if (!answer.ok || !Array.isArray(rows)) throw new Error(answer.error || tr(trouble))
  if (answer.ok.more === true && rows.length === 0) throw new Error(tr('分页数据异常，请重试'))
  take?.(answer.ok)
  return {
    rows: readRows(rows, read),
    ...(answer.ok.more === true && { next: offset + rows.length }),
  }
}
