/*
 * Draws a card of the account's sign-in methods and the actions each one allows. It keeps no
 * state: the rows follow from `methods`, `overseas` and `offered`, and a click either opens a
 * sheet through `onOpen` or starts linking or unlinking through `onBind` and `onUnbind`. While one
 * such action runs, the buttons of all rows are disabled.
 */
import type { ReactNode } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { nativePlatform } from '#platform/native.ts'
import type { AccountSecurity } from '#shared/account/identity.ts'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Row } from '#ui/kit/Row.tsx'
import type { Provider } from '../login/links/signInProviders.ts'
import { providerNames } from './ProviderLinks.ts'
import styles from './SignInMethods.module.css'

export type SecuritySheet = 'bind-phone' | 'change-phone' | 'unbind-phone' | 'password' | 'recovery'

interface Props {
  methods: AccountSecurity
  /**
   * Decides whether a bound phone number can be taken off and whether the recovery row may appear.
   */
  overseas: boolean
  /** Other services that can be added. */
  offered: readonly Provider[]
  running?: { action: 'bind' | 'unbind'; provider: Provider }
  onOpen: (sheet: SecuritySheet) => void
  onBind: (provider: Provider) => void
  onUnbind: (provider: Provider) => void
}

/** The ways in which the account can be signed in to. */
export function SignInMethods(props: Props) {
  const { methods, overseas, offered, running, onOpen, onBind, onUnbind } = props
  const tr = useTr()
  const { hasPassword, phoneBound, phoneMasked, phoneVerifiedOnly } = methods
  // Keyed by provider, so that both services can go through the same row code below.
  const links = { apple: methods.appleLinked, google: methods.googleLinked }
  // Empty when the relay gave no masked number; a bound phone then reads '已绑定' instead.
  const phone = phoneMasked ?? ''
  // Builds the text button of a row. Labels such as '解绑' occur in several rows, so the method's
  // name is added as a description for screen readers. `running` disables it whichever provider is
  // being worked on.
  const action = (method: string, text: string, onClick: () => void, { danger = false } = {}) => (
    <span className={danger ? styles.danger : undefined}>
      <Button
        kind="text"
        size="small"
        aria-description={tr(method)}
        disabled={running !== undefined}
        onClick={onClick}
      >
        {tr(text)}
      </Button>
    </span>
  )
  // Without a phone number to sign in with, whoever signs out stays out.
  const resetHint =
    phoneBound && !phoneVerifiedOnly ? '忘记密码？退出登录，再点登录页的「忘记密码？」。' : undefined
  // With no password set, the hint tells how to set one. With one, the reset hint shows only if
  // the phone can be used to sign in: a number that is merely verified gives no hint at all.
  const passwordHint = hasPassword
    ? resetHint
    : '设置密码需要刚用 Google 登录过；超过 10 分钟请先用 Google 重新登录一次'
  const linkedText = (provider: Provider) =>
    provider === 'apple' && nativePlatform !== 'ios' ? '已绑定（在 iPhone 上管理）' : '已绑定'
  // `phoneVerifiedOnly` is tested before `phoneBound`, so it wins if both are set, and its row has
  // no actions. A linked provider is listed even when it isn't offered, so that it can still be
  // unlinked. With Apple linked and only Google offered, Apple gets '解绑' and Google gets '绑定'. The
  // recovery row is for an overseas account with neither a bound phone nor a linked provider;
  // having a password doesn't hide it.
  return (
    <Card>
      {phoneVerifiedOnly ? (
        <Method
          icon="phone"
          name={tr('手机号')}
          value={fillPlaceholders(tr('已验证 {phone}（不能用手机号登录）'), { phone })}
        />
      ) : phoneBound ? (
        <Method icon="phone" name={tr('手机号')} value={phone || tr('已绑定')}>
          {action('手机号', '更换', () => onOpen('change-phone'))}
          {overseas && action('手机号', '解绑', () => onOpen('unbind-phone'), { danger: true })}
        </Method>
      ) : (
        <Method icon="phone" name={tr('手机号')} missing={tr('未绑定')}>
          {action('手机号', '去绑定', () => onOpen('bind-phone'))}
        </Method>
      )}
      <Method
        icon="lock"
        name={tr('登录密码')}
        value={tr(hasPassword ? '已设置' : '未设置')}
        hint={passwordHint && tr(passwordHint)}
      >
        {action('登录密码', hasPassword ? '修改' : '设置密码', () => onOpen('password'))}
      </Method>
      {(['apple', 'google'] as const)
        .filter((provider) => links[provider] || offered.includes(provider))
        .map((provider) =>
          links[provider] ? (
            <Method
              key={provider}
              icon="atSign"
              name={providerNames[provider]}
              value={tr(linkedText(provider))}
            >
              {action(providerNames[provider], '解绑', () => onUnbind(provider), { danger: true })}
            </Method>
          ) : (
            <Method key={provider} icon="atSign" name={providerNames[provider]} missing={tr('未绑定')}>
              {action(
                providerNames[provider],
                running?.action === 'bind' && running.provider === provider ? '处理中…' : '绑定',
                () => onBind(provider),
              )}
            </Method>
          ),
        )}
      {overseas && !phoneBound && !links.apple && !links.google && (
        <Method icon="undo" name={tr('找回方式')} missing={tr('未添加')}>
          {action('找回方式', '添加', () => onOpen('recovery'))}
        </Method>
      )}
    </Card>
  )
}

interface MethodProps {
  icon: IconName
  name: string
  value?: string
  /** In place of the value, where there is none yet. */
  missing?: string
  hint?: string | undefined
  /** What can be done about it. */
  children?: ReactNode
}

/**
 * `missing` stands in only when `value` is undefined; an empty string would count as a value and
 * leave the note blank. An empty or absent `hint` draws nothing.
 */
const Method = ({ icon, name, value, missing, hint, children }: MethodProps) => (
  <Row
    icon={icon}
    title={name}
    note={
      <>
        {value ?? <span className={styles.missing}>{missing}</span>}
        {hint && <span className={styles.hint}>{hint}</span>}
      </>
    }
    action={children && <span className={styles.actions}>{children}</span>}
  />
)
