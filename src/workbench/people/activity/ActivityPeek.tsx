/*
 * Condenses a colleague's activity into a few lines inside one large button. Without an activity
 * it shows a waiting or failure line. Otherwise it takes the first source that has something, from
 * the current turn down to a general line that work goes on.
 */
import { type ReactNode, useId } from 'react'
import { Icon } from '#ui/icons/Icon.tsx'
import type { WorkbenchActivity } from '../../records/activity.ts'
import { useWorkbenchTr, type WorkbenchTranslate } from '../../texts/workbenchTr.ts'
import { Pulse } from '../Pulse.tsx'
import styles from './ActivityPeek.module.css'
import type { SessionView } from './activityPhase.ts'
import type { ActivityStreamItem } from './activityStream.ts'
import { plainPreviewText, tailEllipsis } from './activityTexts.ts'
import { describeDispatchedInstruction } from './dispatchedInstruction.ts'
import { StateMark } from './StateMark.tsx'
import { toolIcon } from './toolIcon.ts'
import { workStatusLabel } from './workStatus.ts'

interface Props {
  activity: WorkbenchActivity | undefined
  hasFailed: boolean
  session: SessionView
  open: () => void
}

/** The last that a colleague did; a tap anywhere on it tells more. */
export function ActivityPeek({ activity, hasFailed, session, open }: Props) {
  const tr = useWorkbenchTr()
  // The aria-label replaces the button's content as its name, so the lines are tied back in as its
  // description.
  const linesId = useId()
  return (
    <button
      type="button"
      className={styles.peek}
      aria-label={tr('展开本体实时详情')}
      aria-describedby={linesId}
      onClick={open}
    >
      <span id={linesId} className={styles.lines}>
        {activity ? latest(activity, session, tr) : unknown(hasFailed, tr)}
      </span>
      <span className={styles.cue}>
        {tr('点击展开')}
        <Icon name="chevronRight" size={12} />
      </span>
    </button>
  )
}

const pulsing = (text: string) => (
  <span className={styles.line}>
    <Pulse />
    <span className={styles.text}>{text}</span>
  </span>
)

const unknown = (hasFailed: boolean, tr: WorkbenchTranslate) =>
  hasFailed ? (
    <span className={styles.line}>
      <Icon name="warn" size={14} />
      <span className={styles.text}>{tr('暂时无法读取实时流，点击展开查看')}</span>
    </span>
  ) : (
    pulsing(tr('正在接入本体实时信息流…'))
  )

const toolLine = (name: string, status: string) => (
  <>
    <Icon name={toolIcon(name)} size={14} full />
    <span className={styles.text}>{name}</span>
    <StateMark status={status} />
  </>
)

/**
 * The order is from the most telling to the least: the turn's items, the instruction that was
 * handed over, the steps of the focus task, the last tool, and then a plain line. A later source
 * is looked at only when those before it are empty.
 */
function latest({ body }: WorkbenchActivity, session: SessionView, tr: WorkbenchTranslate): ReactNode {
  const { context, focusTask, turn } = session
  if (turn.length > 0) {
    // A turn of 5 gives 3, so the items at 3 and 4 are shown under these keys. When a sixth
    // arrives, item 4 keeps its key and its element. A turn of 1 gives 0 rather than -1, which
    // slice would count from the end.
    const first = Math.max(0, turn.length - 2)
    return turn.slice(first).map((item, at) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: the last two, whatever they are
      <span key={first + at} className={styles.line}>
        {itemLine(item)}
      </span>
    ))
  }
  if (context)
    return pulsing(
      `${tailEllipsis(describeDispatchedInstruction(context.text, tr))} · ${tr('本体正在处理中…', 'Processing…')}`,
    )
  // At most the last four steps: of six, the third to the sixth.
  const steps = focusTask?.steps.slice(-4) ?? []
  if (steps.length > 0)
    return <span className={styles.line}>{steps.map((step) => workStatusLabel(step, tr)).join(' → ')}</span>
  const tool = body?.tools.at(-1)
  // The body's tools are bare names without a status, so the mark is fixed.
  if (tool) return <span className={styles.line}>{toolLine(tool, 'done')}</span>
  return pulsing(tr('本体正在执行中…'))
}

function itemLine(item: ActivityStreamItem) {
  if (item.kind === 'tool') return toolLine(item.name, item.status)
  if (item.kind === 'context') return null
  const { live, text, thinking } = item
  // Thinking is shown only until the message has text of its own.
  if (!text)
    return (
      <>
        <Icon name="lamp" size={14} full />
        <span className={styles.text}>{tailEllipsis(thinking?.text ?? '', 140)}</span>
      </>
    )
  // Made plain before it is cut, so the 160 are spent on what is read and not on markup.
  return (
    <span className={styles.end}>
      <span data-writing={live || undefined}>{tailEllipsis(plainPreviewText(text), 160)}</span>
    </span>
  )
}
