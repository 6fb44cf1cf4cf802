import { givenCount } from '../records.ts'

interface OrgNews {
  todo?: unknown
  mineUpdated?: unknown
  ccUpdated?: unknown
}

/** What waits for the user in all organisations; with nothing to do, a dot for what has changed. */
export function oaTodoBadge(orgs: readonly OrgNews[]) {
  const count = orgs.reduce((sum, { todo }) => sum + (givenCount(todo) ?? 0), 0)
  const hasNews = orgs.some(({ mineUpdated, ccUpdated }) => givenCount(mineUpdated) || givenCount(ccUpdated))
  return { count, dot: count === 0 && hasNews }
}
