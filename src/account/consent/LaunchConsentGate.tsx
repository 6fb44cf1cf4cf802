/*
 * Keeps the user at the legal terms until they agree. Refusing only turns the card to its declined
 * view, from which the question can be reached again.
 */
import { useState } from 'react'
import { useLocale } from '#i18n/locale.ts'
import { legalConsentVersion } from '#shared/account/identity.ts'
import { useBackHandler } from '#ui/layers/back.ts'
import { legalPageUrl } from '../legalPages.ts'
import { Brand } from '../login/Brand.tsx'
import styles from './LaunchConsentGate.module.css'
import { PrivacyGuideCard } from './PrivacyGuideCard.tsx'
import { storeConsentVersion } from './privacyConsent.ts'

interface Props {
  relayUrl: string
  onAgree: () => void
}

/** Stands before everything else until the user has agreed to what the app does with personal data. */
export function LaunchConsentGate({ relayUrl, onAgree }: Props) {
  const locale = useLocale()
  const [view, setView] = useState<'guide' | 'declined'>('guide')
  // Back leads to the question from either view and counts as handled, so it can't be used to get
  // past the gate.
  useBackHandler(() => {
    setView('guide')
    return true
  })
  return (
    <main className={styles.page}>
      <Brand />
      <PrivacyGuideCard
        key={view}
        view={view}
        pageUrl={(page) => legalPageUrl(relayUrl, page, undefined, locale)}
        onAgree={() => {
          // Stored before `onAgree`, so the version is already written when the parent moves on.
          storeConsentVersion(legalConsentVersion, 'offline')
          onAgree()
        }}
        onDisagree={() => setView('declined')}
        onReview={() => setView('guide')}
      />
    </main>
  )
}
