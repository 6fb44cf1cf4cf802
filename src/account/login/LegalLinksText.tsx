/*
 * Builds the consent sentence from translated pieces around two buttons, since the links must be
 * clickable in the middle of the text.
 */
import { useLocale, useTr } from '#i18n/locale.ts'
import styles from './LegalLinksText.module.css'

export type OpenLegal = (page: 'terms' | 'privacy') => void

interface Props {
  /** Beside a checkbox, or as a question of its own. */
  lead: 'line' | 'ask'
  openLegal: OpenLegal
}

export function LegalLinksText({ lead, openLegal }: Props) {
  const tr = useTr()
  // On the checkbox line, Chinese sets the two titles side by side without a joining word, while
  // English needs one. The question has the word in both languages, and a full stop of its own.
  const english = useLocale() === 'en'
  const asks = lead === 'ask'
  return (
    <>
      {tr(asks ? '继续前，请阅读并同意' : '我已阅读并同意')}
      <button type="button" className={styles.link} onClick={() => openLegal('terms')}>
        {tr('《用户协议》')}
      </button>
      {(asks || english) && tr('和')}
      <button type="button" className={styles.link} onClick={() => openLegal('privacy')}>
        {tr('《隐私政策》')}
      </button>
      {asks && (english ? '.' : '。')}
    </>
  )
}
