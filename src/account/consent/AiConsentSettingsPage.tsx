/*
 * Draws the settings page about AI: the agreement, the providers with their models, the services,
 * and a link to the list of third parties. The page and its Agreement part each read the consent
 * through useAiConsent and act on it through aiConsentStore, so nothing is passed between them.
 * The page refreshes the store once when it opens, while busy and error belong to Agreement alone.
 */
import { useEffect, useState } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import { openExternal } from '#platform/openExternal.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { aiConsentStore } from '#shared/account/aiConsent.ts'
import { aiConsentBody, aiConsentTextTable, localDateText } from '#shared/account/aiConsentTexts.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { useLateWord } from '#ui/layers/lateWord.ts'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { legalPageUrl } from '../legalPages.ts'
import styles from './AiConsent.module.css'
import { aiConsentLabel, useAiConsent } from './aiConsent.ts'

interface Props {
  ctl: MultiNodeController
  onBack: () => void
}

/** Who gets what the user sends to AI, with the agreement to it. */
export function AiConsentSettingsPage({ ctl, onBack }: Props) {
  const tr = useTr()
  const locale = useLocale()
  const texts = aiConsentTextTable(locale)
  const { server } = useAiConsent()
  const [loading, setLoading] = useState(true)
  useEffect(() => {
    const ended = () => setLoading(false)
    // A failed refresh ends the loading too; otherwise the list would say for ever that it is
    // being read.
    aiConsentStore.refresh().then(ended, ended)
  }, [])

  const listed = (names: readonly string[]) => names.join(locale === 'en' ? ', ' : '、')
  const base = ctl.httpAuth()?.base
  // Empty also while nothing is known of the server; loading then decides whether the card says
  // that it is reading or that there are none.
  const providers = server?.providers ?? []
  // Services are left out when there are none, and the link when the controller has no address to
  // build it from.
  return (
    <div className={styles.page}>
      <PageHeader title={texts.settingsTitle} onBack={onBack} />
      <Section>
        <Agreement />
      </Section>
      <Section title={texts.providersHeading}>
        <Card>
          {providers.map(({ name, models }) => (
            <Row key={name} title={name} note={listed(models)} />
          ))}
          {providers.length === 0 && <Row title={loading ? tr('正在读取…') : texts.noProviders} />}
        </Card>
      </Section>
      {server && server.services.length > 0 && (
        <Section title={texts.servicesHeading}>
          <Card>
            {server.services.map(({ name, features }) => (
              <Row key={name} title={name} note={listed(features.map((feature) => texts.feature[feature]))} />
            ))}
          </Card>
        </Section>
      )}
      {base && (
        <Section>
          <Card>
            <Row
              title={locale === 'en' ? 'Third-Party Sharing' : '《第三方共享清单》'}
              leads="out"
              onClick={() => openExternal(legalPageUrl(base, 'third-parties', ctl.identity?.regime, locale))}
            />
          </Card>
        </Section>
      )}
    </div>
  )
}

function Agreement() {
  const locale = useLocale()
  const texts = aiConsentTextTable(locale)
  const consent = useAiConsent()
  const confirm = useConfirm()
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')
  const order = useLateWord()
  const { accepted, local, server, syncIssue } = consent
  // The time in the local record goes before the server's. With neither, an accepted state shows
  // the general label in place of a date.
  const agreedAt = local?.at ?? server?.acceptedAt

  const agree = async () => {
    setBusy(true)
    // The result isn't read here: the card follows the store, and a syncIssue gets its own line
    // below the state.
    await aiConsentStore.agree('settings')
    setBusy(false)
  }
  const withdraw = async () => {
    const { withdraw: title, withdrawConfirm: message } = texts
    // Asked before anything changes, so a no leaves an earlier error standing.
    if (!(await confirm({ title, message, confirmText: title, danger: true }))) return
    setBusy(true)
    setError('')
    // Taken before the wait and used only on failure. The error line lives in this component and
    // is gone if the user has left the page meanwhile, so the failure is told this way as well.
    const tell = order(texts.settingsTitle)
    const result = await aiConsentStore.withdraw()
    setBusy(false)
    if (result.ok) return
    setError(result.error)
    tell(result.error)
  }
  // An accepted state of false becomes undefined, which leaves data-on off the element; as false
  // it would be written out, and a selector for the bare attribute would still match.
  return (
    <Card>
      <div className={styles.status}>
        <p className={styles.state} data-on={accepted || undefined}>
          {accepted && agreedAt ? texts.acceptedOn(localDateText(agreedAt)) : aiConsentLabel(consent, locale)}
        </p>
        {!accepted && <p>{texts.notAccepted}</p>}
        {accepted && syncIssue && <p>{texts.notSynced(syncIssue)}</p>}
        <p>{aiConsentBody(locale)}</p>
        {error && (
          <p className={styles.error} role="alert">
            {error}
          </p>
        )}
        {accepted ? (
          <Button kind="danger" busy={busy} onClick={() => void withdraw()}>
            {texts.withdraw}
          </Button>
        ) : (
          <Button kind="primary" busy={busy} onClick={() => void agree()}>
            {texts.agree}
          </Button>
        )}
      </div>
    </Card>
  )
}
