import { type ReactNode, useId } from 'react'
import { useTr } from '#i18n/locale.ts'
import { useBackHandlerWhen } from '../back.ts'
import { IconButton } from '../kit/IconButton.tsx'
import styles from './Sheet.module.css'
import { SheetBackdrop } from './SheetBackdrop.tsx'

type Props = {
  close: () => void
  zIndex?: number
  /** It comes by itself, so taps that were under way aren't meant for it. */
  unasked?: boolean
  /** Buttons below the content, side by side: the secondary one first. */
  actions?: ReactNode
  children: ReactNode
} & (
  | { title: string; label?: never }
  /** Without a head the sheet has a name only, and Back goes to the screen that opened it. */
  | { label: string; title?: never }
)

/** A panel at the bottom edge. Mounted it is open; Back, Escape, a tap beside it and its button close it. */
export function Sheet({ title, label, close, zIndex, unasked, actions, children }: Props) {
  const tr = useTr()
  const id = useId()
  useBackHandlerWhen(title !== undefined, () => {
    close()
    return true
  })
  return (
    <SheetBackdrop close={close} zIndex={zIndex} unasked={unasked}>
      <div
        role="dialog"
        aria-modal="true"
        aria-label={label}
        aria-labelledby={title === undefined ? undefined : id}
        tabIndex={-1}
        className={styles.sheet}
      >
        <div className={styles.grabber} />
        {title !== undefined && (
          <div className={styles.head}>
            <h2 id={id} className={styles.title}>
              {title}
            </h2>
            <IconButton icon="close" label={tr('关闭')} onClick={close} />
          </div>
        )}
        <div className={styles.body}>{children}</div>
        {actions && <div className={styles.actions}>{actions}</div>}
      </div>
    </SheetBackdrop>
  )
}
