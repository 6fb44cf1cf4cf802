/*
 * Shows how the account can be signed in to and lets the user change that, with the legal
 * documents and the withdrawal of consent below. The methods come from the controller, while
 * ProviderLinks carries out the linking of outside accounts and holds its progress and error.
 * Tasks that need input open as sheets. Those that succeed there end in one common step, which
 * closes the sheets, shows a short note and asks the relay for the current state again.
 */
import { type ReactNode, useEffect, useState } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { useIosKeyboardScroll } from '#ui/keyboard/focusedField.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { useLateWord } from '#ui/layers/lateWord.ts'
import { type Close, Opened, useOver } from '#ui/layers/Over.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { CardsPage } from '#ui/panes/CardsPage.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { openLegalPage } from '../legalPages.ts'
import type { Provider } from '../login/links/signInProviders.ts'
import { refreshStoredCredentials } from '../refreshStoredCredentials.ts'
import styles from './AccountSecurityPage.module.css'
import { PasswordForm } from './PasswordForm.tsx'
import type { PhoneBindingResult } from './PhoneBinding.ts'
import { PhoneBindingSheet, usePhoneBinding } from './PhoneBindingForm.tsx'
import { PhoneUnbindForm } from './PhoneUnbindForm.tsx'
import { ProviderLinks, providerNames } from './ProviderLinks.ts'
import { RecoveryChoices } from './RecoveryChoices.tsx'
import { type SecuritySheet, SignInMethods } from './SignInMethods.tsx'

const noteShownForMs = 3000

const legalPages = [
  ['terms', '《用户协议》'],
  ['privacy', '《隐私政策》'],
  ['personal-info', '《个人信息收集清单》'],
  ['third-parties', '《第三方共享清单》'],
] as const

interface Props {
  ctl: MultiNodeController
  onBack: () => void
  /** Leads to the deletion of the account. */
  onDeleteAccount: () => void
}

