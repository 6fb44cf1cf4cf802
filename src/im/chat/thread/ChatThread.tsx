/*
 * Draws the messages of the open chat and keeps place, focus and read state in step with them. The
 * thread's rows pass through useRowsAtEase, are cut to the part that the visit's window allows,
 * and become items that are drawn one by one. The visit carries the state that these parts share:
 * window, position, selection and scroller. Effects then widen the window, lead to a message that
 * was jumped to, and tell the open chat what the reader can see.
 */
import { useContext, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { getComposerText } from '#composer/composerText.ts'
import { isLinked } from '#relay/socket/RelayConnection.ts'
import { useController } from '#relay/useController.ts'
import { newChatPeer } from '#shared/im/conversationIds.ts'
import { isEditableElement } from '#ui/editable.ts'
import { hasTouchKeyboard } from '#ui/keyboard/touchKeyboard.ts'
import { ConversationSkeleton } from '#ui/kit/Skeleton.tsx'
import { PaneActiveContext } from '#ui/layers/back.ts'
import { isPageCovered, openLayers } from '#ui/layers/openLayers.ts'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import { useThread, useVisit } from '../ChatContext.ts'
import type { ChatVisit } from '../ChatVisit.ts'
import { AgentTaskCards, EarlierTasksButton } from '../colleagues/AgentTaskCard.tsx'
import { useGroupWork } from '../colleagues/useGroupWork.ts'
import { openStacksOf } from '../rows/OpenStacks.ts'
import { useRowsAtEase } from './atEase.ts'
import styles from './ChatThread.module.css'
import { EarlierMessages } from './EarlierMessages.tsx'
import { followArrivals } from './followArrivals.ts'
import { followReader } from './followReader.ts'
import { NewerMessages } from './NewerMessages.tsx'
import { ThreadItemRow } from './ThreadItemRow.tsx'
import { TypingLine } from './TypingLine.tsx'
import { threadItems } from './threadItems.ts'
import { useKeyEntry } from './useKeyEntry.ts'
import { WayToEnd } from './WayToEnd.tsx'

/** After so long the chat has opened, and there is time to draw more of it. */
const openedMs = 290

/** The messages of the open chat. */
export function ChatThread() {
  const visit = useVisit()
  const content = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => followReader(visit, content.current!), [visit])
  useAttention()
  return (
    <>
      <div ref={visit.scroller} className={styles.scroller}>
        <div ref={content} className={`chat-scale ${styles.content}`}>
          <div className={styles.messages}>
            <FirstMessages />
            <Messages />
            <TypingLine />
          </div>
        </div>
      </div>
      <WayToEnd />
    </>
  )
}

/** Stands in for the messages of a chat that this phone has never shown, should they take their time. */
function FirstMessages() {
  const thread = useThread()
  const { ctl } = useIm()
  // Without a link they come as soon as there is one.
  const hasLink = useController(ctl, ({ imStatus }) => isLinked(imStatus))
  // Any row ends the wait. A failure ends it only while there is a link; without one the
  // placeholder stays.
  const isWaiting = useStore(
    thread,
    ({ hasFailed, isKnown, rows }) => !isKnown && !(hasFailed && hasLink) && !rows.length,
  )
  if (!isWaiting || newChatPeer(thread.conv) !== undefined) return null
  return (
    <div className={styles.first}>
      <ConversationSkeleton transcript />
    </div>
  )
}

