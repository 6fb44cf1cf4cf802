import type { Translate } from '#shared/text/translate.ts'
import type { BrowserTakeoverRequest } from '../answer/asks.ts'

/** The computer's own browser has one name in every language. */
export const browserName = ({ tabId }: BrowserTakeoverRequest, tr: Translate) =>
  tabId.startsWith('b-') ? '内置浏览器' : tr('外部浏览器')
