/*
 * Puts a consent prompt to the user in a sheet and reports the answer through `onAnswer`. The left
 * button, the sheet's own closing and the back action all run the same `decline`, so leaving
 * without an answer counts as false, and just the primary button reports true. The privacy link
 * gives no answer; it is left out when `onPrivacy` is missing.
 */
import { useLocale, useTr } from '#i18n/locale.ts'
import type { AiConsentPrompt } from '#shared/account/AiConsentStore.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { useBackHandler } from '#ui/layers/back.ts'
import { useDismissal } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import styles from './AiConsent.module.css'

interface Props {
  prompt: AiConsentPrompt
  onAnswer: (agreed: boolean) => void
  onPrivacy?: () => void
}

export function AiConsentSheet({ prompt, onAnswer, onPrivacy }: Props) {
  const tr = useTr()
  const english = useLocale() === 'en'
  const decline = useDismissal(() => onAnswer(false))
  // Returning true marks the back press as handled, so it declines the question and does nothing
  // further.
  useBackHandler(() => {
    decline()
    return true
  })
  return (
    <Sheet
      label={prompt.title}
      unasked
      close={decline}
      actions={
        <>
          <Button size="tall" onClick={decline}>
            {prompt.notNow}
          </Button>
          <Button kind="primary" size="tall" onClick={() => onAnswer(true)}>
            {prompt.agree}
          </Button>
        </>
      }
    >
      <h2 className={styles.title}>
        <Icon name="sparkles" size={20} full />
        {prompt.title}
      </h2>
      <p className={styles.body}>{prompt.body}</p>
      {onPrivacy && (
        <p className={styles.more}>
          {tr('详见')}
          <button type="button" className={styles.link} onClick={onPrivacy}>
            {english ? 'Privacy Policy' : '《隐私政策》'}
          </button>
          {tr('；以后可以在「我的 → AI 服务提供方」里查看或撤回。')}
        </p>
      )}
    </Sheet>
  )
}
