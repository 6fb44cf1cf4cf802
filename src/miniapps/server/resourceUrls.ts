/*
 * Resolves the page and icon addresses in a relay's reply against its base: entryUrl and iconUrl
 * at the top, iconUrl in app and in each of apps. Changes go into copies, so the reply passed in
 * stays as it was, and values that aren't strings are left alone.
 */
import { isRecord } from '#shared/records.ts'
import { parseUrl } from '#shared/text/links.ts'
import { invalidResponse } from '../records/MiniAppError.ts'

type Fields = Record<string, unknown>

/** The reply with whole addresses of pages and icons; it fails when one of them doesn't lie with the relay's small apps. */
export function rebaseMiniAppUrls(reply: Fields, base: string): Fields {
  const rebased = (fields: Fields, names: readonly string[]) => {
    const copy = { ...fields }
    for (const name of names) {
      const address = copy[name]
      if (typeof address === 'string') copy[name] = resourceUrl(address, base)
    }
    return copy
  }
  const withIcon = (app: unknown) => (isRecord(app) ? rebased(app, ['iconUrl']) : app)
  return {
    ...rebased(reply, ['entryUrl', 'iconUrl']),
    ...('app' in reply && { app: withIcon(reply.app) }),
    ...(Array.isArray(reply.apps) && { apps: reply.apps.map(withIcon) }),
  }
}

function resourceUrl(address: string, base: string) {
  const url = parseUrl(address, base)
  // The path is tested after parsing, which resolves dots: /app/miniapps/../account has become
  // /app/account by then and is refused.
  const isOwn = url?.origin === new URL(base).origin && /^\/app\/miniapp(?:s|-runtime)\//.test(url.pathname)
  if (!isOwn) throw invalidResponse('Invalid miniapp resource')
  return url.href
}
