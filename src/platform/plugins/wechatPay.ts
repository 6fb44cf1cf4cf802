import { isAndroid, nativePlugin } from '../native.ts'

/** What WeChat needs to know of an order, signed by the relay. */
export interface WechatAppParams {
  appid: string
  partnerid: string
  prepayid: string
  package: string
  noncestr: string
  timestamp: string
  sign: string
}

/** Payments in the WeChat app. */
export interface WechatPayPlugin {
  /** Hands the order over; what becomes of it is known to the relay. */
  pay(order: WechatAppParams & { orderId: string }): Promise<unknown>
  /** How the user came back last: code -2 after a cancel, -1 when the payment failed. */
  lastReturn(): Promise<{ orderId?: unknown; code?: unknown } | undefined>
}

let handle: WechatPayPlugin | undefined

export function wechatPayPlugin() {
  if (isAndroid) handle ??= nativePlugin<WechatPayPlugin>('WechatPay')
  return handle
}
