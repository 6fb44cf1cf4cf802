import type { Translate } from '#shared/text/translate.ts'

export const smsPollMs = 2000

/** While a message is on its way, the relay is asked again and again. */
export const smsPendingStates: ReadonlySet<string> = new Set(['queued', 'sending', 'accepted', 'unknown'])

const onItsWay = '短信发送处理中，请稍候…'
const texts = new Map([
  ['delivered', '验证码已送达 {phone}'],
  ['accepted', '短信请求已受理，正在等待送达…'],
  ['failed', '短信暂未发送成功，请稍后重试。'],
  ['expired', '验证码已过期，请重新获取。'],
  ['queued', onItsWay],
  ['sending', onItsWay],
  ['unknown', onItsWay],
])

/** Where the message with the code is; empty when there is nothing to say. */
export const smsStatusText = (status: string, maskedPhone: string, tr: Translate) =>
  tr(texts.get(status) ?? '').replace('{phone}', () => maskedPhone)