function Messages() {
  const visit = useVisit()
  const { isInPast, isKnown, rows: known } = useStore(useThread())
  const { firstUnread, highlighted, jumps } = useStore(visit)
  const isOpening = useStore(visit.window, () => !visit.window.hasOpened)
  const rows = useRowsAtEase(known, isOpening || isInPast || highlighted !== undefined)
  // Until the window has opened, this leaves only the last few rows: of 200 with an opening size
  // of 12, drawing starts at 188. Later it starts at the first row whose seq is at least `from`,
  // or is 0.
  const start = useStore(visit.window, () => visit.window.startIn(rows))
  const work = useGroupWork(rows)
  const { open } = useStore(openStacksOf(visit.messaging.signIn.me))
  const isSelecting = useStore(visit.selection, ({ seqs }) => seqs !== undefined)
  const items = threadItems(rows, {
    start,
    firstUnread: firstUnread?.seq,
    openStacks: isSelecting ? 'all' : open,
  })
  const keyEntry = useKeyEntry(items)
  // Made once and kept from one drawing to the next, since it is told of each change of the rows.
  const [arrivals] = useState(() => followArrivals(visit))
  useEffect(() => arrivals.end, [arrivals])
  // A layout effect runs when the new rows are in the page but not yet painted.
  useLayoutEffect(() => arrivals.arrived(rows), [arrivals, rows])
  // Each change of the rows sets the clock's timer anew for the earliest expiry among them.
  useEffect(() => visit.mediaClock.watch(rows), [visit, rows])
  useEffect(() => {
    if (!isKnown || !isOpening) return
    // Rows are read when the timer fires, as more may have come since it was set. From a start of
    // 188 widening goes back 50 to 138, and setting `from` ends the opening. Should the window be
    // reset later, this runs again.
    const timer = setTimeout(() => visit.window.widen(visit.thread.snapshot().rows), openedMs)
    return () => clearTimeout(timer)
  }, [isKnown, isOpening, visit])
  // Depends on `jumps` and reads `highlighted` from the snapshot, so a highlight that merely
  // changes or fades doesn't move the reader. The row is shown first, because focusing it doesn't
  // scroll.
  useLayoutEffect(() => {
    const { highlighted } = visit.snapshot()
    if (!jumps || !highlighted) return
    visit.position.showRow(highlighted)
    focusFound(visit, highlighted)
  }, [jumps, visit])
  // The button for earlier messages waits until drawing starts at index 0, for before that there
  // are fetched rows still to draw. A stack takes the tasks of its first message that has some.
  return (
    <>
      {start === 0 && <EarlierMessages />}
      <EarlierTasksButton count={work.earlier} />
      {items.map((item) => (
        <ThreadItemRow
          key={item.message.id}
          {...item}
          tasks={(item.stack ?? [item.message]).map(({ seq }) => work.after.get(seq)).find(Boolean)}
          work={work.badges.get(item.message.seq)}
          isKeyEntry={item.message.id === keyEntry}
        />
      ))}
      {isInPast ? <NewerMessages /> : <AgentTaskCards tasks={work.bottom} />}
    </>
  )
}

/** Whoever doesn't see where the thread has gone is led there too, but from no other field, nor from a keyboard on the screen. */
function focusFound({ field, scroller }: ChatVisit, seq: number) {
  const { activeElement } = document
  // Somebody may have begun to write while the message was fetched.
  const isIdle = field.current && activeElement === field.current && !getComposerText(field.current)
  // A field with a draft, or one outside this chat, keeps the focus. The chat's own empty field
  // gives it up, unless there is a touch keyboard.
  if (activeElement && isEditableElement(activeElement) && (!isIdle || hasTouchKeyboard())) return
  scroller.current
    ?.querySelector<HTMLElement>(`[data-seq="${seq}"] [data-bubble]`)
    ?.focus({ preventScroll: true })
}

/** What the reader has in sight counts as read. */
function useAttention() {
  const { openChat } = useIm().messaging
  const { position, selection } = useVisit()
  const isAtEnd = useStore(position, ({ away }) => !away)
  const isSelecting = useStore(selection, ({ seqs }) => seqs !== undefined)
  // The open chat is told in parts: here the end and the selection, below whether something covers
  // the thread.
  useEffect(() => openChat.attend({ isAtEnd, isSelecting }), [openChat, isAtEnd, isSelecting])
  const isShown = useContext(PaneActiveContext)
  useEffect(() => {
    // Asked once at the start and again whenever the open layers change. A change of `isShown`
    // runs the effect anew, so `look` doesn't keep an old value.
    const look = () => openChat.attend({ isCovered: !isShown || isPageCovered() })
    look()
    return openLayers.subscribe(look)
  }, [openChat, isShown])
}
