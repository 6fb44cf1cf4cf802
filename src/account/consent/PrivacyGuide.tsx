/*
 * Works out whether the signed-in account still owes an answer to some version of the terms, and
 * covers the app with the card while it does. Both components read one `GuideAnswer`: the outer
 * one takes the version answered last, the inner one progress and error. Agreeing and refusing
 * both settle the question, while a failed request leaves it open.
 */
import { useState, useSyncExternalStore } from 'react'
import { useLocale } from '#i18n/locale.ts'
import { isNativeApp } from '#platform/native.ts'
import type { LoginConfigResult } from '#relay/http/loginConfig.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { useBackHandler } from '#ui/layers/back.ts'
import { legalPageUrl } from '../legalPages.ts'
import { GuideAnswer } from './GuideAnswer.ts'
import styles from './PrivacyGuide.module.css'
import { PrivacyGuideCard } from './PrivacyGuideCard.tsx'
import { consentVersionStored, type PrivacyGuideConsent, privacyGuideConsent } from './privacyConsent.ts'

interface Props {
  ctl: MultiNodeController
  connected: boolean
  /** What the connected relay offers for signing in, once it is known. */
  config: LoginConfigResult | undefined
  native?: boolean
}

/** Asks a signed-in user about terms that the account hasn't answered to yet. Browsers have no such question. */
export function PrivacyGuide({ ctl, connected, config, native = isNativeApp }: Props) {
  const identity = useController(ctl, (ctl) => ctl.identity)
  // Kept in state so that one store, with its `busy` and `answered`, lasts across renders.
  const [answer] = useState(() => new GuideAnswer(ctl))
  const { answered } = useSyncExternalStore(answer.subscribe, answer.snapshot)
  const consent = native && connected ? privacyGuideConsent(identity, config) : undefined
  // With `v2` open, answering sets `answered` to `v2` and the card goes; a later `v3` matches
  // neither check and is asked about again.
  if (!consent || consent.accepted || consent.version === answered || consentVersionStored(consent.version))
    return null
  return <Guide ctl={ctl} consent={consent} answer={answer} />
}

interface GuideProps {
  ctl: MultiNodeController
  consent: PrivacyGuideConsent
  answer: GuideAnswer
}

function Guide({ ctl, consent, answer }: GuideProps) {
  const { busy, error } = useSyncExternalStore(answer.subscribe, answer.snapshot)
  const locale = useLocale()
  const base = ctl.httpAuth()?.base ?? ctl.relayUrl
  // Swallows back while the card is up, since the question needs an explicit answer.
  useBackHandler(() => true)
  return (
    <div className={styles.backdrop}>
      <PrivacyGuideCard
        view="guide"
        busy={busy}
        error={error}
        pageUrl={(page) => (base ? legalPageUrl(base, page, ctl.identity?.regime, locale) : undefined)}
        onAgree={() => void answer.give(consent, true)}
        onDisagree={() => void answer.give(consent, false)}
      />
    </div>
  )
}
