import type { MouseEvent, PointerEvent, ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { useLongPress } from '#ui/gestures/useLongPress.ts'
import styles from '../message.module.css'

interface Props {
  children: ReactNode
  /** A long press beside the words starts it, as the right mouse button does anywhere. */
  onEdit?: () => void
}

/** What people say, in a bubble at their side. */
export const OwnBubble = ({ children, onEdit }: Props) =>
  onEdit ? (
    <EditableBubble onEdit={onEdit}>{children}</EditableBubble>
  ) : (
    <div className={styles.own}>{children}</div>
  )

/** There a long press selects, so that the words can be quoted. */
const isOnWords = ({ target }: MouseEvent | PointerEvent) =>
  target instanceof Element && target.closest('[data-quote-body]') !== null

function EditableBubble({ children, onEdit }: Required<Props>) {
  const tr = useTr()
  const press = useLongPress(onEdit, 480)
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: there is a button for it below the bubble
    <div
      className={styles.own}
      title={tr('长按编辑并重发')}
      {...press}
      onPointerDown={(event) => {
        if (!isOnWords(event)) press.onPointerDown(event)
      }}
      onContextMenu={(event) => {
        const isMouse = event.button === 2 && getSelection()?.isCollapsed !== false
        if (isMouse || !isOnWords(event)) press.onContextMenu(event)
      }}
    >
      {children}
    </div>
  )
}
