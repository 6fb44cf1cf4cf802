/*
 * Draws the list of settings: the account card, then rows for looks and language, privacy and the
 * account itself. A row does one of three things: it opens a sheet over this list, opens a legal
 * page outside the app, or calls back to the parent, which owns the subpages and signing out. The
 * current values beside the rows come from hooks, so a choice made in a sheet shows up here
 * without being passed back.
 */
import { useState } from 'react'
import { aiConsentLabel, useAiConsent } from '#account/consent/aiConsent.ts'
import { defaultRelayUrl } from '#account/defaultRelayUrl.ts'
import { legalPageUrl, openExternal } from '#account/legalPages.ts'
import { RelayNodeSwitch } from '#hosts/manage/RelayNodeSwitch.tsx'
import { languageOptions, useLocale, useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Card } from '#ui/kit/Card.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { toggleCompactHeader } from '#ui/kit/toggleCompactHeader.ts'
import { useTheme } from '#ui/theme/themes.ts'
import { themes } from '#ui/theme/themeTable.ts'
import { AccountCard } from './AccountCard.tsx'
import { fontScaleIndex, fontScaleStep, useFontScale } from './fontScale.ts'
import styles from './MeHome.module.css'
import { FontSizeSheet, LanguageSheet, ThemeSheet } from './SettingSheets.tsx'

/**
 * The subpages this list asks its parent for; sheets and legal pages are dealt with here and have
 * no entry.
 */
export type MePage = 'ai-providers' | 'delete-account'

/**
 * The keys are also the values of the sheet state below, so a new sheet needs an entry here and a
 * row that sets its key. Every sheet is drawn with nothing but a close callback.
 */
const sheets = { language: LanguageSheet, theme: ThemeSheet, 'font-size': FontSizeSheet }

interface Props {
  ctl: MultiNodeController
  onOpen: (page: MePage) => void
  onSignOut: () => void
}

export function MeHome({ ctl, onOpen, onSignOut }: Props) {
  const tr = useTr()
  const locale = useLocale()
  const [theme] = useTheme()
  const [fontSize] = useFontScale()
  const consent = useAiConsent()
  // Undefined means that no sheet is open. One value for all of them keeps two sheets from being
  // open together.
  const [sheet, setSheet] = useState<keyof typeof sheets>()
  // Held under a capital letter because JSX takes a lowercase tag for an HTML element.
  const OpenSheet = sheet && sheets[sheet]
  const openLegal = (page: 'privacy' | 'terms') => {
    // The address of the signed-in session comes first, then the relay that is set, then the
    // default. An empty relayUrl falls through to the default as well, so the legal pages can be
    // opened before signing in.
    const base = ctl.httpAuth()?.base ?? (ctl.relayUrl || defaultRelayUrl())
    // The identity may be missing, in which case the regime is passed as undefined.
    openExternal(legalPageUrl(base, page, ctl.identity?.regime, locale))
  }
  return (
    <div className={styles.list} onScroll={(event) => toggleCompactHeader(event.currentTarget)}>
      <PageHeader large title={tr('我的')} actions={<RelayNodeSwitch ctl={ctl} />} />
      <Section>
        <AccountCard ctl={ctl} />
      </Section>
      <Section title={tr('外观与通用')}>
        <Card>
          <Row
            icon="globe"
            title={tr('语言')}
            value={languageOptions.find(({ id }) => id === locale)?.label}
            onClick={() => setSheet('language')}
          />
          <Row
            icon="book"
            title={tr('字体大小')}
            value={tr(fontScaleStep(fontScaleIndex(fontSize)).label)}
            onClick={() => setSheet('font-size')}
          />
          <Row
            icon="contrast"
            title={tr('外观')}
            value={tr(themes.find(({ id }) => id === theme)?.label ?? '深色')}
            onClick={() => setSheet('theme')}
          />
        </Card>
      </Section>
      <Section title={tr('安全与隐私')}>
        <Card>
          <Row
            icon="sparkles"
            title={tr('AI 服务提供方')}
            value={aiConsentLabel(consent, locale)}
            onClick={() => onOpen('ai-providers')}
          />
          <Row icon="file" title={tr('隐私政策')} leads="out" onClick={() => openLegal('privacy')} />
          <Row icon="file" title={tr('用户协议')} leads="out" onClick={() => openLegal('terms')} />
        </Card>
      </Section>
      <Section title={tr('账号操作')}>
        <Card>
          <Row icon="undo" title={tr('退出登录')} leads="nowhere" onClick={onSignOut} />
          <Row icon="trash" title={tr('注销账号')} danger onClick={() => onOpen('delete-account')} />
        </Card>
      </Section>
      {OpenSheet && <OpenSheet close={() => setSheet(undefined)} />}
    </div>
  )
}
