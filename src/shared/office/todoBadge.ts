interface OrgNews {
  todo?: unknown
  mineUpdated?: unknown
  ccUpdated?: unknown
}

const countOf = (value: unknown) => (Number.isSafeInteger(value) ? Math.max(0, Number(value)) : 0)

/** What waits for the user in all organisations; with nothing to do, a dot for what has changed. */
export function oaTodoBadge(orgs: readonly OrgNews[]) {
  const count = orgs.reduce((sum, { todo }) => sum + countOf(todo), 0)
  const hasNews = orgs.some(({ mineUpdated, ccUpdated }) => countOf(mineUpdated) + countOf(ccUpdated) > 0)
  return { count, dot: count === 0 && hasNews }
}
