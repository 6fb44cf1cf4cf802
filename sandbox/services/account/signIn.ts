/*
 * Handles sign-in and registration by name and password, tells the phone which methods its region
 * offers, and renews or ends tokens. It also holds the rules that the phone and Apple flows share:
 * consent, region, password lookup and the checks on a new account. Registering runs consent, then
 * name and password, then region, and only then adds the account.
 */
import { Decline, type Endpoints, type Hints, open, signedIn, type Visit } from '../../core/endpoint.ts'
import { object, oneOf, optional, text } from '../../core/shape.ts'
import { authenticated } from './identity.ts'

export const lang = optional(oneOf('zh', 'en'))

const credentials = object({
  username: text,
  password: text,
  consentVersion: optional(text),
  surface: optional(oneOf('login', 'register')),
  lang,
})

/** In China unless the hints name a storefront or a time zone elsewhere. */
export const isMainland = ({ sf, tz = '' }: Hints) =>
  sf ? sf === 'CHN' : !/^(America|Europe|Australia)\//.test(tz)

export const signInEndpoints: Endpoints = {
  'GET /health': open({}, () => ({ ok: true, dbMs: 1 })),

  'GET /auth/login/config': open({}, ({ world, hints }) => {
    // A storefront settles the region alone: sf 'CHN' with tz 'Europe/Paris' is mainland, while
    // that time zone without a storefront is not.
    const mainland = isMainland(hints)
    return {
      region: mainland ? 'mainland' : 'other',
      methods: { password: true, phone: mainland, google: !mainland, apple: !mainland },
      phoneCountries: mainland ? [{ iso: 'CN', dialCode: '+86' }] : [],
      regionSource: 'unknown',
      presentation: mainland ? 'mainland' : 'overseas',
      consentVersion: world.consentVersion,
    }
  }),

  'POST /login': open({ body: credentials }, (visit) => {
    checkConsent(visit, visit.body.consentVersion)
    return authenticated(accountOf(visit, visit.body.username, visit.body.password), visit.world)
  }),

  'POST /register': open({ body: credentials }, (visit) => {
    const { body, hints, say } = visit
    checkConsent(visit, body.consentVersion)
    // Runs before the region is looked at, so a mainland phone hears of a bad or taken name before
    // it is sent off to verify its number.
    checkNewAccount(visit, body.username, body.password)
    if (isMainland(hints)) {
      const reason = say(
        '在中国大陆注册需要先验证手机号',
        'Signing up in mainland China requires a verified phone',
      )
      throw new Decline(403, reason, 'phone_required_for_signup')
    }
    return authenticated(addNewcomer(visit, body.username, body.password), visit.world)
  }),

  'GET /account/e2e-key': signedIn({}, ({ account }) => ({ key: account.key.toString('base64') })),

  'POST /token/refresh': signedIn({}, ({ account, token, world }) => ({
    token: world.tokens.issue(account, token),
  })),

  'POST /logout': signedIn({}, ({ token, world }) => {
    world.tokens.end(token)
    return { ok: true }
  }),
}

export function accountOf({ world, say }: Visit, username: string, password: string) {
  // Spaces around the name and its case don't matter: " Anna " finds "anna".
  const account = world.accounts.get(username.trim().toLowerCase())
  // An account with an empty password, which securityOf reports as having none, can't be opened
  // this way. An unknown name and a wrong password get the same 401, and only the right password
  // reveals that an account is disabled.
  if (account && account.password !== '' && account.password === password) {
    if (account.isDisabled)
      throw new Decline(403, say('这个账号已停用', 'This account is disabled'), 'account_disabled')
    return account
  }
  throw new Decline(401, say('账号或密码不对', 'Wrong username or password'), 'bad_credentials')
}

/** A version that the phone names must be the one in force. */
export function checkConsent({ world, say }: Visit, version: string | undefined) {
  // A request that names no version passes, so consent is checked only for phones that send one.
  if (version === undefined || version === world.consentVersion) return
  const reason = say('用户协议已更新，请重新阅读并同意', 'The terms have changed. Please review them again.')
  throw new Decline(409, reason, 'consent_outdated')
}

export function checkNewAccount({ world, say }: Visit, username: string, password: string) {
  // The name is tested as it came, without trimming, so " anna" is refused. The u flag makes the
  // limits count whole characters, including those that take two UTF-16 units.
  if (!/^[\p{L}\d_.-]{2,32}$/u.test(username))
    throw new Decline(
      400,
      say('账号名只能用文字、数字和 _ . -', 'Use letters, digits, _ . and - only'),
      'username_invalid',
    )
  if (password.length < 8) {
    const reason = say('密码至少 8 位', 'Password must be at least 8 characters')
    throw new Decline(400, reason, 'password_too_short')
  }
  // Lower case as in accountOf: "Anna" is taken as soon as "anna" exists.
  if (world.accounts.has(username.toLowerCase()))
    throw new Decline(409, say('这个账号名已经有人用了', 'That username is taken'), 'username_taken')
}

/** Somebody new, who has no computer yet. */
export function addNewcomer({ world, hints }: Visit, username: string, password: string) {
  const account = world.addAccount(username, password, [])
  // Fixed from the hints of the request that makes the account; identity blocks later repeat it
  // without looking at hints.
  account.regime = isMainland(hints) ? 'mainland' : 'overseas'
  return account
}
