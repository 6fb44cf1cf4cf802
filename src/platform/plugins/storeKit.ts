import type { PluginListenerHandle } from '@capacitor/core'
import { isIos, nativePlugin } from '../native.ts'

/** A purchase as the App Store has signed it. */
export interface StoreTransaction {
  jws: string
  transactionId: string
}

/** Purchases in the App Store. */
export interface StoreKitPlugin {
  products(request: { ids: string[] }): Promise<{ products: { id: string; displayPrice: string }[] }>
  purchase(request: {
    id: string
    appAccountToken?: string
  }): Promise<{ state: string; jws?: string; transactionId?: string }>
  unfinished(): Promise<{ transactions: StoreTransaction[] }>
  /** The transaction is done with and leaves the store's queue. */
  finish(transaction: { transactionId: string }): Promise<unknown>
  /** The country of the user's App Store account, in three letters. */
  storefront(): Promise<{ countryCode?: unknown } | undefined>
  addListener(
    event: 'transactionUpdated',
    listener: (transaction: StoreTransaction) => void,
  ): Promise<PluginListenerHandle>
}

let handle: StoreKitPlugin | undefined

export function storeKitPlugin() {
  if (isIos) handle ??= nativePlugin<StoreKitPlugin>('StoreKit')
  return handle
}
