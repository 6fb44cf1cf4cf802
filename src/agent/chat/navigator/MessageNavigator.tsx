/*
 * Draws a button that unfolds into the rail of turns, and carries out the jumps chosen there. The
 * outline's turns are joined at each render with what the transcript and the archive have loaded,
 * and the result goes down to the dock. A chosen value comes back through `onJump`: TurnJumps
 * first brings the turn into the list, then `revealTurn` takes the scroller there. Scrolling by
 * hand or sending a message in the meantime cancels the jump.
 */
import { type RefObject, useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useTr } from '#i18n/locale.ts'
import { selectionHaptic } from '#platform/plugins/haptics.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import type { ThreadPosition } from '#ui/thread/ThreadPosition.ts'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import styles from './MessageNavigatorDock.module.css'
import { MessageNavigatorDock } from './MessageNavigatorDock.tsx'
import { hasEarlierTurns, Outline, outlineTurns } from './Outline.ts'
import { revealTurn } from './revealTurn.ts'
import { TurnJumps } from './TurnJumps.ts'
import { shouldShowNavigator } from './turns.ts'

interface Props {
  chat: ConversationCoordinator
  scroller: RefObject<HTMLElement | null>
  position: ThreadPosition
}

/** The way to anything that the user said in a long conversation. */
export function MessageNavigator({ chat, scroller, position }: Props) {
  const tr = useTr()
  const [outline] = useState(() => new Outline(chat))
  const [jumps] = useState(() => new TurnJumps(chat))
  const [isOpen, setIsOpen] = useState(false)
  const toggle = useRef<HTMLButtonElement>(null)
  /** Another button takes the place of the pressed one, and so the focus. */
  const show = (isOpen: boolean) => {
    // Read before the switch, since the pressed button is gone afterwards and the focus with it.
    const hadFocus = document.activeElement === toggle.current
    void selectionHaptic(isOpen ? 'start' : 'end')
    // Rendered at once, so that `toggle` already holds the new button when the focus is set below.
    flushSync(() => setIsOpen(isOpen))
    if (hadFocus) toggle.current?.focus({ preventScroll: true })
  }
  const transcript = useStore(chat.transcript)
  const archive = useStore(chat.archive)
  const { loading } = useStore(chat.pager)
  const listed = useStore(outline)
  const { messages, msgOffset, shownCount, loaded } = transcript
  const turns = outlineTurns(listed, transcript, archive)
  const hasEarlier = hasEarlierTurns(listed, transcript, archive)
  // Runs again when `msgOffset` changes, as the listed turns may then no longer reach up to the
  // loaded ones; `open` asks for nothing that it has listed already.
  useEffect(() => {
    if (isOpen) void outline.open()
  }, [outline, isOpen, msgOffset])
  // Whoever scrolls on or writes while a turn is fetched isn't taken there any more.
  useEffect(() => {
    // One signal takes both listeners off again.
    const ended = new AbortController()
    const options = { passive: true, signal: ended.signal }
    for (const move of ['touchmove', 'wheel']) scroller.current?.addEventListener(move, jumps.cancel, options)
    const stop = chat.onSent(jumps.cancel)
    return () => {
      ended.abort()
      stop()
    }
  }, [chat, jumps, scroller])

  // It stands after the hooks, which must run in the same order on each render.
  if (!loaded || !shouldShowNavigator(turns, hasEarlier)) return null
  if (!isOpen) {
    return (
      <button
        ref={toggle}
        type="button"
        className={styles.open}
        aria-expanded={false}
        aria-label={tr('展开消息导航')}
        title={tr('展开消息导航')}
        onClick={() => show(true)}
      >
        <Icon name="chevronDown" size={16} />
      </button>
    )
  }
  const jumpToTurn = async (value: number) => {
    // A place can be 0, and is negative in the archive, so only undefined means that there is
    // nowhere to go.
    const place = await jumps.bring(value)
    if (place !== undefined && scroller.current) void revealTurn(scroller.current, place, position)
  }
  return (
    <MessageNavigatorDock
      toggle={toggle}
      turns={turns}
      scroller={scroller}
      revisionKey={`${messages.length}:${archive.items.length}:${shownCount}`}
      hasEarlier={hasEarlier}
      loadingEarlier={loading}
      onLoadEarlier={() => void outline.loadMoreOutline()}
      onJump={(value) => void jumpToTurn(value)}
      onClose={() => show(false)}
    />
  )
}
