/*
 * Draws a left click, a drag lock and a right click as three buttons. It keeps no state: the
 * caller passes in whether the lock is on and hears of each press through the callbacks.
 */
import { useRemoteTr } from '../../remoteTr.ts'
import type { RemoteButton } from '../protocol/remoteInput.ts'
import styles from './MouseControls.module.css'
import { tapKey } from './tapKey.ts'

interface Props {
  disabled: boolean
  /** Whether the left button is being held. */
  dragLocked: boolean
  /**
   * Gets 0 for left and 2 for right, numbered as in MouseEvent.button.
   */
  onClick: (button: RemoteButton) => void
  /**
   * Gets the state that is wanted, so false while the lock is on.
   */
  onDragLock: (locked: boolean) => void
}

/** The buttons of the computer's mouse, for a phone that is its trackpad. */
export function MouseButtons({ disabled, dragLocked, onClick, onDragLock }: Props) {
  const tr = useRemoteTr()
  return (
    <div className={styles.buttons}>
      <button type="button" disabled={disabled} {...tapKey(() => onClick(0))}>
        {tr('左键')}
      </button>
      <button
        type="button"
        aria-label={tr('拖拽锁定')}
        aria-pressed={dragLocked}
        disabled={disabled}
        {...tapKey(() => onDragLock(!dragLocked))}
      >
        {dragLocked ? tr('按住') : tr('拖拽')}
      </button>
      <button type="button" disabled={disabled} {...tapKey(() => onClick(2))}>
        {tr('右键')}
      </button>
    </div>
  )
}
