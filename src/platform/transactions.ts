/** What this page does in any database. */
const running = new Set<IDBTransaction>()
let isOver = false

export function followTransaction(transaction: IDBTransaction) {
  running.add(transaction)
  for (const end of ['complete', 'abort'])
    transaction.addEventListener(end, () => running.delete(transaction))
  return transaction
}

/** Follows each transaction that a database will begin. */
export function followTransactions(database: IDBDatabase) {
  const begin = database.transaction.bind(database)
  database.transaction = (...given) => {
    if (isOver) throw new DOMException('The page was left', 'InvalidStateError')
    return followTransaction(begin(...given))
  }
}

/** Gives up all of them, and whatever would begin later, as a browser does when it closes the page. */
export function endTransactions() {
  isOver = true
  for (const transaction of running) {
    try {
      transaction.abort()
    } catch {
      // It is being stored already and needs its page no more.
    }
  }
}
