import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { useTr } from '#i18n/locale.ts'
import { ignoreEarlyTaps } from '../gestures/earlyTaps.ts'
import { Button } from '../kit/Button.tsx'
import styles from './confirmDialog.module.css'
import { useTapBeside } from './tapBeside.ts'
import { useDialog } from './useDialog.ts'

/** All texts come translated. */
export interface ConfirmOptions {
  title?: string
  /** Drawn content gets nothing from the app's screens but what it is given here. */
  message: ReactNode
  confirmText?: string
  cancelText?: string
  /** Makes it a notice with one button. */
  hideCancel?: boolean
  /** The action destroys something. */
  danger?: boolean
  /** Ends with what the question is about, such as a chat: the question then closes by itself, with a no. */
  until: AbortSignal
  /** Does what was agreed to while the question still stands; the answer is why that failed, and it can be tried again. */
  act?: () => Promise<string | undefined>
}

/** Whether the app's one confirm dialog is showing; other sheets then leave Escape and Tab to it. */
export let confirmDialogOpen = false

/** Answers the open question with a no, for somebody who is on the way elsewhere. What was agreed to goes on. */
export let refuseOpenQuestion = () => {}

/** What people do when they want something; a question that follows at once is expected. */
const wishes = ['change', 'click', 'keydown', 'keyup', 'popstate', 'submit']

/** Asks the user; false also when another such question is still open. */
export function confirmDialog(options: ConfirmOptions): Promise<boolean> {
  const { until } = options
  if (confirmDialogOpen || until.aborted) return Promise.resolve(false)
  confirmDialogOpen = true
  // After a wait the event is gone, and the user may have turned to something else.
  const unasked = !wishes.includes(window.event?.type ?? '')
  const container = document.createElement('div')
  document.body.append(container)
  const root = createRoot(container)
  return new Promise((resolve) => {
    let settled = false
    const refuse = () => settle(false)
    const settle = (confirmed: boolean) => {
      if (settled) return
      settled = true
      until.removeEventListener('abort', refuse)
      confirmDialogOpen = false
      resolve(confirmed)
      setTimeout(() => {
        root.unmount()
        container.remove()
      })
    }
    until.addEventListener('abort', refuse)
    root.render(<ConfirmCard options={options} unasked={unasked} settle={settle} />)
  })
}

interface CardProps {
  options: ConfirmOptions
  /** It comes by itself, so that the next tap or key may be meant for something else. */
  unasked: boolean
  settle: (confirmed: boolean) => void
}

function ConfirmCard({ options, unasked, settle }: CardProps) {
  const tr = useTr()
  const card = useRef<HTMLDivElement>(null)
  const first = useRef<HTMLButtonElement>(null)
  const [acting, setActing] = useState({ busy: false, error: '' })
  const refuse = () => {
    if (!acting.busy) settle(false)
  }
  useDialog(card, refuse, { kind: 'sheet', first })
  useLayoutEffect(() => {
    refuseOpenQuestion = refuse
  })

  const { title, message, confirmText, cancelText, hideCancel, danger, act } = options
  const confirm = async () => {
    if (!act) return settle(true)
    setActing({ busy: true, error: '' })
    const error = await act()
    if (error === undefined) settle(true)
    else setActing({ busy: false, error })
  }
  const cancelFirst = (danger || unasked) && !hideCancel
  return (
    <div
      ref={unasked ? ignoreEarlyTaps : undefined}
      className={styles.backdrop}
      data-preserve-page-chrome
      {...useTapBeside(refuse)}
    >
      <div
        ref={card}
        role="alertdialog"
        aria-modal="true"
        aria-labelledby={title ? 'confirm-title' : 'confirm-message'}
        aria-describedby={title ? 'confirm-message' : undefined}
        tabIndex={-1}
        className={styles.card}
      >
        {title && (
          <h2 id="confirm-title" className={styles.title}>
            {title}
          </h2>
        )}
        <div id="confirm-message" className={styles.message}>
          {message}
        </div>
        {acting.error && (
          <div role="alert" className={styles.error}>
            {acting.error}
          </div>
        )}
        <div className={styles.actions}>
          {!hideCancel && (
            <Button ref={cancelFirst ? first : undefined} onClick={refuse}>
              {cancelText ?? tr('取消')}
            </Button>
          )}
          <Button
            ref={cancelFirst ? undefined : first}
            kind={danger ? 'danger' : 'primary'}
            busy={acting.busy}
            onClick={() => void confirm()}
          >
            {confirmText ?? tr('确定')}
          </Button>
        </div>
      </div>
    </div>
  )
}
