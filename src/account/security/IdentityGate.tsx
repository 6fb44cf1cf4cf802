/*
 * Lays a modal dialog over the app for as long as the gate hook reports it open. The user can bind
 * a phone number, delete the account or sign out. Binding hands the resulting identity to the
 * hook, which decides whether the gate still stands; the other two ways leave through the caller's
 * callbacks. Escape is kept from closing the dialog or reaching the app beneath.
 */
import { useEffect, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useIosKeyboardScroll } from '#ui/keyboard/focusedField.ts'
import { Button } from '#ui/kit/Button.tsx'
import { confirmDialogOpen } from '#ui/layers/confirmDialog.tsx'
import { useDialog } from '#ui/layers/useDialog.ts'
import { AccountDeletionForm } from './AccountDeletionForm.tsx'
import { AccountDeletion, type DeletedAccount } from './accountDeletion.ts'
import styles from './IdentityGate.module.css'
import { PhoneBindingForm, usePhoneBinding } from './PhoneBindingForm.tsx'
import { useIdentityGate } from './useIdentityGate.ts'

interface Props {
  ctl: MultiNodeController
  onLogout: () => void
  onDeleted: (deleted: DeletedAccount) => void
}

/** Covers the app while the account must bind a phone number. Nothing but that, or leaving, opens it. */
export function IdentityGate({ ctl, ...ways }: Props) {
  const gate = useIdentityGate(ctl)
  // Gate is a component of its own so that its state and key listener exist only while the gate is
  // open, and start afresh the next time.
  return gate.open && <Gate ctl={ctl} gate={gate} {...ways} />
}

function Gate({ ctl, gate, onLogout, onDeleted }: Props & { gate: ReturnType<typeof useIdentityGate> }) {
  const tr = useTr()
  const dialog = useRef<HTMLDivElement>(null)
  const [view, setView] = useState<'bind' | 'delete'>('bind')
  // Kept here and not in the deletion view, so that going back to the binding and returning
  // doesn't lose what was typed.
  const [deletion] = useState(() => new AccountDeletion(ctl, onDeleted))
  const { reason, subAccount, bound } = gate
  // The identity can be missing from the result, for instance when the number turns out to be
  // bound already, so bound has to cope with undefined.
  const binding = usePhoneBinding(ctl, 'bind', (result) => void bound(result.identity))
  useDialog(dialog, () => setView('bind'), { onEscape: () => {} })
  useIosKeyboardScroll(`.${styles.gate}`)
  // Each change of view starts at the top, with the focus on the dialog itself. The element can
  // take it only because of its tabIndex of -1.
  useEffect(() => {
    dialog.current?.scrollTo(0, 0)
    dialog.current?.focus()
  }, [view])
  useEffect(() => {
    const swallow = (event: KeyboardEvent) => {
      // confirmDialogOpen is a live import, read anew at each key press. While a confirmation is
      // open above the gate, Escape is let through to it.
      if (event.key !== 'Escape' || confirmDialogOpen) return
      event.preventDefault()
      event.stopPropagation()
    }
    // Capturing on the document comes before the handlers of the elements below, so stopping the
    // event here keeps it from them. The removal needs the same `true`, or the listener would
    // stay.
    document.addEventListener('keydown', swallow, true)
    return () => document.removeEventListener('keydown', swallow, true)
  }, [])

  return (
    <div
      ref={dialog}
      role="dialog"
      aria-modal="true"
      aria-labelledby="identity-gate"
      tabIndex={-1}
      className={styles.gate}
    >
      <div className={styles.column}>
        <h1 id="identity-gate" className={styles.title}>
          {tr(view === 'delete' ? '注销账号' : subAccount ? '请验证你自己的手机号' : '验证一次手机号')}
        </h1>
        {view === 'bind' ? (
          <>
            <p className={styles.reason}>
              {reason || tr('根据法规，中国大陆用户需要绑定手机号后才能使用 AI 和发消息。')}
            </p>
            {subAccount && <p className={styles.reason}>{tr('每位成员用自己的手机号验证一次。')}</p>}
            <PhoneBindingForm binding={binding} />
          </>
        ) : (
          <AccountDeletionForm
            ctl={ctl}
            form={deletion}
            wording="gate"
            onCancel={() => setView('bind')}
            onRelogin={onLogout}
          />
        )}
        <footer className={styles.footer}>
          <Button kind="text" size="small" onClick={onLogout}>
            {tr('退出登录')}
          </Button>
          ·
          <Button kind="text" size="small" onClick={() => setView('delete')}>
            {tr('注销账号')}
          </Button>
        </footer>
      </div>
    </div>
  )
}
