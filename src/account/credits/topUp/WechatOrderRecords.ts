import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { filledText, isRecord, readRows } from '#shared/records.ts'

/** An order that was begun and isn't settled yet. */
export interface WechatAppOrder {
  tierId: string
  /** The relay gives the same order for the same id. */
  requestId: string
  /** Known once the relay has made the order. */
  orderId?: string
}

function readOrder(value: unknown): WechatAppOrder | undefined {
  if (!isRecord(value)) return
  const [tierId, requestId, orderId] = [value.tierId, value.requestId, value.orderId].map(filledText)
  return tierId && requestId ? { tierId, requestId, ...(orderId && { orderId }) } : undefined
}

/** The open orders of an account on a relay. They outlive the app and a sign-out, so that none is paid twice. */
export class WechatOrderRecords {
  readonly #key: string

  constructor(
    base: string,
    account: string,
    private readonly store: KeyValueStore = keyValue,
  ) {
    this.#key = `wechat-app-orders:${JSON.stringify([base, account])}`
  }

  all(): WechatAppOrder[] {
    return readRows(parseJson(this.store.get(this.#key) ?? ''), readOrder)
  }

  has = (order: WechatAppOrder) => this.all().some(({ requestId }) => requestId === order.requestId)

  /** False when the phone refuses to store it. */
  keep(order: WechatAppOrder) {
    const rows = this.all()
    if (!this.has(order)) return this.#write([...rows, order])
    return this.#write(rows.map((row) => (row.requestId === order.requestId ? order : row)))
  }

  /** False when the order was settled before. */
  settle({ orderId }: WechatAppOrder) {
    const rows = this.all()
    const left = rows.filter((row) => row.orderId !== orderId)
    if (left.length === rows.length) return false
    this.#write(left)
    return true
  }

  #write(rows: readonly WechatAppOrder[]) {
    if (rows.length > 0) return this.store.set(this.#key, JSON.stringify(rows))
    this.store.remove(this.#key)
    return true
  }
}
