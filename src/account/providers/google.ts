/*
 * Signs in with Google through a page of the relay that ends by linking back into the app. On iOS
 * `appleWebAuth` runs the page and hands over the final url; in other native apps `waitForLink`
 * opens it and listens until a link fits, the page is closed or time runs out. A random attempt id
 * goes out in the page's url and is compared with the one in the link, so a link that names
 * another attempt is not taken. Binding a Google account uses the same identity lookup and the
 * same waiting.
 */
import { currentLocale, tr } from '#i18n/locale.ts'
import { readAppInfo } from '#platform/appInfo.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { visitPage } from '#platform/inAppBrowser.ts'
import { isIos, isNativeApp } from '#platform/native.ts'
import { randomId } from '#platform/randomId.ts'
import { errorMessage } from '#relay/errors.ts'
import { wsToHttpUrl } from '#relay/http/addresses.ts'
import { isConsentVersion } from '#shared/account/identity.ts'
import { withCause } from '../authReplies.ts'
import { appleWebAuth } from './apple.ts'
import { parseSignInLink } from './links.ts'

/** How the relay's pages link back into this very app. */
interface AuthAppIdentity {
  scheme: string
  target: string
}

const usualIdentity: AuthAppIdentity = { scheme: 'pemberlo', target: 'scheme' }
/**
 * The two values of an entry belong together: the relay is told the target, and the link back is
 * matched against the scheme.
 */
const iosIdentities = new Map([
  ['com.pemberlo.app', usualIdentity],
  ['com.dravenok.pemberlo', { scheme: 'pemberlo-company', target: 'scheme-company' }],
])

export const unknownAppText = '无法确定当前 App 的登录方式，请更新后重试'

export async function resolveAuthAppIdentity(): Promise<AuthAppIdentity> {
  if (!isIos) return usualIdentity
  const identity = iosIdentities.get((await readAppInfo())?.id ?? '')
  // Missing app info ends here like an unknown id. The callers catch this and show
  // `unknownAppText`.
  if (!identity) throw new Error('Unsupported iOS app identity for authentication')
  return identity
}

interface SignInOptions {
  consent?: string
  locale?: string
  /** The link back must name this very sign-in. */
  requireAttempt?: boolean
}

interface GoogleSignInResult {
  token?: string
  username?: string
  error?: string
  cancelled?: boolean
}

/** The relay's own page that leads to Google. */
function googleSignInUrl(
  base: string,
  attempt: string,
  { target = 'scheme', locale = currentLocale(), consent }: SignInOptions & { target?: string } = {},
) {
  const query = new URLSearchParams({ app: target, lang: locale, attempt })
  // A consent that isn't a valid version is left out of the query without an error.
  if (isConsentVersion(consent)) query.set('consent', consent)
  return `${wsToHttpUrl(base)}/auth/google?${query}`
}

export async function signInWithGoogle(base: string, options: SignInOptions): Promise<GoogleSignInResult> {
  if (!isIos) return signInWithGoogleInBrowser(base, options)
  const identity = await resolveAuthAppIdentity().catch(() => undefined)
  if (!identity) return { error: unknownAppText }
  const { scheme, target } = identity
  const attempt = randomId()
  const visit = await appleWebAuth(googleSignInUrl(base, attempt, { ...options, target }), scheme)
  if (visit.kind === 'cancelled') return { cancelled: true }
  if (visit.kind === 'error') return { error: visit.message }
  const { requireAttempt } = options
  const unmatched = '没有拿到这次登录的结果，请再试一次（{cause}）'
  // Nothing from the parser means the link isn't this sign-in's. The session is over by now, so
  // that is an error here, while the browser path would go on waiting.
  return (
    parseSignInLink(visit.url, attempt, { scheme, requireAttempt }) ?? {
      error: withCause(unmatched, 'callback did not match this sign-in'),
    }
  )
}

/**
 * Taken by the browser path alone; a second sign-in there is refused until the `finally` clears
 * it.
 */
let running = false

async function signInWithGoogleInBrowser(base: string, options: SignInOptions): Promise<GoogleSignInResult> {
  if (!isNativeApp) return { error: tr('请在 App 内使用此登录方式') }
  if (running) return { error: tr('请先完成正在进行的登录') }
  running = true
  try {
    const attempt = randomId()
    const outcome = await waitForLink(googleSignInUrl(base, attempt, options), (url) =>
      parseSignInLink(url, attempt, options),
    )
    switch (outcome.kind) {
      case 'linked':
        return outcome.link
      case 'closed':
        return { error: tr('登录已取消') }
      case 'timeout':
        return { error: tr('登录超时,请重试') }
      case 'failed':
        return { error: outcome.cause }
    }
  } finally {
    running = false
  }
}

const pageTimeoutMs = 300_000
/** The page may be reported closed, and a phone that slept find the time over, before the link arrives. */
const linkGraceMs = 600

type PageOutcome<Link> =
  { kind: 'linked'; link: Link } | { kind: 'closed' | 'timeout' } | { kind: 'failed'; cause: string }

/** Shows a page until it links back with what `read` takes, is closed, or takes too long. */
export function waitForLink<Link>(
  url: string,
  read: (url: string) => Link | undefined,
  visit = visitPage,
  clock: Clock = systemClock,
): Promise<PageOutcome<Link>> {
  return new Promise((resolve) => {
    // Known only once `visit` resolves, and a link may come before that.
    let leave: (() => void) | undefined
    let finished = false
    const finish = (outcome: PageOutcome<Link>) => {
      // The first outcome wins. `disarm` stops only the page's own timer, so a grace timer that
      // was started still fires and ends here.
      if (finished) return
      finished = true
      disarm()
      leave?.()
      resolve(outcome)
    }
    // A link that arrives within the grace beats the close or the timeout. A page nobody touches
    // is therefore given up after 300,000 + 600 ms.
    const finishSoon = (outcome: PageOutcome<Link>) => void clock.after(linkGraceMs, () => finish(outcome))
    const disarm = clock.after(pageTimeoutMs, () => finishSoon({ kind: 'timeout' }))
    visit(url, {
      onLink(opened) {
        const link = read(opened)
        // A link that `read` turns down changes nothing, and the wait goes on.
        if (link !== undefined) finish({ kind: 'linked', link })
      },
      onClosed: () => finishSoon({ kind: 'closed' }),
    }).then(
      (close) => {
        leave = close
        // The outcome came before there was a way to close the page, so it is closed now.
        if (finished) close()
      },
      (error: unknown) => finish({ kind: 'failed', cause: errorMessage(error) }),
    )
  })
}