/** How the account can be signed in to, and what the user has agreed to. */
export function AccountSecurityPage({ ctl, onBack, onDeleteAccount }: Props) {
  const tr = useTr()
  // Both are undefined until the controller has them. Without methods the page offers a retry
  // instead of the list.
  const { methods, regime } = useController(ctl, ({ authMethods, identity }) => ({
    methods: authMethods,
    regime: identity?.regime,
  }))
  // The initialiser runs once, so one ProviderLinks serves the page for as long as it is mounted
  // and its running state survives every render.
  const [links] = useState(() => new ProviderLinks(ctl))
  const { running, error } = useStore(links)
  const sheets = useOver<SecuritySheet>()
  const confirm = useConfirm()
  // The text is wrapped in an object so that the same words set twice still count as a change. The
  // effect below then starts its three seconds afresh.
  const [note, setNote] = useState<{ text: string }>()
  const order = useLateWord()
  // Reads the hosted account and the provider links side by side. A failure of the first is
  // swallowed, since the page then goes on showing the methods it has, or the retry row when it
  // has none.
  const refresh = () => {
    ctl.fetchHosted().catch(() => {})
    void links.load()
  }
  const done = (text: string) => {
    sheets.clear()
    setNote({ text })
    refresh()
  }
  // Takes over the result of both binding and changing a number. Kinds other than 'verified' and
  // 'changed', such as 'already-bound', are announced as bound.
  const phoneDone = (result: PhoneBindingResult) => {
    const { kind, phoneMasked: phone = '', identity } = result
    // The identity in the reply is put on the controller at once, without waiting for the refresh
    // that done starts. changed() has to follow, since assigning a field by itself tells nobody.
    if (identity) {
      ctl.identity = identity
      ctl.changed()
    }
    const verified = fillPlaceholders(tr('已验证 {phone}（不能用手机号登录）'), { phone })
    done(kind === 'verified' ? verified : tr(kind === 'changed' ? '手机号已更换' : '手机号已绑定'))
  }
  // Both bindings are made here whether or not their sheets are open: they are hooks, and sheetFor
  // is a plain function called while rendering, where hooks have no place.
  const bound = usePhoneBinding(ctl, 'bind', phoneDone)
  const changed = usePhoneBinding(ctl, 'change', phoneDone)
  useIosKeyboardScroll('[role="dialog"]')
  // Loads when the page appears and again whenever the link comes back. refresh is new on every
  // render, so listing it as a dependency would reload each time; the one captured here uses
  // nothing but ctl and links, which are listed.
  useEffect(() => {
    refresh()
    // What onLinkRestored returns becomes the effect's cleanup, so it has to be the function that
    // ends the subscription.
    return ctl.onLinkRestored(refresh)
  }, [ctl, links])
  useEffect(() => {
    if (!note) return
    const timer = setTimeout(() => setNote(undefined), noteShownForMs)
    // A newer note cancels the timer of the one before, which would otherwise remove the new text
    // too early.
    return () => clearTimeout(timer)
  }, [note])

  const named = (text: string, provider: Provider) =>
    fillPlaceholders(tr(text), { provider: providerNames[provider] })
  const bind = async (provider: Provider) => {
    // Linking can be started from the recovery sheet, which would cover the error or the note that
    // the page shows afterwards.
    sheets.clear()
    if (await links.bind(provider)) setNote({ text: named('已绑定 {provider}', provider) })
  }
  const unbind = async (provider: Provider) => {
    const confirmed = await confirm({
      title: named('解绑 {provider}', provider),
      message: named('解绑后不能再用 {provider} 登录这个账号。', provider),
      confirmText: tr('解绑'),
      cancelText: tr('取消'),
      danger: true,
    })
    if (!confirmed) return
    const tell = order(named('解绑 {provider}', provider))
    if (await links.unbind(provider)) return done(named('已解绑 {provider}', provider))
    // The error is read from the snapshot because `error` above belongs to the render in which the
    // user clicked, before the request was made.
    tell(links.snapshot().error)
  }
  // Nothing is sent from here: confirming only leads to the deletion of the account, and closing
  // the dialog leaves everything as it is.
  const withdrawConsent = async () => {
    const confirmed = await confirm({
      title: tr('撤回同意'),
      message: tr(
        '撤回同意后，我们就不能再为你提供登录、聊天和 AI 服务。要撤回，可以注销账号（「我的」页面底部），也可以联系客服处理。',
      ),
      confirmText: tr('去注销账号'),
      cancelText: tr('关闭'),
    })
    if (confirmed) onDeleteAccount()
  }

  const offered = links.offered(regime)
  // Elements for all the sheets are created on each call, but only the one picked by its key gets
  // mounted. The Record type makes the compiler demand an entry for every SecuritySheet.
  const sheetFor = (close: Close): Record<SecuritySheet, ReactNode> => ({
    'bind-phone': <PhoneBindingSheet binding={bound} close={close} />,
    'change-phone': <PhoneBindingSheet binding={changed} close={close} />,
    'unbind-phone': <PhoneUnbindForm ctl={ctl} onDone={() => done(tr('手机号已解绑'))} close={close} />,
    password: (
      <PasswordForm
        ctl={ctl}
        requireCurrent={methods?.hasPassword ?? true}
        onDone={async (credentials) => {
          // A failed reconnection rejects here, so done is skipped and the sheet stays open.
          // PasswordChange catches the error and tells the user that the password was changed all
          // the same.
          await refreshStoredCredentials(ctl, credentials)
          done(tr('密码已更新。'))
        }}
        close={close}
      />
    ),
    recovery: (
      <Sheet title={tr('添加找回方式')} close={close}>
        <RecoveryChoices
          offered={offered}
          busy={running !== undefined}
          onBind={(provider) => void bind(provider)}
          onBindPhone={() => sheets.open('bind-phone')}
        />
      </Sheet>
    ),
  })
  return (
    <CardsPage title={tr('账号与安全')} onBack={onBack}>
      <Section title={tr('登录方式')}>
        {methods ? (
          <SignInMethods
            methods={methods}
            overseas={regime === 'overseas'}
            offered={offered}
            running={running}
            onOpen={sheets.open}
            onBind={(provider) => void bind(provider)}
            onUnbind={(provider) => void unbind(provider)}
          />
        ) : (
          <Card>
            <Row
              title={tr('暂时读不到账号的登录方式（服务器版本较旧，或网络不通）。')}
              action={
                <span className={styles.retry}>
                  <Button size="small" onClick={refresh}>
                    {tr('重试')}
                  </Button>
                </span>
              }
            />
          </Card>
        )}
        {error && (
          <div className={styles.notice}>
            <Notice tone="danger">{error}</Notice>
          </div>
        )}
      </Section>
      <Section title={tr('关于与隐私')}>
        <Card>
          {legalPages.map(([page, label]) => (
            <Row
              key={page}
              icon="file"
              title={tr(label)}
              leads="out"
              onClick={() => openLegalPage(ctl, page)}
            />
          ))}
          <Row icon="undo" title={tr('撤回同意')} onClick={() => void withdrawConsent()} />
        </Card>
        {note && (
          <div className={styles.notice}>
            <Notice tone="success">{note.text}</Notice>
          </div>
        )}
      </Section>
      <Opened over={sheets}>{(sheet, close) => sheetFor(close)[sheet]}</Opened>
    </CardsPage>
  )
}
