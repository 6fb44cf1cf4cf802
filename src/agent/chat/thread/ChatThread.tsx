/*
 * Lays out the scrolling part of a conversation and ties it to a `ThreadPosition`. Once mounted,
 * effects hand the real elements to `followThread` and `leadKeys`, whose return values serve as
 * cleanup. The jump button reads the same position and scrolls through it, so it needs no access
 * to the elements.
 */
import { type ReactNode, type RefObject, useEffect, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { keepFree } from '#ui/keptFree.ts'
import { followThread } from '#ui/thread/followThread.ts'
import type { ThreadPosition } from '#ui/thread/ThreadPosition.ts'
import { useStore } from '#ui/useStore.ts'
import styles from './ChatThread.module.css'
import { leadKeys } from './messageKeys.ts'
import { PullToSwitch } from './PullToSwitch.tsx'

interface Props {
  position: ThreadPosition
  /** Opens the choice of another assistant. */
  onSwitch?: () => void
  /** What lies over the thread and leads through it. */
  guide?: (scroller: RefObject<HTMLElement | null>) => ReactNode
  children: ReactNode
}

/** The scrolling part of a conversation; header and dock lie over its ends. */
export function ChatThread({ position, onSwitch, guide, children }: Props) {
  const scroller = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const element = scroller.current!
    // The dock is drawn outside this component and found through the scroller's parent. As the
    // fragment adds no element, that parent is whatever the caller puts the thread into, and it
    // must contain the dock by the time this effect runs. An extra wrapper around the scroller
    // would break the lookup.
    const composer = element.parentElement!.querySelector<HTMLElement>('.agent-chat-dock')!
    return followThread({ scroller: element, content: content.current!, composer }, position)
  }, [position])
  useEffect(() => leadKeys(scroller.current!), [])
  return (
    <>
      <div ref={scroller} className={styles.scroller}>
        <div ref={content} className={`chat-scale ${styles.content}`}>
          {children}
        </div>
      </div>
      {guide?.(scroller)}
      {onSwitch && <PullToSwitch scroller={scroller} onSwitch={onSwitch} />}
      <JumpButton position={position} />
    </>
  )
}

function JumpButton({ position }: Pick<Props, 'position'>) {
  const tr = useTr()
  const canJump = useStore(position, ({ canJump }) => canJump)
  return (
    canJump && (
      <button
        ref={keepFree}
        type="button"
        className={styles.jump}
        aria-label={tr('回到底部')}
        title={tr('回到底部')}
        onClick={() => position.scrollToBottom('smooth')}
      >
        <Icon name="chevronDown" size={20} />
      </button>
    )
  )
}
