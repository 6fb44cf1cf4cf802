/*
 * Offers a button for each provider that can be linked, followed by one for a mainland phone
 * number. It keeps no state and reports each choice through a callback; with nothing offered, the
 * phone button remains.
 */
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import type { Provider } from '../login/links/signInProviders.ts'
import styles from '../login/signInForms.module.css'
import { providerNames } from './ProviderLinks.ts'

interface Props {
  offered: readonly Provider[]
  /**
   * Holds back the provider buttons only; the phone button stays usable.
   */
  busy: boolean
  onBind: (provider: Provider) => void
  onBindPhone: () => void
}

/** Ways to get back into the account. */
export function RecoveryChoices({ offered, busy, onBind, onBindPhone }: Props) {
  const tr = useTr()
  return (
    <div className={styles.choices}>
      <p>{tr('忘记密码也能找回，换设备一键登录')}</p>
      {offered.map((provider) => (
        <Button key={provider} size="tall" wide disabled={busy} onClick={() => onBind(provider)}>
          {fillPlaceholders(tr('绑定 {provider}'), { provider: providerNames[provider] })}
        </Button>
      ))}
      <Button size="tall" wide onClick={onBindPhone}>
        {tr('绑定中国大陆手机号（+86）')}
      </Button>
    </div>
  )
}
