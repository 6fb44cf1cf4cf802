/** What a request tells the relay about this device, so that it can choose region and payment channels. */
export interface ClientHints {
  /** IANA time zone. */
  tz?: string
  /** Country of the App Store account, in three letters. */
  sf?: string
  /** Platform of this client. */
  pf?: string
  /** Bundle id, on iOS only. */
  bid?: string
}

const platforms = ['ios', 'android', 'desktop', 'web', 'cli', 'zorbi']

const isTimeZone = (text: unknown): text is string =>
  typeof text === 'string' && text.length <= 64 && /^[A-Za-z_]+(?:\/[A-Za-z0-9_+-]+){0,2}$/.test(text)

const isStorefront = (text: unknown): text is string => typeof text === 'string' && /^[A-Z]{3}$/.test(text)

const isPlatform = (text: unknown): text is string => typeof text === 'string' && platforms.includes(text)

const isBundleId = (text: unknown): text is string =>
  typeof text === 'string' && text.length <= 100 && /^[A-Za-z0-9-]+(?:\.[A-Za-z0-9-]+)+$/.test(text)

/** The header that carries the valid hints; no header at all when there are none. */
export function requestHintsHeader(hints: ClientHints | null | undefined): { 'x-tovra-hints'?: string } {
  const { tz, sf, pf, bid } = hints ?? {}
  const parts = [
    isTimeZone(tz) && `tz=${tz}`,
    isStorefront(sf) && `sf=${sf}`,
    isPlatform(pf) && `pf=${pf}`,
    pf === 'ios' && isBundleId(bid) && `bid=${bid}`,
  ].filter((part) => part !== false)
  return parts.length > 0 ? { 'x-tovra-hints': parts.join('; ') } : {}
}

export function collectHints(platform: unknown, storefront: unknown): ClientHints {
  const timeZone = deviceTimeZone()
  return {
    ...(isTimeZone(timeZone) && { tz: timeZone }),
    ...(isStorefront(storefront) && { sf: storefront }),
    ...(isPlatform(platform) && { pf: platform }),
  }
}

function deviceTimeZone() {
  try {
    return Intl.DateTimeFormat().resolvedOptions().timeZone
  } catch {}
}
