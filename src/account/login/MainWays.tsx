/*
 * Draws the main page of signing in, in one of two layouts that `isPhoneFirst` picks from the
 * relay's options. Both layouts subscribe to the one `SignIn` store and change it through its
 * methods, so a click shows up again as a new snapshot. Switching tabs, or between signing in and
 * registering, ends what was under way, clears the error and takes back the consent to the terms.
 * Both reach the reset of a forgotten password through the same button.
 */
import { type ReactNode, useSyncExternalStore } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { SignInConfig } from '#shared/account/loginConfig.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Segments } from '#ui/kit/Segments.tsx'
import { FormError } from './FormError.tsx'
import { ProviderButton } from './links/ProviderButton.tsx'
import { signInProviders } from './links/signInProviders.ts'
import { PasswordForm } from './password/PasswordForm.tsx'
import type { SignIn } from './SignIn.ts'
import styles from './signInForms.module.css'
import { SmsCodePanel } from './sms/SmsCodePanel.tsx'

interface Props {
  signIn: SignIn
  options: SignInConfig
  /**
   * Shown where the form's error has its place: above the SMS panel on the phone tab, otherwise
   * handed to `PasswordForm` as its error.
   */
  refusal: ReactNode
}

/** The ways in that the relay offers at this place. */
export const MainWays = (props: Props) =>
  props.signIn.isPhoneFirst(props.options) ? (
    <PhoneOrPassword {...props} />
  ) : (
    <PasswordOrProvider {...props} />
  )

/**
 * Leads to the phone page with the intent `reset`; once the number is proven there, `mayReset`
 * opens the page for the new password. `show` ends a sign-in under way, so callers disable the
 * button while one runs.
 */
function ForgotPassword({ signIn, disabled }: { signIn: SignIn; disabled: boolean }) {
  const tr = useTr()
  return (
    <Button
      kind="text"
      size="small"
      disabled={disabled}
      onClick={() => signIn.show({ kind: 'phone', intent: 'reset' })}
    >
      {tr('忘记密码？')}
    </Button>
  )
}

/** In China a new account always begins with its phone number. */
function PhoneOrPassword({ signIn, refusal }: Props) {
  const tr = useTr()
  const state = useSyncExternalStore(signIn.subscribe, signIn.snapshot)
  // `prefill` is set when a registration was refused until a phone number is proven. Its username
  // is the key of the SMS panel, so React mounts a new panel that starts from those credentials;
  // as long as the key stays the same, the panel keeps its state behind the other tab.
  const { tab, remember, busy, error, phoneNotice, prefill } = state
  return (
    <>
      <div className={styles.switch}>
        <Segments
          label={tr('登录')}
          value={tab}
          onChange={(chosen) => signIn.showTab(chosen)}
          options={[
            { value: 'phone', label: tr('手机号验证码') },
            { value: 'password', label: tr('账号密码') },
          ]}
        />
      </div>
      {tab === 'phone' && refusal}
      {tab === 'phone' && <FormError text={error} />}
      {/* The number and the wait for a code outlast a look at the other tab. */}
      <div hidden={tab !== 'phone'}>
        <SmsCodePanel
          key={prefill?.username}
          intent="signin"
          hidden={tab !== 'phone'}
          focused={phoneNotice !== ''}
          host={signIn.host()}
          notice={phoneNotice}
          prefill={prefill}
          remember={{ value: remember, onChange: signIn.setRemember }}
          busy={busy}
        />
      </div>
      {tab === 'password' && (
        <PasswordForm
          signIn={signIn}
          error={refusal}
          links={
            <>
              <ForgotPassword signIn={signIn} disabled={busy} />
              <Button
                kind="text"
                size="small"
                disabled={busy}
                onClick={() => signIn.showTab('phone', '先验证手机号，再设置账号名和密码')}
              >
                {tr('注册新账号')}
              </Button>
            </>
          }
        />
      )}
    </>
  )
}

function PasswordOrProvider({ signIn, options, refusal }: Props) {
  const tr = useTr()
  const { registering, busy, provider } = useSyncExternalStore(signIn.subscribe, signIn.snapshot)
  const providers = signInProviders(options)
  // `busy` alone isn't enough: while the user is still at Apple or Google just `provider` is set.
  // Either one locks the other ways in, so that two sign-ins can't run side by side.
  const working = busy || provider !== undefined
  // Also decides about the divider: with no provider and no phone sign-in there is nothing below
  // the password form to set apart.
  const offersPhone = options.methods.phone
  return (
    <>
      <div className={styles.switch}>
        <Segments
          label={tr('账号')}
          value={registering ? 'register' : 'login'}
          onChange={(chosen) => signIn.setRegistering(chosen === 'register')}
          options={[
            { value: 'login', label: tr('登录') },
            { value: 'register', label: tr('注册') },
          ]}
        />
      </div>
      <PasswordForm
        signIn={signIn}
        error={refusal}
        links={!registering && <ForgotPassword signIn={signIn} disabled={working} />}
      />
      {(providers.length > 0 || offersPhone) && <p className={styles.or}>{tr('或')}</p>}
      <div className={styles.choices}>
        {providers.map((name) => (
          <ProviderButton
            key={name}
            provider={name}
            busy={provider === name}
            disabled={working}
            label={provider === name && name === 'google' ? tr('等待浏览器完成登录…') : undefined}
            onClick={() => void signIn.signInWith(name)}
          />
        ))}
        {offersPhone && (
          <Button
            icon="phone"
            size="tall"
            wide
            disabled={working}
            onClick={() => signIn.show({ kind: 'phone', intent: 'signin' })}
          >
            {tr('使用手机号继续（+86）')}
          </Button>
        )}
      </div>
    </>
  )
}
