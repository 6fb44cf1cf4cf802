/*
 * Draws one stage item as a card: its status, its executors, its title and a panel on how the work
 * goes. One executor is chosen at a time, and its kind decides between the colleague's activity
 * panel and the bot's. Once the item has a finish time, a banner takes the panel's place and a
 * dismiss button appears. Opening and dismissing go through the stage store, while the choice of
 * executor is local to the card. Data attributes on the article expose who works on it.
 */
import { type CSSProperties, useEffect, useId, useRef, useState } from 'react'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { ColleagueActivityPanel } from '../people/activity/ColleagueActivityPanel.tsx'
import { ParticipantAvatar } from '../people/ParticipantAvatar.tsx'
import { Pulse } from '../people/Pulse.tsx'
import { RolePill } from '../people/RolePill.tsx'
import { resultKindNames } from '../results/resultContent.ts'
import { useWorkbenchTr, type WorkbenchTranslate } from '../texts/workbenchTr.ts'
import type { Workbench } from '../Workbench.ts'
import { CliBotPanel } from './CliBotPanel.tsx'
import styles from './LiveCard.module.css'
import { liveStageOf } from './LiveCards.ts'
import { liveCardStatus } from './liveCardStatus.ts'
import type { LiveExecutor, LiveStageItem } from './liveStageItems.ts'
import { useBotColors } from './useBotColors.ts'

interface Props {
  workbench: Workbench
  item: LiveStageItem
  /** Somebody was led here. */
  highlighted: boolean
}

/**
 * Hands the bot colours down as CSS custom properties, which whatever is inside the card can
 * inherit. The cast is needed because CSSProperties has no keys for custom properties.
 */
function useBotLook(): CSSProperties {
  const { ink, soft } = useBotColors()
  return { '--work-ink': ink, '--work-text': ink, '--work-soft': soft, '--spinner-ink': ink } as CSSProperties
}

/**
 * An item without a title, an empty one included, is named by its type: a task gets a fixed name,
 * a result that of its kind, with text assumed when the kind is absent.
 */
const titleOf = ({ entityType, resultKind = 'text', title }: LiveStageItem, tr: WorkbenchTranslate) =>
  title || tr(entityType === 'task' ? '图片任务' : resultKindNames[resultKind])

