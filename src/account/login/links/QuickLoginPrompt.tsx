/*
 * Offers Apple or Google in a sheet while the controller's identity suggests a quicker sign-in.
 * The suggestion makes the form load the sign-in options, and signInProviders turns these into
 * buttons; until they are there, the list is empty and nothing shows. QuickLogin holds the running
 * action and the error, and its closed flag ends the offer after a successful binding, a
 * postponement or a dismissal.
 */
import { useEffect, useState, useSyncExternalStore } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Button } from '#ui/kit/Button.tsx'
import { useDismissal } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { FormError } from '../FormError.tsx'
import styles from '../signInForms.module.css'
import { ProviderButton } from './ProviderButton.tsx'
import { QuickLogin } from './QuickLogin.ts'
import { type Provider, signInProviders } from './signInProviders.ts'

interface Props {
  ctl: MultiNodeController
  platform?: string
  appleSupported?: boolean
}

/**
 * The flag is undefined as long as there is no identity, and that counts as no. Without a provider
 * the sheet would have nothing to offer.
 */
const shouldSuggestQuickLogin = (suggested: boolean | undefined, providers: readonly Provider[]) =>
  suggested === true && providers.length > 0

/** Offers to add Apple or Google to an account that the relay says had better have one. */
export function QuickLoginPrompt({ ctl, platform, appleSupported }: Props) {
  const tr = useTr()
  const suggested = useController(ctl, (ctl) => ctl.identity?.suggestQuickLogin)
  const [form] = useState(() => new QuickLogin(ctl))
  const { options, running, error, closed } = useSyncExternalStore(form.subscribe, form.snapshot)
  useEffect(() => {
    // Options are fetched only for an account with the suggestion, so others cost no request.
    if (suggested) void form.load()
  }, [form, suggested])

  // Unlike later, form.dismiss tells the relay nothing, and it has no effect while an action is
  // running.
  const dismiss = useDismissal(form.dismiss)
  const providers = options ? signInProviders(options, platform, appleSupported) : []
  if (closed || !shouldSuggestQuickLogin(suggested, providers)) return null
  return (
    <Sheet title={tr('添加快捷登录')} close={dismiss}>
      <p className={styles.lead}>{tr('忘记密码也能找回，换设备一键登录')}</p>
      <div className={styles.choices}>
        {providers.map((provider) => (
          <ProviderButton
            key={provider}
            provider={provider}
            busy={running === provider}
            disabled={running !== undefined}
            onClick={() => void form.add(provider)}
          />
        ))}
        <FormError text={error} />
        <Button
          kind="text"
          size="tall"
          wide
          disabled={running !== undefined && running !== 'later'}
          busy={running === 'later'}
          onClick={() => void form.later()}
        >
          {tr(running === 'later' ? '处理中…' : '以后再说')}
        </Button>
      </div>
    </Sheet>
  )
}
