/*
 * Renders a session's items as a scrolling list, oldest first, with a busy line when a turn runs
 * but no item shows it. A short key made from the end of the list tells useFollowedEnd that
 * something new came. While the reader is away from the end, a button offers the way back.
 * StreamRow splits the items into instructions, tool calls and messages.
 */
import type { ReactNode } from 'react'
import { Icon } from '#ui/icons/Icon.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { GroupMarkdown } from '../../texts/GroupMarkdown.tsx'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import { Pulse } from '../Pulse.tsx'
import styles from './ActivityStream.module.css'
import type { ActivityStreamItem, StreamMessage } from './activityStream.ts'
import { formatClockTime } from './activityTexts.ts'
import { describeDispatchedInstruction } from './dispatchedInstruction.ts'
import { StateMark } from './StateMark.tsx'
import { toolIcon } from './toolIcon.ts'
import { useFollowedEnd } from './useFollowedEnd.ts'

interface Props {
  items: readonly ActivityStreamItem[]
  /** The session is running a turn. */
  inProgress: boolean
  face: ReactNode
}

/**
 * What can change in an item while it is the last: a tool's status, or a message's thinking and
 * text as they grow.
 */
const textOf = (item: ActivityStreamItem | undefined) => {
  if (item?.kind === 'tool') return `${item.id} ${item.status}`
  return item?.kind === 'context' ? item.text : `${item?.thinking?.text ?? ''}${item?.text ?? ''}`
}

/** Everything that a colleague's session brings, the newest at the end. */
export function ActivityStream({ items, inProgress, face }: Props) {
  const tr = useWorkbenchTr()
  const lastText = textOf(items.at(-1))
  // The key holds the count, the last text's length and its last 32 characters, so a long text
  // isn't compared whole. Growth from 100 to 120 characters changes it through the length, and a
  // new ending of equal length through the tail. Changes in earlier items don't count.
  const { isAway, list, onScroll, toEnd } = useFollowedEnd<HTMLUListElement>(
    `${items.length} ${lastText.length} ${lastText.slice(-32)} ${inProgress}`,
  )
  // Instructions never count as a sign of life, so a turn that has brought only its instruction
  // still gets the busy line.
  const isSilent = !items.some((item) =>
    item.kind === 'message' ? item.live : item.kind === 'tool' && item.status === 'running',
  )
  return (
    <div className={styles.frame}>
      <ul ref={list} className={styles.stream} aria-label={tr('同事本体实时信息流')} onScroll={onScroll}>
        {items.map((item, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the stream grows at its end
          <StreamRow key={at} item={item} face={face} />
        ))}
        {inProgress && isSilent && (
          <li className={styles.busy}>
            <Pulse />
            {tr('本体正在处理中…', 'Colleague is working…')}
          </li>
        )}
      </ul>
      {isAway && (
        <button type="button" className={styles.latest} onClick={toEnd}>
          <Icon name="chevronDown" size={14} />
          {tr('最新动态')}
        </button>
      )}
    </div>
  )
}

function StreamRow({ item, face }: { item: ActivityStreamItem; face: ReactNode }) {
  const tr = useWorkbenchTr()
  // An instruction was told to the colleague, so its row has no face.
  if (item.kind === 'context')
    return (
      <li className={styles.told}>
        <time>{formatClockTime(item.at)}</time>
        {describeDispatchedInstruction(item.text, tr)}
      </li>
    )
  return (
    <li className={styles.row}>
      {face}
      {item.kind === 'tool' ? (
        <div className={styles.tool}>
          <Icon name={toolIcon(item.name)} size={14} full />
          <span>{item.name}</span>
          <StateMark status={item.status} />
        </div>
      ) : (
        <Message message={item} />
      )}
    </li>
  )
}

/**
 * The thinking part is open while it is live and folds when that ends. The footer appears only for
 * a time or a live message, so an empty formatted time leaves no blank line.
 */
function Message({ message: { at, live, text, thinking } }: { message: StreamMessage }) {
  const tr = useWorkbenchTr()
  const time = formatClockTime(at)
  return (
    <div className={styles.message}>
      {thinking && (
        <details className={styles.thinking} open={thinking.live}>
          <summary>
            {thinking.live ? tr('Thinking · 思考中…') : 'Thinking'}
            <Icon name="chevronDown" size={12} />
          </summary>
          {thinking.text}
        </details>
      )}
      {text && <GroupMarkdown text={text} growing={live} />}
      {(time || live) && (
        <small>
          {time && <time>{time}</time>}
          {live && <Tag tone="ai">{tr('实时输出中')}</Tag>}
        </small>
      )}
    </div>
  )
}
