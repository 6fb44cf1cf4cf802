/*
 * Offers a new account two shortcuts that work differently: the outlook button starts a browser
 * sign-in at once, while the others merely write their providerHint into the form. The sheet's
 * provider list shows that same field, so both stay in step.
 */
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { useStore } from '#ui/useStore.ts'
import { MailAccountTile } from '../icons/MailAccountIconView.tsx'
import type { AccountForm } from './AccountForm.ts'
import { providerChoices, quickProviders } from './providerChoices.ts'
import styles from './QuickProviders.module.css'

/** The usual ways to a mailbox, above the fields of a new account. */
export function QuickProviders({ form }: { form: AccountForm }) {
  const tr = useTr()
  const { isBusy, isWaiting, providerHint } = useStore(form)
  // Picking an icon doesn't disable the buttons: a hint can be written meanwhile, while authorize
  // returns without doing anything.
  const isTaken = isBusy || isWaiting
  // Each entry of quickProviders other than 'qq' must also be a value in providerChoices, for its
  // label is read without a check and a missing one would throw while drawing.
  return (
    <>
      <h3 className={styles.head}>{tr('网页授权')}</h3>
      <button
        type="button"
        className={styles.browser}
        disabled={isTaken}
        data-once
        onClick={() => void form.authorize('outlook')}
      >
        <MailAccountTile providerHint="outlook" />
        <span className={styles.name}>
          Hotmail / Outlook
          <small>{tr('使用浏览器安全授权')}</small>
        </span>
        <Icon name="chevronRight" size={16} />
      </button>
      <h3 className={styles.head}>{tr('或使用授权码')}</h3>
      <div className={styles.providers}>
        {quickProviders.map((provider) => (
          <button
            key={provider}
            type="button"
            className={styles.provider}
            aria-pressed={provider === providerHint}
            disabled={isTaken}
            onClick={() => form.write({ providerHint: provider })}
          >
            <MailAccountTile providerHint={provider} small />
            {provider === 'qq' ? 'QQ' : tr(providerChoices.find(({ value }) => value === provider)!.label)}
          </button>
        ))}
      </div>
    </>
  )
}
