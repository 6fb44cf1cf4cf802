/*
 * Shows the sign-in screen around a SignIn object that holds the current page and its state. The
 * configuration loaded for the relay is handed to that object once it is ready, and an inner
 * component picks the form by the kind of page. Consent, focus, the back action and a new attempt
 * after a lost network are tied to the same state by effects and hooks here.
 */
import { type ReactNode, useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { geoAttribution } from '#shared/account/loginConfig.ts'
import { useIosKeyboardScroll } from '#ui/keyboard/focusedField.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { useBackHandlerWhen } from '#ui/layers/back.ts'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { Fetched, FetchedScreen } from '#ui/panes/Fetched.tsx'
import { tellNews } from '#ui/tellNews.ts'
import { defaultRelayUrl } from '../defaultRelayUrl.ts'
import { storedSession } from '../storedSession.ts'
import { Brand } from './Brand.tsx'
import { FormError } from './FormError.tsx'
import styles from './LoginScreen.module.css'
import { MainWays } from './MainWays.tsx'
import { ResetPasswordForm } from './password/ResetPasswordForm.tsx'
import { SignIn } from './SignIn.ts'
import forms from './signInForms.module.css'
import { SmsCodePanel } from './sms/SmsCodePanel.tsx'
import { useLoginConfig } from './useLoginConfig.ts'

// Only after a sign-in with Apple.
const linkCompletionPanel = new FetchedScreen(
  async () => (await import('./links/LinkCompletionPanel.tsx')).LinkCompletionPanel,
)

interface Props {
  /** The app's controller, which may still be on its way: signing in is the first to need it. */
  controller: () => Promise<MultiNodeController>
  /** A computer has turned this phone away. */
  denied: boolean
  /**
   * Passed through tr when drawn, as a warning above the forms.
   */
  notice?: string
  overlay?: ReactNode
}

/** Signing in and up. It never navigates: the shell shows the app as soon as the controller connects. */
export function LoginScreen({ controller, denied, notice, overlay }: Props) {
  const tr = useTr()
  // Worked out at the first render only, so the relay stays the same for as long as the screen is
  // mounted, even if the stored session changes.
  const [relayUrl] = useState(() => storedSession.url ?? defaultRelayUrl())
  const { config, ready, reload, loader } = useLoginConfig(relayUrl)
  const unavailable = ready && config.source === 'unavailable'
  const confirm = useConfirm()
  // A single SignIn lives as long as the screen. One made on each render would lose the page, the
  // errors and the consent.
  const [signIn] = useState(() => new SignIn({ controller, relayUrl, confirm, options: loader }))
  const { page, registering } = useSyncExternalStore(signIn.subscribe, signIn.snapshot)
  // What open returns is run as the cleanup when the screen goes.
  useEffect(() => signIn.open(), [signIn])
  // Until the loader is ready, config is just the default, which must not be passed on as the
  // relay's answer.
  useEffect(() => {
    if (ready) signIn.optionsArrived(config)
  }, [signIn, ready, config])
  // Consent given under one presentation doesn't carry over to another: the box is cleared
  // whenever the configuration brings a different one, and also on mount.
  useEffect(() => signIn.agreement.reset(), [signIn, config.presentation])
  // Listens for the network's return only while the configuration is unavailable. Once a reload
  // brings another source, the cleanup removes the listener.
  useEffect(() => {
    if (!unavailable) return
    const again = () => void reload()
    window.addEventListener('online', again)
    return () => window.removeEventListener('online', again)
  }, [unavailable, reload])
  const screen = useRef<HTMLElement>(null)
  // When the focused element is removed, the browser falls back to the body, and a keyboard or
  // screen reader user would lose their place. The main element can take the focus because of its
  // tabIndex of -1. If a form has focused a field already, it is left alone.
  useEffect(() => {
    // What had the focus went with the page before.
    if (document.activeElement === document.body) screen.current?.focus()
  }, [page])
  useIosKeyboardScroll(`.${styles.screen}`)
  // Registered only off the main page, where going back means returning to it.
  useBackHandlerWhen(page.kind !== 'main', () => {
    signIn.show({ kind: 'main' })
    return true
  })

  // Stays empty unless a computer refused, and FormError draws nothing for an empty text.
  const refusal = denied ? '电脑端拒绝了此设备的连接请求。' : ''
  return (
    <>
      {overlay}
      <main ref={screen} tabIndex={-1} className={styles.screen}>
        <div className={styles.column}>
          <Brand />
          {notice && (
            <div className={styles.notice}>
              <Notice tone="warning">{tr(notice)}</Notice>
            </div>
          )}
          {unavailable && (
            <p ref={tellNews} className={styles.unavailable} role="status">
              {tr('暂时连不上服务器，先显示账号密码和手机号登录')}
              {config.error && `（${config.error}）`}
            </p>
          )}
          <SignInPage signIn={signIn} options={config} refusal={<FormError text={refusal} />} />
          <footer className={styles.footer}>
            {tr('用与桌面端相同的账号密码。手机与电脑之间的数据经中继转发时是加密传输的。')}
            {!registering && tr('同一账号的设备会自动配对，不用在电脑上点任何确认。')}
            {ready && config.showAttribution && (
              <a href={geoAttribution.url} target="_blank" rel="noreferrer">
                {geoAttribution.text}
              </a>
            )}
          </footer>
        </div>
      </main>
    </>
  )
}

interface PageProps {
  signIn: SignIn
  /**
   * Taken from the props of MainWays, so the two can't drift apart.
   */
  options: Parameters<typeof MainWays>[0]['options']
  refusal: ReactNode
}

/**
 * Picks the form for the current page. It subscribes to the SignIn object itself, so it follows
 * busy, error and remember directly. The refusal appears on the main page only.
 */
function SignInPage({ signIn, options, refusal }: PageProps) {
  const tr = useTr()
  const state = useSyncExternalStore(signIn.subscribe, signIn.snapshot)
  const { page, error } = state
  // A provider that is set counts as busy too, so the phone and completion forms are held back
  // while a sign-in through it is under way.
  const busy = state.busy || state.provider !== undefined
  const remember = { value: state.remember, onChange: signIn.setRemember }
  const toMain = () => signIn.show({ kind: 'main' })
  switch (page.kind) {
    case 'main':
      return <MainWays signIn={signIn} options={options} refusal={refusal} />
    case 'phone':
      return (
        <>
          <div className={styles.head}>
            <IconButton icon="chevronLeft" label={tr('返回')} onClick={toMain} />
            <h2 className={forms.title}>
              {tr(page.intent === 'reset' ? '忘记密码' : '使用手机号继续（+86）')}
            </h2>
          </div>
          {page.intent === 'reset' && (
            <p className={forms.lead}>{tr('用手机号验证码登录后，直接设置新密码。')}</p>
          )}
          <FormError text={error} />
          <SmsCodePanel
            intent={page.intent}
            focused
            host={signIn.host()}
            notice={page.notice}
            prefill={page.prefill}
            remember={remember}
            busy={busy}
          />
        </>
      )
    // The panel's code is fetched when first needed, with a spinner meanwhile. The page object
    // itself is handed over as the Apple data, and cancelling leads back to the main page.
    case 'complete':
      return (
        <>
          <FormError text={error} />
          <Fetched
            screen={linkCompletionPanel}
            waiting={<Spinner size={24} />}
            apple={page}
            host={signIn.host()}
            remember={remember}
            busy={busy}
            onCancel={toMain}
          />
        </>
      )
    case 'reset-password':
      return <ResetPasswordForm signIn={signIn} username={page.username} />
  }
}
