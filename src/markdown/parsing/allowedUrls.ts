import { hostFileLink, parseAbsolutePath } from '#shared/files/hostFileLink.ts'
import { itmsServicesUrl } from './itmsServices.ts'

const safeSchemes = /^(?:https?|mailto|xmpp|ircs?):/i

/** Relative addresses and those of the web and of mail; every other scheme leaves nothing. */
const safeUrl = (url: string) => (/^[^/?#]*:/.test(url) && !safeSchemes.test(url.trim()) ? '' : url)

export const chatUrl = (url: string) => itmsServicesUrl(url) ?? safeUrl(url)

/** Links of a reply may also lead to a file on the computer. */
export const replyHref = (url: string) => (hostFileLink(url) ? url : chatUrl(url))

/** Pictures lie on the web, or on the computer, where their path names them. */
export const pictureUrl = (url: string) =>
  parseAbsolutePath(url) || /^(?:https?:|[^:]*$|[^:]*[/?#])/i.test(url) ? url : ''
