/** A page of the relay's web server, for a relay address with its scheme. */
export function loginPageUrl(
  relayUrl: string,
  path: 'terms' | 'privacy' | 'support',
  lang: string,
  loginRegion?: 'mainland' | 'other',
): string {
  const url = new URL(`/${path}`, relayUrl.trim().replace(/^ws(?=s?:)/, 'http'))
  url.searchParams.set('lang', lang)
  if (loginRegion) url.searchParams.set('login_region', loginRegion)
  url.searchParams.set('app', '1')
  return url.href
}
