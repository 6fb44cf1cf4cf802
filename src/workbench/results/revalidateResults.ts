import { sha256Hex } from '#shared/sha256.ts'
import type { ListQuestion } from '../api/resultsApi.ts'
import type { ResultListPage, ResultListPrefix, WorkbenchResult } from '../records/result.ts'

/** What is here of a list, in the relay's order. */
export interface ResultListState {
  results: readonly WorkbenchResult[]
  nextCursor?: string | undefined
  /** One for each row, or none at all. */
  tags?: readonly string[] | undefined
}

export const nothingListed: ResultListState = { results: [] }

export type AskForResults = (question: Omit<ListQuestion, 'q' | 'workbenchId'>) => Promise<ResultListPage>

export const tagsDigest = (tags: readonly string[]) =>
  sha256Hex(new TextEncoder().encode(tags.join(',')).buffer)

/** A row that has moved between two pages stays in its first place, as it was told last. */
export function withPage(list: ResultListState, page: ResultListState): ResultListState {
  const all = [...list.results, ...page.results]
  const results = [...new Map(all.map((result) => [result.id, result])).values()]
  const tags = list.results.length > 0 ? list.tags : []
  const isTagged = tags && page.tags && results.length === all.length
  return { results, nextCursor: page.nextCursor, ...(isTagged && { tags: [...tags, ...page.tags!] }) }
}

/**
 * The list as the relay has it now, with only those blocks asked for that have changed. Nothing when they don't add up
 * to what the relay has told of them.
 */
export async function revalidateResults(
  cached: ResultListState,
  { blocks, hasMore }: ResultListPrefix,
  ask: AskForResults,
): Promise<ResultListState | undefined> {
  if (!blocks || !cached.tags) return undefined
  let list = nothingListed
  let from = 0
  for (const { digest, end, length } of blocks) {
    const tags = cached.tags.slice(from, from + length)
    const isKept = tags.length === length && (await tagsDigest(tags)) === digest
    const block = isKept
      ? { results: cached.results.slice(from, from + length), tags }
      : await ask({ ...(list.nextCursor && { cursor: list.nextCursor }), limit: length, withTags: true })
    if (!isKept && !(await isBlock(block, length, digest))) return undefined
    list = withPage(list, { ...block, nextCursor: end })
    from += length
  }
  return { ...list, nextCursor: hasMore ? list.nextCursor : undefined }
}

const isBlock = async ({ results, tags }: ResultListState, length: number, digest: string) =>
  results.length === length && tags !== undefined && (await tagsDigest(tags)) === digest
