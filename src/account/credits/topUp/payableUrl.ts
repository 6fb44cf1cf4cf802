import { parseUrl } from '#shared/text/links.ts'

/**
 * An address where money may be paid: an encrypted one. A plain one is taken from the relay that the page itself came
 * from in plain, as it does while the app is built.
 */
export function payableUrl(value: unknown, page: Location | undefined = globalThis.location) {
  const url = typeof value === 'string' ? parseUrl(value) : undefined
  if (!url) return
  const isOwn = page?.protocol === 'http:' && url.origin === page.origin
  return url.protocol === 'https:' || isOwn ? url.href : undefined
}
