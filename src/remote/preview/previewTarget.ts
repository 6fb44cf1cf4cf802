import { parseUrl } from '#shared/text/links.ts'

/** A page that the computer can reach. */
export interface PreviewTarget {
  /** Scheme, host and port. */
  httpOrigin: string
  wsOrigin: string
  /** Names it in the address field. */
  label: string
  /** Where the phone should listen, so that the page finds itself at the same port; 0 is anywhere. */
  mirrorPort: number
  /** Path, query and fragment. */
  initialPath: string
}

const highestPort = 65_535

/** Reads a port of the computer, or an address in its networks. */
export function parsePreviewTarget(text: string): PreviewTarget | undefined {
  const typed = text.trim()
  // Of a longer number an address would be made, too.
  if (/^\d+$/.test(typed)) return targetAtPort(Number(typed))
  const url = parseUrl(/^[a-z][a-z0-9+.-]*:\/\//i.test(typed) ? typed : `http://${typed}`)
  if (!url || !/^https?:$/.test(url.protocol)) return undefined
  const { protocol, host, pathname, search, hash } = url
  return {
    httpOrigin: `${protocol}//${host}`,
    wsOrigin: `${protocol === 'https:' ? 'wss:' : 'ws:'}//${host}`,
    label: `${host}${pathname === '/' ? '' : pathname}${search}`,
    mirrorPort: 0,
    initialPath: `${pathname}${search}${hash}`,
  }
}

function targetAtPort(port: number): PreviewTarget | undefined {
  if (port === 0 || port > highestPort) return undefined
  const host = `127.0.0.1:${port}`
  return {
    httpOrigin: `http://${host}`,
    wsOrigin: `ws://${host}`,
    label: String(port),
    mirrorPort: port,
    initialPath: '/',
  }
}

/** The address of the same page at another origin. */
export function mapToOrigin(url: string, origin: string): string {
  const place = parseUrl(url)
  return place ? `${origin}${place.pathname}${place.search}${place.hash}` : url
}