/** A task or result with those who work on it. The members' beams find it by its attributes. */
export function LiveCard({ workbench, item, highlighted }: Props) {
  const tr = useWorkbenchTr()
  const card = useRef<HTMLElement>(null)
  const botLook = useBotLook()
  const titleId = useId()
  const { executors, finishedAt, summary } = item
  // The initial value counts on mount only; later changes to the executors are dealt with in the
  // next line.
  const [chosen, setChosen] = useState(executors[0]?.saverKey)
  // Falls back to the first executor when the chosen one has left. With A and B shown and B
  // chosen, B's leaving shows A; should B come back, it is shown again, as the choice itself was
  // not reset. With no executors this is undefined, hence the optional chaining below.
  const executor = executors.find(({ saverKey }) => saverKey === chosen) ?? executors[0]
  // Compares with undefined rather than testing for truth, so a finish time of 0 would count as
  // finished too.
  const isFinished = finishedAt !== undefined
  const savers = executors.map(({ saverKey }) => saverKey).join()
  const open = () => liveStageOf(workbench).openItemDetail(item)

  // Runs when the flag changes, not on each render, so the user can scroll away from a card that
  // stays highlighted. With "nearest", a card already in full view doesn't move.
  useEffect(() => {
    if (highlighted) card.current?.scrollIntoView({ behavior: 'smooth', block: 'nearest' })
  }, [highlighted])

  // Colours and data-saver follow the first executor, whereas data-primary-kind follows the chosen
  // one. The attributes for live work are undefined once the item has finished, and React then
  // leaves them out, so selectors on them stop matching. The same goes for data-finished and
  // data-highlighted, which are absent rather than "false".
  return (
    <article
      ref={card}
      aria-labelledby={titleId}
      className={styles.card}
      style={executors[0]?.kind === 'bot' && !isFinished ? botLook : undefined}
      data-live-card
      data-card-id={item.cardId}
      data-saver={executors[0]?.saverKey}
      data-savers={savers}
      data-live-savers={isFinished ? undefined : savers}
      data-live-work={isFinished ? undefined : true}
      data-primary-kind={executor?.kind}
      data-finished={isFinished || undefined}
      data-highlighted={highlighted || undefined}
    >
      <header className={styles.top}>
        <Source item={item} />
        <button type="button" className={styles.action} aria-describedby={titleId} onClick={open}>
          <Icon name="quote" size={14} full />
          {tr('详情与讨论')}
        </button>
        {isFinished && (
          <button
            type="button"
            ref={ignoreEarlyTaps}
            className={styles.action}
            aria-label={tr('收起已完成卡片')}
            aria-describedby={titleId}
            onClick={() => liveStageOf(workbench).dismissFinished(item.key)}
          >
            {tr('收起', 'Dismiss')}
          </button>
        )}
      </header>
      <div className={styles.executors}>
        {executors.map((one) => (
          <Executor
            key={one.saverKey}
            workbench={workbench}
            executor={one}
            isChosen={one === executor}
            choose={executors.length > 1 ? () => setChosen(one.saverKey) : undefined}
          />
        ))}
        {!isFinished && executor?.kind === 'ai' && (
          <span className={styles.stream}>
            <Tag>{tr('本体实时信息流')}</Tag>
          </span>
        )}
      </div>
      <h3 id={titleId} className={styles.title}>
        <button type="button" onClick={open}>
          {titleOf(item, tr)}
        </button>
      </h3>
      {summary && <p className={styles.summary}>{summary}</p>}
      {isFinished ? (
        <p className={styles.banner}>
          <Icon name="check" size={16} />
          {tr('本次执行已完成，点击右上角「详情与讨论」查看最终回复与产出。')}
        </p>
      ) : executor?.kind === 'ai' ? (
        <ColleagueActivityPanel workbench={workbench} id={executor.id} member={executor.member} />
      ) : (
        <CliBotPanel activity={executor?.botActivity} queuedCount={item.queuedCount} />
      )}
    </article>
  )
}

/**
 * Text and tone come from one call, so the icon can't contradict the words: a check for the
 * finished tone, a pulse for the others.
 */
function Source({ item }: { item: LiveStageItem }) {
  const { text, tone } = liveCardStatus(item, useWorkbenchTr())
  return (
    <span className={styles.source} data-tone={tone}>
      {tone === 'finished' ? <Icon name="check" size={16} /> : <Pulse />}
      {text}
    </span>
  )
}

interface ExecutorProps {
  workbench: Workbench
  executor: LiveExecutor
  /**
   * Becomes aria-pressed, so it matters just where choose is given.
   */
  isChosen: boolean
  /** Nothing where there is only one. */
  choose: (() => void) | undefined
}

/**
 * The face is built once and wrapped in one of two ways, so an executor looks alike whether or not
 * it can be chosen. The avatar needs a member record; without one, name and role still show.
 */
function Executor({ workbench, executor, isChosen, choose }: ExecutorProps) {
  const tr = useWorkbenchTr()
  const { id, kind, member, name } = executor
  const face = (
    <>
      {member && (
        <ParticipantAvatar
          workbench={workbench}
          participant={{ kind, id, name }}
          members={[member]}
          size="xs"
        />
      )}
      <span>{name}</span>
      <RolePill kind={kind} ai={tr('AI 同事', 'AI')} />
    </>
  )
  // With a single executor there is nothing to switch, so a plain span avoids a button that does
  // nothing and an extra stop for the keyboard.
  if (!choose) {
    return (
      <span className={styles.executor} title={name}>
        {face}
      </span>
    )
  }
  return (
    <button type="button" className={styles.executor} title={name} aria-pressed={isChosen} onClick={choose}>
      {face}
    </button>
  )
}
