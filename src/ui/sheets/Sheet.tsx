import { type ReactNode, useId, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { IconButton } from '../kit/IconButton.tsx'
import { askBefore, type LeaveQuestion, useBusyQuestion } from '../layers/leaving.ts'
import styles from './Sheet.module.css'
import { SheetBackdrop } from './SheetBackdrop.tsx'

type Props = {
  close: Close
  /** Asked before the user closes it, and before anything leads away from it: false keeps it open. */
  mayClose?: LeaveQuestion
  /** What Back and Escape do, when that isn't to close it. */
  back?: () => void
  /** Only its buttons and Back close it: a tap beside it is no answer. */
  ignoresTapBeside?: boolean
  zIndex?: number
  /** It comes by itself, so taps that were under way aren't meant for it. */
  unasked?: boolean
  /** Nothing above it is dimmed, for what is done in the sheet shows there. */
  clear?: boolean
  /** A few words behind the title that may change, such as a count. */
  note?: ReactNode
  /** A face or tile before the title. */
  leading?: ReactNode
  /** The title takes more than one line where it has to, as a question does. */
  wrapsTitle?: boolean
  /** A line below the title. */
  subtitle?: string
  /** Buttons below the content, side by side: the secondary one first. */
  actions?: ReactNode
  /** What else stays in sight below the content, such as settings. */
  foot?: ReactNode
  /** Reaches almost to the top, however little is in it. */
  tall?: boolean
  /** What its button does, when that isn't simply to close it. */
  closeLabel?: string
  /** Stands in the head in place of that button, and has one of its own. */
  controls?: ReactNode
  children: ReactNode
} & (
  | { title: string; label?: never }
  /** Without a head the sheet has a name only, and Back goes to the screen that opened it. */
  | { label: string; title?: never }
)

const always = () => true

/** A panel at the bottom edge. Mounted it is open; Back, Escape, a tap beside it and its button close it. */
export function Sheet(props: Props) {
  const { title, wrapsTitle, subtitle, note, label, zIndex, unasked, actions, foot, tall, children } = props
  const { mayClose = always, clear, ignoresTapBeside } = props
  const close = () => askBefore([mayClose], (isFree) => isFree && props.close())
  const { back = close } = props
  const dialog = useRef<HTMLDivElement>(null)
  const hasTrouble = () => Boolean(dialog.current?.querySelector('[role="alert"]'))
  useBusyQuestion(mayClose !== always, mayClose, hasTrouble)
  const tr = useTr()
  const id = useId()
  return (
    <SheetBackdrop
      close={ignoresTapBeside ? () => {} : close}
      back={back}
      leavesBack={title === undefined}
      zIndex={zIndex}
      unasked={unasked}
      clear={clear}
    >
      <div
        ref={dialog}
        role="dialog"
        aria-modal="true"
        aria-label={label}
        aria-labelledby={title === undefined ? undefined : id}
        tabIndex={-1}
        className={styles.sheet}
        data-tall={tall || undefined}
      >
        <div className={styles.grabber} />
        {title !== undefined && (
          <div className={styles.head}>
            {props.leading && <span className={styles.leading}>{props.leading}</span>}
            <div className={styles.titles}>
              <h2 id={id} className={styles.title} dir="auto" data-wraps={wrapsTitle || undefined}>
                {title}
              </h2>
              {subtitle && <p className={styles.subtitle}>{subtitle}</p>}
            </div>
            {note && (
              <span role="status" className={styles.note}>
                {note}
              </span>
            )}
            {props.controls ?? (
              <IconButton icon="close" label={props.closeLabel ?? tr('关闭')} onClick={close} />
            )}
          </div>
        )}
        <div className={styles.body}>{children}</div>
        {actions && <div className={styles.actions}>{actions}</div>}
        {foot && <div className={styles.foot}>{foot}</div>}
      </div>
    </SheetBackdrop>
  )
}
