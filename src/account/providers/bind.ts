/*
 * Adds an Apple ID or a Google account to the account that the controller is signed in to. Apple's
 * outcome is the relay's answer to the link request; Google's is read from the link with which the
 * relay's page leads back into the app. Both are turned into a `BindResult`. The account is
 * fetched again after any Google visit, and for Apple after an error or a success, so the
 * controller catches up with the relay.
 */
import { currentLocale, tr } from '#i18n/locale.ts'
import { nativePlatform } from '#platform/native.ts'
import { randomId } from '#platform/randomId.ts'
import { accountRequest } from '#relay/http/requests.ts'
import { sameSignIn } from '#relay/http/signIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { withCause } from '../authReplies.ts'
import { appleWebAuth, linkApple } from './apple.ts'
import { resolveAuthAppIdentity, unknownAppText, waitForLink } from './google.ts'
import { isGoogleBoundLink } from './links.ts'

type BindResult = { kind: 'bound' } | { kind: 'cancelled' } | { kind: 'error'; code: string; message: string }

const failure = (code: string, message: string): BindResult => ({ kind: 'error', code, message })

/**
 * A failed fetch is swallowed, so it can't turn a finished binding into a rejection.
 */
const refreshAccount = (ctl: MultiNodeController) => ctl.fetchHosted().catch(() => {})

/** Lets the user's Apple ID open this account. */
export async function bindApple(ctl: MultiNodeController): Promise<BindResult> {
  const auth = ctl.httpAuth()
  if (!auth) return failure('not_signed_in', tr('请先登录'))
  // Made before the sheet opens and asked after it: if someone else has signed in meanwhile, the
  // identity must not end up with them.
  const isSame = sameSignIn(ctl)
  const result = await linkApple(auth.base, auth.token, currentLocale())
  // The relay may have added it without an answer.
  if (result.kind === 'error') await refreshAccount(ctl)
  if (!isSame()) return { kind: 'cancelled' }
  if (result.kind === 'error')
    return ctl.authMethods?.appleLinked ? { kind: 'bound' } : failure(result.code, result.message)
  if (result.kind === 'cancelled') return result
  if (result.identity) {
    // Taken from the reply before the refresh, so the new identity is in place even if that fetch
    // fails.
    ctl.identity = result.identity
    ctl.changed()
  }
  await refreshAccount(ctl)
  return { kind: 'bound' }
}

/** Lets the user's Google account open this one. */
export async function bindGoogle(
  ctl: MultiNodeController,
  platform: string | undefined = nativePlatform,
): Promise<BindResult> {
  if (platform !== 'ios' && platform !== 'android') {
    return failure('not_supported', tr('这里不能绑定 Google，请在手机 App 里操作'))
  }
  const identity = await resolveAuthAppIdentity().catch(() => undefined)
  if (!identity) return failure('bad_app_identity', tr(unknownAppText))
  // Goes to the relay and must come back in the link, which keeps the link of an earlier try from
  // ending this one.
  const attempt = randomId()
  const start = await accountRequest(ctl, 'POST', '/account/google/bind-start', {
    app: identity.target,
    attempt,
  })
  if (!start.ok) return failure(start.code, start.error)
  const { url } = start.body
  if (typeof url !== 'string' || !url.startsWith('https://')) {
    return failure('bad_response', withCause('服务器的回复看不懂：{cause}', 'no https url'))
  }
  const outcome = await (platform === 'ios'
    ? bindInSession(url, attempt, identity.scheme)
    : waitForGoogleBind(url, attempt))
  // Runs for a cancel or a failure too, as the relay may have added the account before the page
  // was closed.
  await refreshAccount(ctl)
  return outcome
}

async function bindInSession(url: string, attempt: string, scheme: string): Promise<BindResult> {
  const visit = await appleWebAuth(url, scheme)
  if (visit.kind === 'error') return failure(visit.code, visit.message)
  if (visit.kind === 'cancelled') return visit
  return isGoogleBoundLink(visit.url, attempt, scheme)
    ? { kind: 'bound' }
    : failure('bad_callback', tr('没有拿到绑定结果，请刷新后再看'))
}

async function waitForGoogleBind(url: string, attempt: string): Promise<BindResult> {
  // `waitForLink` goes on waiting only for `undefined`. A plain `false` would count as the link it
  // waits for, and a foreign link would end as 'bound'.
  const outcome = await waitForLink(url, (link) => isGoogleBoundLink(link, attempt) || undefined)
  switch (outcome.kind) {
    case 'linked':
      return { kind: 'bound' }
    case 'closed':
      return { kind: 'cancelled' }
    case 'timeout':
      return failure('timeout', tr('等太久了，请重新绑定'))
    case 'failed':
      return failure('browser_failed', withCause('登录页面没有打开：{cause}', outcome.cause))
  }
}
