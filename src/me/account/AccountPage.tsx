/*
 * Draws the signed-in person's card and the rows that lead on to profile, security, AI providers
 * and the privacy policy, with signing out and deletion at the end. Names, phone and consent come
 * from hooks, so the page redraws as they change and holds no state of its own. Rows for inner
 * pages pass a page id to onOpen, while the account actions go to callbacks of the owner.
 */
import { aiConsentLabel, useAiConsent } from '#account/consent/aiConsent.ts'
import { openLegalPage } from '#account/legalPages.ts'
import { useLocale, useTr } from '#i18n/locale.ts'
import { useController } from '#relay/useController.ts'
import { Card } from '#ui/kit/Card.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { CardsPage } from '#ui/panes/CardsPage.tsx'
import { RelayStatus } from '../home/RelayStatus.tsx'
import type { MePageProps } from '../pages.ts'
import { AvatarButton } from '../profile/AvatarButton.tsx'
import { useMyProfile } from '../profile/useMyProfile.ts'
import styles from './AccountPage.module.css'

interface Props extends MePageProps {
  /**
   * Called straight from the row's click, without a question in between. Whoever passes it decides
   * whether to ask first.
   */
  onSignOut: () => void
  /**
   * Only says that deletion was chosen. Nothing is deleted by this page, so the owner has to bring
   * up the confirmation.
   */
  onDelete: () => void
}

/** Who is signed in, and what can be done about that. */
export function AccountPage({ ctl, onOpen, onBack, onSignOut, onDelete }: Props) {
  const tr = useTr()
  const locale = useLocale()
  const consent = useAiConsent()
  const { username, name } = useMyProfile(ctl)
  // Stays undefined until the controller has authMethods, and the security row then has no value
  // to show. The number comes already masked.
  const phone = useController(ctl, ({ authMethods }) => authMethods?.phoneMasked)
  return (
    <CardsPage title={tr('个人账号')} onBack={onBack}>
      <Section>
        <Card>
          <div className={styles.person}>
            <AvatarButton ctl={ctl} />
            <div className={styles.names}>
              <p className={styles.name}>{name || tr('未登录')}</p>
              <p className={styles.line}>
                {tr('账号')}: {username || '-'}
              </p>
              <RelayStatus ctl={ctl} />
            </div>
          </div>
        </Card>
      </Section>
      <Section title={tr('个人资料')}>
        <Card>
          <Row
            icon="pencil"
            title={tr('头像与资料')}
            value={tr('昵称 · 签名')}
            onClick={() => onOpen('profile')}
          />
        </Card>
      </Section>
      <Section title={tr('安全与隐私')}>
        <Card>
          <Row icon="settings" title={tr('账号与安全')} value={phone} onClick={() => onOpen('security')} />
          <Row
            icon="sparkles"
            title={tr('AI 服务提供方')}
            value={aiConsentLabel(consent, locale)}
            onClick={() => onOpen('ai-providers')}
          />
          <Row icon="file" title={tr('隐私政策')} leads="out" onClick={() => openLegalPage(ctl, 'privacy')} />
        </Card>
      </Section>
      <Section title={tr('账号操作')}>
        <Card>
          <Row icon="undo" title={tr('退出登录')} leads="nowhere" onClick={onSignOut} />
          <Row icon="trash" title={tr('注销账号')} danger onClick={onDelete} />
        </Card>
        <p className={styles.note}>{tr('注销需要原二次确认与身份校验。')}</p>
      </Section>
    </CardsPage>
  )
}
