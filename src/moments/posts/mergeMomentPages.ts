import type { Moment } from '../records/moment.ts'

const newestFirst = (a: Moment, b: Moment) => b.createdAt - a.createdAt || (a.id < b.id ? 1 : -1)

/** Adds a page to the posts that are shown. Of those, a first page leaves only what is older than all of it. */
export function mergeMomentPages(
  list: readonly Moment[],
  page: readonly Moment[],
  isFirst: boolean,
): Moment[] {
  if (isFirst && page.length === 0) return []
  const oldest = page.at(-1)?.createdAt ?? 0
  const kept = isFirst ? list.filter(({ createdAt }) => createdAt < oldest) : list
  const byId = new Map([...kept, ...page].map((post) => [post.id, post]))
  return [...byId.values()].sort(newestFirst)
}
