/*
 * Ties the shared AI consent store to the relay controller and to React. The store receives
 * functions instead of values, so account, sign-in and language are read when it asks and stay
 * current after a change.
 */
import { useSyncExternalStore } from 'react'
import { currentLocale } from '#i18n/locale.ts'
import { clientHintsAccepted } from '#relay/http/clientHints.ts'
import { accountKeyOf, accountRequest } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { AiConsentSnapshot } from '#shared/account/AiConsentStore.ts'
import { aiConsentStore, setConsentController } from '#shared/account/aiConsent.ts'
import { aiConsentTimeoutMs, aiConsentTransport } from '#shared/account/aiConsentState.ts'

/** Lets the store know who is signed in and reach the relay. */
export function bindAiConsentController(ctl: MultiNodeController) {
  const transport = aiConsentTransport((method, path, body) =>
    accountRequest(ctl, method, path, body, {
      timeoutMs: aiConsentTimeoutMs,
      hints: clientHintsAccepted(ctl.httpAuth()?.base ?? ''),
    }),
  )
  setConsentController({
    account: () => accountKeyOf(ctl),
    // Without sign-in there is no transport, which tells the store that it can't reach the relay.
    transport: () => (ctl.httpAuth() ? transport : undefined),
    lang: currentLocale,
  })
}

export const useAiConsent = () => useSyncExternalStore(aiConsentStore.subscribe, aiConsentStore.snapshot)

const labels = { zh: ['未同意', '已同意'], en: ['Not agreed', 'Agreed'] } as const

/**
 * The flag picks the index: accepted in `en` gives `labels.en[1]`, "Agreed".
 */
export const aiConsentLabel = ({ accepted }: Pick<AiConsentSnapshot, 'accepted'>, locale = currentLocale()) =>
  labels[locale][accepted ? 1 : 0]
