/*
 * Asks the user in a dialog whether the app may recognise them, and reports the choice as a
 * boolean. It keeps no state: the run shows it while a login waits and takes it away with the
 * answer. The callback given to `useDialog` answers with a refusal, so leaving the question
 * undecided never grants anything.
 */
import { type RefObject, useId, useRef } from 'react'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Button } from '#ui/kit/Button.tsx'
import { useDialog } from '#ui/layers/useDialog.ts'
import { useMiniAppText } from '../miniAppText.ts'
import styles from './LoginQuestion.module.css'

interface Props {
  /** The whole screen of the run: whoever is asked again and again can still close the app. */
  screen: RefObject<HTMLElement | null>
  answer: (isAllowed: boolean) => void
}

/** The app wants to know who uses it. */
export function LoginQuestion({ screen, answer }: Props) {
  const tr = useMiniAppText()
  const id = useId()
  // Belongs to the refusing button, so the dialog's `first` element is never the one that grants
  // access.
  const first = useRef<HTMLButtonElement>(null)
  useDialog(screen, () => answer(false), { kind: 'sheet', first })
  return (
    <div className={styles.backdrop}>
      <div ref={ignoreEarlyTaps} role="dialog" aria-labelledby={id} className={styles.card}>
        <h2 id={id} className={styles.title}>
          {tr('允许它识别你的身份？')}
        </h2>
        <p>{tr('它会拿到一个只对这个小程序有效的编号，用来认出你下次还是同一个人。')}</p>
        <p>{tr('它拿不到你的 Pemberlo 账号、昵称和头像；在别的小程序里你是另一个编号。')}</p>
        <div className={styles.actions}>
          <Button ref={first} onClick={() => answer(false)}>
            {tr('不允许')}
          </Button>
          <Button kind="primary" onClick={() => answer(true)}>
            {tr('允许')}
          </Button>
        </div>
      </div>
    </div>
  )
}
