import { endTransactions } from '#platform/transactions.ts'

/**
 * Browsers keep a page that is left, for the way back. Meanwhile it stands still: other windows get its locks and go on
 * with its work, but would wait for ever for what it has begun in a database. So it ends as if it were closed.
 */
export function startAnewOnReturn() {
  window.addEventListener('pagehide', ({ persisted }) => persisted && endTransactions())
  window.addEventListener('pageshow', ({ persisted }) => persisted && location.reload())
}
