/** What a page of the relay put into the link that leads back into the app. */
function linkParameters(url: string, scheme: string): URLSearchParams | undefined {
  const found = /^([a-z][a-z\d+.-]*):\/\/auth\/?(?:#(.*))?$/is.exec(url)
  return found?.[1]?.toLowerCase() === scheme ? new URLSearchParams(found[2]) : undefined
}

type SignInLink = { token: string; username: string } | { error: string }

/** Reads the link that ends a sign-in; nothing when it belongs to another one. */
export function parseSignInLink(
  url: string,
  attempt: string,
  { scheme = 'pemberlo', requireAttempt = false } = {},
): SignInLink | undefined {
  const parameters = linkParameters(url, scheme)
  if (!parameters || parameters.has('bound')) return
  const named = parameters.get('attempt')
  if (named === null ? requireAttempt : named !== attempt) return
  const token = parameters.get('token')
  return token ? { token, username: parameters.get('user') ?? '' } : { error: '没有拿到登录凭据' }
}

export function isGoogleBoundLink(url: string, attempt: string, scheme = 'pemberlo'): boolean {
  const parameters = linkParameters(url, scheme)
  return parameters?.get('bound') === 'google' && parameters.get('attempt') === attempt
}
