/*
 * Draws the privacy guide for two callers: the gate at launch, which also uses the declined view,
 * and the guide for signed-in users, which stays on the question and passes `busy` and `error`.
 * The card keeps no answer itself; it hands each choice to the caller's callbacks.
 */
import { useRef } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import { exitApp } from '#platform/appLifecycle.ts'
import { isIos } from '#platform/native.ts'
import { Button } from '#ui/kit/Button.tsx'
import { useDialog } from '#ui/layers/useDialog.ts'
import type { LegalPage } from '../legalPages.ts'
import styles from './PrivacyGuideCard.module.css'

/**
 * Undefined when the caller knows no address; the link is then drawn without an `href`.
 */
type PageUrl = (page: LegalPage) => string | undefined

/**
 * `before` is used in English alone, giving "A, B, C and D for details." In Chinese the bracketed
 * titles follow each other directly, closed by a full stop.
 */
const links: readonly { page: LegalPage; label: string; before: string }[] = [
  { page: 'terms', label: '《用户协议》', before: '' },
  { page: 'privacy', label: '《隐私政策》', before: ', ' },
  { page: 'personal-info', label: '《个人信息收集清单》', before: ', ' },
  { page: 'third-parties', label: '《第三方共享清单》', before: ' and ' },
]

/** What the app does with personal data, and where to read all of it. */
function PrivacyGuideBody({ pageUrl }: { pageUrl: PageUrl }) {
  const tr = useTr()
  const english = useLocale() === 'en'
  return (
    <p>
      {tr(
        '为了让你登录、聊天和使用 AI，我们会处理你的账号信息、手机号（中国大陆用户）、设备信息和你发送的内容。你同意之前，我们不会收集这些信息。详细内容请看',
      )}
      {links.map(({ page, label, before }) => (
        <span key={page}>
          {english && before}
          <a href={pageUrl(page)} target="_blank" rel="noopener">
            {tr(label)}
          </a>
        </span>
      ))}
      {english ? ' for details.' : '。'}
    </p>
  )
}

interface Props {
  /** The question, or what a refusal means. */
  view: 'guide' | 'declined'
  /**
   * Locks the refusal and marks the agreement as busy, so a second answer can't be started while
   * one is on its way.
   */
  busy?: boolean
  error?: string
  pageUrl: PageUrl
  onAgree: () => void
  /**
   * The caller decides what a refusal leads to: the gate switches to the declined view, the
   * signed-in guide sends it to the relay.
   */
  onDisagree: () => void
  /** Back to the question. */
  onReview?: () => void
}

export function PrivacyGuideCard(props: Props) {
  const { view, busy = false, error, pageUrl, onAgree, onDisagree, onReview } = props
  const tr = useTr()
  const card = useRef<HTMLDivElement>(null)
  // The close action is empty because the dialog must not vanish without an answer, and back is
  // left to the handlers that both callers register.
  useDialog(card, () => {}, { leavesBack: true })
  const declined = view === 'declined'
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: both roles may be modal.
    <div
      ref={card}
      role={declined ? 'alertdialog' : 'dialog'}
      aria-modal="true"
      aria-labelledby="privacy-guide"
      tabIndex={-1}
      className={styles.card}
    >
      <h2 id="privacy-guide" className={styles.title}>
        {tr('个人信息保护指引')}
      </h2>
      <div className={styles.text}>
        {declined ? (
          <p>
            {isIos ? tr('需要你同意后才能继续使用') : tr('不同意的话，Pemberlo 没法为你提供登录和聊天服务。')}
          </p>
        ) : (
          <PrivacyGuideBody pageUrl={pageUrl} />
        )}
        {error && (
          <p className={styles.error} role="alert">
            {error}
          </p>
        )}
      </div>
      <div className={styles.actions}>
        {declined ? (
          <>
            {!isIos && <Button onClick={() => void exitApp()}>{tr('退出应用')}</Button>}
            <Button kind="primary" onClick={onReview}>
              {tr(isIos ? '再看一遍' : '再看看')}
            </Button>
          </>
        ) : (
          <>
            <Button disabled={busy} onClick={onDisagree}>
              {tr('不同意')}
            </Button>
            <Button kind="primary" busy={busy} onClick={onAgree}>
              {tr('同意')}
            </Button>
          </>
        )}
      </div>
    </div>
  )
}
