import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { randomId } from '#platform/randomId.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
import { base64ToBytes } from '#shared/text/base64.ts'

interface PurchaseNote {
  key: string
  account: string
  product: string
  /** Empty until the App Store has told that it is paid for. */
  transactionId: string
}

const prefix = 'app-store-purchase:'

function productOf(jws: string) {
  try {
    const [, payload = ''] = jws.split('.')
    const bytes = base64ToBytes(payload.replaceAll('-', '+').replaceAll('_', '/'))
    const transaction = parseJson(new TextDecoder().decode(bytes))
    return isRecord(transaction) ? transaction.productId : undefined
  } catch {
    return
  }
}

/**
 * Which account has bought what in the App Store. The store's queue is the phone's, and keeps a purchase until it is
 * credited, whoever is signed in by then.
 */
export class ApplePurchaseNotes {
  constructor(private readonly store: KeyValueStore = keyValue) {}

  /** Begun before the store is asked, for the app may end before it answers. */
  begin(account: string, product: string) {
    const key = prefix + JSON.stringify([account, product, randomId()])
    this.store.set(key, '')
    return {
      paid: (transactionId: string) => void this.store.set(key, transactionId),
      drop: () => this.store.remove(key),
    }
  }

  /** The note about a purchase, the account's own if several may be meant. */
  find(account: string, jws: string, transactionId: string | undefined): PurchaseNote | undefined {
    const notes = this.#all()
    const named = notes.filter((note) => note.transactionId && note.transactionId === transactionId)
    const product = productOf(jws)
    const meant =
      named.length > 0 ? named : notes.filter((note) => !note.transactionId && note.product === product)
    return meant.find((note) => note.account === account) ?? meant[0]
  }

  remove = ({ key }: PurchaseNote) => this.store.remove(key)

  #all(): PurchaseNote[] {
    return this.store.keys().flatMap((key) => {
      if (!key.startsWith(prefix)) return []
      const [account, product] = JSON.parse(key.slice(prefix.length))
      return [{ key, account, product, transactionId: this.store.get(key) ?? '' }]
    })
  }
}
