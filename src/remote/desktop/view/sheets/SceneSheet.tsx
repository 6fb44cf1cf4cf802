/*
 * The frame that the sheets share: a backdrop, a titled dialog and a close button. It has no open
 * state of its own, being there as long as it is rendered. The close button, a tap beside it and
 * the dialog hook are all given the same onClose, so the owner has to take it away then.
 */
import { type ReactNode, useId, useRef } from 'react'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { useTapBeside } from '#ui/layers/tapBeside.ts'
import { useDialog } from '#ui/layers/useDialog.ts'
import { useRemoteTr } from '../../../remoteTr.ts'
import styles from './SceneSheet.module.css'

interface Props {
  title: string
  subtitle?: string
  /** Has room for two columns where the scene lies. */
  broad?: boolean
  onClose: () => void
  children: ReactNode
}

/** A sheet that lies within the scene and turns with it. */
export function SceneSheet({ title, subtitle, broad, onClose, children }: Props) {
  const tr = useRemoteTr()
  // Ties the dialog to its heading for screen readers, with an id that stays unique on the page.
  const id = useId()
  const backdrop = useRef<HTMLDivElement>(null)
  // The hook gets the backdrop, the outermost element, and not the dialog within it.
  useDialog(backdrop, onClose, { kind: 'sheet' })
  return (
    <div ref={backdrop} className={styles.backdrop} {...useTapBeside(onClose)}>
      <div
        role="dialog"
        aria-modal="true"
        aria-labelledby={id}
        tabIndex={-1}
        className={styles.sheet}
        data-broad={broad || undefined}
      >
        <div className={styles.grabber} />
        <div className={styles.head}>
          <div className={styles.titles}>
            <h2 id={id}>{title}</h2>
            {subtitle && <p>{subtitle}</p>}
          </div>
          <IconButton icon="close" label={tr('关闭面板')} onClick={onClose} />
        </div>
        <div className={styles.body}>{children}</div>
      </div>
    </div>
  )
}
