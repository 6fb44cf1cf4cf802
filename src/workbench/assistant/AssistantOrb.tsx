/*
 * Draws the floating button for the assistant and, beside it, a small pill that tells how the last
 * question stands. The thread's store says whether a question is waiting and what is unread, while
 * place supplies the position, the pointer handlers and the tilt of a drag. These are boiled down
 * to one status, which feeds the mood, the spoken label, the badge and the pill, so they agree.
 * Only hovering is state of its own; whether the conversation is open belongs to the parent, which
 * is told through onOpen and onClose.
 */
import { useState } from 'react'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { keepFree } from '#ui/keptFree.ts'
import { useStore } from '#ui/useStore.ts'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import { AssistantMascot, type Mood } from './AssistantMascot.tsx'
import styles from './AssistantOrb.module.css'
import type { AssistantThread } from './AssistantThread.ts'
import type { OrbPlace } from './useOrbPlace.ts'

interface Props {
  thread: AssistantThread
  place: OrbPlace
  isOpen: boolean
  isBouncing: boolean
  /** How many take part in the workbench's work right now. */
  workingCount: number
  onOpen: () => void
  onClose: () => void
}

type Status = 'thinking' | 'error' | 'ready'

const statusTexts = { thinking: '思考中…', error: '回复失败', ready: '已回复' } as const

/** The assistant's face: it can be dragged, and a tap opens the conversation. */
export function AssistantOrb({ thread, place, isOpen, isBouncing, workingCount, onOpen, onClose }: Props) {
  const tr = useWorkbenchTr()
  const { startedAt, unreadCount, unreadError } = useStore(thread)
  const [isHovered, setIsHovered] = useState(false)
  const { anchor, handlers, isSnapping, isTap, point, side, tilt } = place
  // A tilt of 0 still means a drag is going on, so this compares with undefined instead of testing
  // for a truthy value.
  const isDragged = tilt !== undefined
  const isThinking = startedAt !== undefined
  // The first match wins. A waiting question counts even while the conversation is open; otherwise
  // an open one has no status. Unread answers go before a failure: with unreadCount 2 and
  // unreadError set, the badge shows 2, not the exclamation mark.
  const status: Status | undefined = isThinking
    ? 'thinking'
    : isOpen
      ? undefined
      : unreadCount > 0
        ? 'ready'
        : unreadError
          ? 'error'
          : undefined
  // Dragging beats thinking here, unlike in the status. A failure is tested before hovering, so
  // the face stays idle under the pointer until the failure is seen.
  const mood: Mood = isDragged
    ? 'dragging'
    : isThinking
      ? 'thinking'
      : status === 'error'
        ? 'idle'
        : isBouncing || isHovered || isOpen || status === 'ready'
          ? 'happy'
          : 'idle'
  // The label speaks the full number: 12 unread answers are read out as 12 while the badge shows
  // 9+.
  const label = {
    thinking: tr('工作台小助手，正在后台思考，点开查看'),
    error: tr('工作台小助手，回复失败，点开查看或重试'),
    ready: `${tr('工作台小助手，有 ')}${unreadCount}${tr(' 条未读回复，点开查看')}`,
    none: tr('工作台小助手，点开询问最近工作台情况，拖动可移动'),
  }[status ?? 'none']
  return (
    <div
      ref={anchor}
      className={styles.anchor}
      data-side={side}
      data-snapping={isSnapping || undefined}
      style={{ transform: `translate(${point.x}px, ${point.y}px)` }}
    >
      <button
        ref={keepFree}
        type="button"
        className={styles.orb}
        data-thinking={(isThinking && !isOpen) || undefined}
        aria-label={label}
        aria-expanded={isOpen}
        title={tr('工作台小助手（拖动可移动）')}
        style={isDragged ? { transform: `rotate(${tilt.toFixed(1)}deg) scale(1.06)` } : undefined}
        {...handlers}
        onPointerEnter={() => setIsHovered(true)}
        onPointerLeave={() => setIsHovered(false)}
        onClick={(event) => {
          event.stopPropagation()
          // A click from the keyboard has a detail of 0, which tells isTap that no pointer press
          // came before it. The same button closes what it opened.
          if (isTap(event.detail === 0)) (isOpen ? onClose : onOpen)()
        }}
      >
        <AssistantMascot mood={mood} size={42} />
        {workingCount > 0 && !isOpen && (
          <span className={styles.live} title={`${workingCount}${tr(' 位同事正在干活')}`} />
        )}
        {(status === 'ready' || status === 'error') && (
          <span className={styles.badge} data-failed={status === 'error' || undefined}>
            {status === 'error' ? '!' : unreadCount > 9 ? '9+' : unreadCount}
          </span>
        )}
      </button>
      {status && !isOpen && !isDragged && (
        <button
          ref={ignoreEarlyTaps}
          type="button"
          className={styles.status}
          data-status={status}
          onClick={onOpen}
        >
          <Icon name={status === 'error' ? 'warn' : 'sparkles'} size={14} full />
          {tr(statusTexts[status])}
        </button>
      )}
    </div>
  )
}
