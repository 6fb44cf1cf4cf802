/*
 * Shows the messages of a thread in a scrolling log, with a welcome when there are none and a
 * thinking row while a question waits. Everything is drawn from the thread's snapshot; taps go
 * back up through the callbacks. Two effects share the scroller: one picks the position when the
 * last message or the waiting changes, the other corrects it when the visible height shrinks.
 */
import { type RefObject, useLayoutEffect, useRef } from 'react'
import { Icon } from '#ui/icons/Icon.tsx'
import { LiveDots } from '#ui/kit/Dot.tsx'
import { useNow } from '#ui/useNow.ts'
import { useStore } from '#ui/useStore.ts'
import type { FileClient } from '../files/FileClient.ts'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import { AssistantMascot } from './AssistantMascot.tsx'
import type { AssistantThread } from './AssistantThread.ts'
import { type AssistantQuestion, isSuggested, suggestions } from './askAssistant.ts'
import styles from './Conversation.module.css'
import { MessageRow } from './MessageRow.tsx'
import type { AssistantMessage } from './messages.ts'

interface Props {
  files: FileClient
  thread: AssistantThread
  onAsk: (question: AssistantQuestion) => void
  onRetry: (failure: AssistantMessage) => void
  /** Leads to the tasks, since a failure may have changed them. */
  onTasks: (failure: AssistantMessage) => void
}

/**
 * Pixels left free above a row that is scrolled to its beginning.
 */
const answerGap = 8

/** All that was asked and answered. */
export function Conversation({ files, thread, onAsk, onRetry, onTasks }: Props) {
  const tr = useWorkbenchTr()
  const { messages, startedAt } = useStore(thread)
  const body = useRef<HTMLDivElement>(null)
  useBottomKept(body)
  const last = messages.at(-1)
  const isEmpty = messages.length === 0
  // Failures have the role of the assistant too, so a failed question also counts as answered
  // here.
  const isAnswered = startedAt === undefined && last?.role === 'assistant'
  // The app has ended since, or another window asks.
  const isLeft = startedAt === undefined && last?.role === 'user' && !isSuggested(last, tr)
  // A layout effect moves the scroller before the browser paints, so no jump is seen. The last
  // child is not always a message: it may be the welcome, the thinking row or the notice below the
  // messages.
  useLayoutEffect(() => {
    const scroller = body.current
    const row = scroller?.lastElementChild
    if (!scroller || !(row instanceof HTMLElement)) return
    // A long answer is read from its beginning, and so is the welcome.
    const isReading = isEmpty || (isAnswered && row.offsetHeight > scroller.clientHeight)
    // In a scroller 600 high, an answer 700 high that starts at 900 scrolls to 892, while one 200
    // high goes to scrollHeight, which the browser limits to the lowest position.
    scroller.scrollTop = isReading ? row.offsetTop - answerGap : scroller.scrollHeight
  }, [last?.id, isAnswered, isEmpty])
  return (
    <div ref={body} role="log" className={styles.body}>
      {isEmpty && <Welcome onAsk={onAsk} />}
      {messages.map((message) => (
        <MessageRow
          key={message.id}
          message={message}
          files={files}
          isBusy={startedAt !== undefined}
          onRetry={onRetry}
          onTasks={onTasks}
        />
      ))}
      {startedAt !== undefined && <Thinking since={startedAt} />}
      {isLeft && <p className={styles.failure}>{tr('你要办的事可能已经办了，请先看看任务。')}</p>}
    </div>
  )
}

/** What stands above the field stays there when the keyboard or pictures take room. */
function useBottomKept(body: RefObject<HTMLElement | null>) {
  useLayoutEffect(() => {
    const scroller = body.current
    if (!scroller) return
    // Remembered between calls, since the observer's callback compares the new height with the one
    // before.
    let height = scroller.clientHeight
    const observer = new ResizeObserver(() => {
      const lost = height - scroller.clientHeight
      height = scroller.clientHeight
      // If the height falls from 600 to 350, the 250 lost are added, so the lowest visible line
      // stays just above the field. Growth only updates the remembered height.
      if (lost > 0) scroller.scrollTop += lost
    })
    observer.observe(scroller)
    return () => observer.disconnect()
  }, [body])
}

/**
 * A tap asks the translated suggestion at once, past the draft, so text being typed stays.
 */
function Welcome({ onAsk }: Pick<Props, 'onAsk'>) {
  const tr = useWorkbenchTr()
  return (
    <div className={styles.welcome}>
      <span className={styles.halo}>
        <AssistantMascot mood="happy" size={68} />
      </span>
      <h3>{tr('嗨！要查进度还是让我代办操作？')}</h3>
      <p>
        {tr(
          '我实时掌握工作台动态，也能直接以你的身份建删任务、单人或批量指派、在任务或成果下评论、审批或管理工作台空间～',
        )}
      </p>
      {suggestions.map((suggestion) => (
        <button
          key={suggestion}
          type="button"
          data-once
          className={styles.suggestion}
          onClick={() => onAsk({ text: tr(suggestion) })}
        >
          <Icon name="sparkles" size={16} full />
          {tr(suggestion)}
        </button>
      ))}
    </div>
  )
}

/**
 * Elapsed time alone picks the line; nothing here reports real progress.
 */
const thoughts = [
  '正在翻看工作台最近的任务和成果…',
  '正在按你的要求核对并处理工作台事项…',
  '正在整理简洁清晰的回复…',
] as const
const thoughtMs = 2400

/**
 * The row is a status that screen readers announce, but the changing thought is taken out with
 * aria-live off, or each change could be read aloud.
 */
function Thinking({ since }: { since: number }) {
  const tr = useWorkbenchTr()
  const now = useNow(800)
  // After 5000 ms the index is 2, the third thought; at 7200 ms it is back to 0. Without the lower
  // bound of 0, a now slightly before since would give index -1 and no text.
  const thought = thoughts[Math.floor(Math.max(0, now - since) / thoughtMs) % thoughts.length]!
  return (
    <div role="status" className={styles.thinking}>
      <AssistantMascot mood="thinking" size={24} />
      <LiveDots label={tr('思考中…')} />
      <span aria-live="off">{tr(thought)}</span>
    </div>
  )
}
