import { Listeners } from '#shared/Listeners.ts'
import { parseUrl } from '#shared/text/links.ts'

interface MiniAppDeepLink {
  appId: string
}

/** Without one no address opens the app. */
const webDomain: string = import.meta.env?.VITE_WEB_DOMAIN ?? ''
const longestLink = 512

/** The app that an address of the product's web site stands for; nothing for any other address. */
export function parseMiniAppDeepLink(text: string, domain = webDomain): MiniAppDeepLink | undefined {
  const url = text.length <= longestLink ? parseUrl(text) : undefined
  const [, appId] = /^\/miniapps\/([\w-]{8,100})$/.exec(url?.pathname ?? '') ?? []
  return appId && url?.href === `https://${domain}/miniapps/${appId}` ? { appId } : undefined
}

/** Waits until somebody is signed in; a newer one takes its place. */
let pending: MiniAppDeepLink | undefined
const listeners = new Listeners()

export const onMiniappDeepLink = listeners.add

/** Opens the app that the address stands for, now or after the sign-in. */
export function deliverMiniappDeepLink(url: string) {
  const link = parseMiniAppDeepLink(url)
  if (!link) return
  pending = link
  listeners.tell()
}

export function takeMiniappDeepLink() {
  const link = pending
  pending = undefined
  return link
}
