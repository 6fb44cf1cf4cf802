import { payableUrl } from './payableUrl.ts'

interface BrowserTraits {
  userAgent: string
  platform: string
  maxTouchPoints: number
}

/** Which of WeChat's checkout pages suits this browser. */
function wechatPageKind({ userAgent, platform, maxTouchPoints }: BrowserTraits) {
  if (/MicroMessenger/i.test(userAgent)) return 'jsapi'
  const isPhone = /Android|iPhone|iPad|iPod|Mobile/i.test(userAgent)
  // An iPad says that it is a Mac.
  return isPhone || (platform === 'MacIntel' && maxTouchPoints > 1) ? 'h5' : 'native'
}

/** The relay's checkout page for WeChat Pay, when it has one for this browser. */
export const wechatPageUrl = (capabilities: Record<string, unknown>, browser: BrowserTraits) =>
  capabilities[wechatPageKind(browser)] === true ? payableUrl(capabilities.checkoutUrl) : undefined
