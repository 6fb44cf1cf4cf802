import { parseUrl } from '#shared/text/links.ts'
import { previewGuardName, withoutGuard } from './previewGuard.ts'
import { mapToOrigin, type PreviewTarget } from './previewTarget.ts'

export type Headers = Readonly<Record<string, string>>
type Cookies = Map<string, string>

/** The site hears of its own address only, and gets the cookies that it has set. */
export function rewritePreviewRequestHeaders(
  headers: Headers,
  { httpOrigin }: Pick<PreviewTarget, 'httpOrigin'>,
  cookie?: string,
): Headers {
  const rewritten = Object.entries(headers).flatMap(([name, value]) => {
    switch (name.toLowerCase()) {
      case 'origin':
        return [[name, httpOrigin]]
      case 'referer':
        return parseUrl(value) ? [[name, withoutGuard(mapToOrigin(value, httpOrigin))]] : []
      case 'cookie':
        return []
      default:
        return [[name, value]]
    }
  })
  return { ...Object.fromEntries(rewritten), ...(cookie && { Cookie: cookie }) }
}

export function storePreviewCookies(jar: Cookies, setCookieLines: readonly string[], now = Date.now()) {
  for (const line of setCookieLines) {
    const [, name = '', value = ''] = /^([^=;]+)=([^;]*)/.exec(line) ?? []
    const key = name.trim()
    if (!key || key === previewGuardName) continue
    if (isDeletion(line, now)) jar.delete(key)
    else jar.set(key, value.trimEnd())
  }
}

function isDeletion(line: string, now: number) {
  const expires = /;\s*expires=([^;]*)/i.exec(line)?.[1]
  return /;\s*max-age=0\s*(?:;|$)/i.test(line) || (expires !== undefined && Date.parse(expires) <= now)
}

export const previewCookieHeader = (jar: Cookies) =>
  [...jar].map(([name, value]) => `${name}=${value}`).join('; ') || undefined

/** A redirect stays within the preview; one that leads elsewhere isn't followed. */
export function rewritePreviewLocation(
  headers: Headers,
  { httpOrigin }: Pick<PreviewTarget, 'httpOrigin'>,
  requestUrl: string,
): Headers {
  const name = Object.keys(headers).find((name) => name.toLowerCase() === 'location')
  const location = name && headers[name]
  const destination = location ? parseUrl(location, mapToOrigin(requestUrl, httpOrigin)) : undefined
  if (!name || !destination) return headers
  const { [name]: _, ...others } = headers
  // An origin leaves out the port that its scheme has anyway.
  if (destination.origin !== new URL(httpOrigin).origin) return others
  return { ...headers, [name]: mapToOrigin(destination.href, new URL(requestUrl).origin) }
}
