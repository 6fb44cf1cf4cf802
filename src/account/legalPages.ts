import { currentLocale } from '#i18n/locale.ts'
import { openExternal } from '#platform/openExternal.ts'
import { wsToHttpUrl } from '#relay/http/addresses.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { AccountIdentity } from '#shared/account/identity.ts'
import { loginPageUrl } from '#shared/account/loginPages.ts'
import { defaultRelayUrl } from './defaultRelayUrl.ts'

export type LegalPage = 'terms' | 'privacy' | 'support' | 'personal-info' | 'third-parties'

const regions = { mainland: 'mainland', overseas: 'other' } as const

/** A legal page on the relay's web server, in the form that holds for the account's regime. */
export function legalPageUrl(
  base: string,
  page: LegalPage,
  regime: AccountIdentity['regime'] | undefined,
  lang: string,
): string {
  const region = regime ? regions[regime] : undefined
  if (page !== 'personal-info' && page !== 'third-parties') return loginPageUrl(base, page, lang, region)
  const url = new URL(loginPageUrl(wsToHttpUrl(base), 'privacy', lang, region))
  url.pathname = `/privacy/${page}`
  return url.href
}

/** Opens a page that holds for whoever is signed in. */
export function openLegalPage(
  ctl: Pick<MultiNodeController, 'httpAuth' | 'identity' | 'relayUrl'>,
  page: LegalPage,
) {
  const base = ctl.httpAuth()?.base ?? (ctl.relayUrl || defaultRelayUrl())
  openExternal(legalPageUrl(base, page, ctl.identity?.regime, currentLocale()))
}
