/*
 * Draws one task of an AI colleague as a card, with what the user may do about it: approve, answer
 * or stop. Everything comes from one fetched task and a clock; a control appears only where the
 * task allows it and the caller passed its handler. Beside the drawing, effects announce what
 * waits for the user and what came to nothing. The ids of what was told are kept outside the
 * components, so a card drawn again doesn't repeat it.
 */
import { Fragment, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { AgentAskPrompt, Decision } from '#attention/answer/AgentAskPrompt.tsx'
import type { AgentAnswer } from '#attention/answer/agentAnswer.ts'
import { answerDrafts } from '#attention/answer/answerDrafts.ts'
import { toldRequests } from '#attention/inbox/tellRequests.ts'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { sameAccount } from '#shared/account/names.ts'
import { formatAgo, formatShortDuration } from '#shared/im/chatTimes.ts'
import { RecentIds } from '#shared/RecentIds.ts'
import { announce } from '#ui/announce.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { useNow } from '#ui/useNow.ts'
import { useStore } from '#ui/useStore.ts'
import {
  type AgentTaskStatus,
  activityElapsedMs,
  isActivityFinished,
  type SubTask,
  type TaskStep,
} from '../../data/live/tasks/agentTask.ts'
import styles from './AgentStatusCard.module.css'
import { lateAnswers, taskDraftKey } from './lateAnswers.ts'
import {
  isMonoActivityKind,
  nowText,
  omittedText,
  stepIcon,
  subTaskState,
  taskState,
  waitingNotes,
} from './taskTexts.ts'

/**
 * How long the first press on the stop button counts; after that it takes two again.
 */
const armedMs = 3000

/**
 * A handler that is left out takes its control off the card. The card waits for `onApproval` and
 * `onCancel` without catching anything, so they have to deal with their own failures.
 */
export interface TaskActions {
  onApproval?: (taskId: string, allow: boolean) => Promise<void>
  /** Fails with a text for the user. */
  onAnswer?: (taskId: string, questionId: string, answer: AgentAnswer) => Promise<void>
  onCancel?: (taskId: string) => Promise<void>
}

interface Props extends TaskActions {
  task: AgentTaskStatus
  fetchedAt: number
  me: string
  /** How an account is called. */
  nameOf: (account: string) => string
}

/** One task of an AI colleague: how it stands, and what somebody can do about it. */
export function AgentStatusCard({ fetchedAt, me, nameOf, onAnswer, onApproval, onCancel, task }: Props) {
  const tr = useTr()
  const isLive = !isActivityFinished(task.status)
  const now = useNow(1000, isLive)
  const { canApprove, canCancel, detail, ownerUsername = '', status, steps, taskId } = task
  // Without an owner's name nobody is the owner, hence the check for an empty one before the
  // comparison.
  const isOwner = ownerUsername !== '' && sameAccount(ownerUsername, me)
  // What the task says about `canApprove` goes first, also when it says false: an owner then gets
  // no buttons. Ownership decides only where the task says nothing.
  const mayApprove = status === 'awaiting' && (canApprove ?? isOwner)
  const text = nowText(task, tr)
  const notes = waitingNotes(task, nameOf(task.requester ?? ''), tr)
  // Without `onApproval` there are no buttons to point to, so no id is passed and nothing is
  // announced.
  useTold(mayApprove && onApproval ? taskId : undefined, `${task.name} · ${notes[0]}`)
  useOwnTold(task, me, notes)
  return (
    <div className={styles.card}>
      <div className={styles.top}>
        <StateLine task={task} fetchedAt={fetchedAt} now={now} />
        {isLive && canCancel && taskId && onCancel && <StopButton onStop={() => onCancel(taskId)} />}
      </div>
      {notes.map((note) => (
        <p key={note}>{note}</p>
      ))}
      {mayApprove && taskId && onApproval && <Approval onDecide={(allow) => onApproval(taskId, allow)} />}
      {isOwner && status === 'done' && <Outcome task={task} />}
      {status === 'denied' && detail && <p>{detail}</p>}
      {taskId && <Questions {...{ me, nameOf, onAnswer, task, taskId }} />}
      {text && (
        <p className={styles.now}>
          <Spinner size={14} />
          <span className={styles.clip} data-mono={isMonoActivityKind(task.currentAction?.type) || undefined}>
            {text}
          </span>
        </p>
      )}
      {/* The last step of a task under way is what it does now. */}
      <Steps steps={isLive ? steps.slice(0, -1) : steps} now={now} />
      <SubTasks rows={task.subTasks} />
    </div>
  )
}

/** Whoever doesn't see the card hears once what it waits for them to say. */
function useTold(id: string | undefined, words: string) {
  // Hangs on the id alone: other words for the same id aren't announced again, and no id means
  // there is nothing to tell.
  useEffect(() => {
    if (!id || toldRequests.has(id)) return
    toldRequests.add(id)
    announce(words)
  }, [id])
}

/**
 * Tasks of the user that were seen under way. One that was already over when its card first
 * appeared isn't in here, so old failures aren't announced.
 */
const ownTasks = new RecentIds()

/** Whoever has asked for it hears why nobody has begun yet, and that it came to nothing, for no message says so. */
function useOwnTold(task: AgentTaskStatus, me: string, notes: readonly string[]) {
  const tr = useTr()
  const { canApprove, detail, hostOnline, name, requester = '', status, taskId = '' } = task
  const isLive = !isActivityFinished(status)
  // Here it is the requester who counts, not the owner as for approvals.
  const isOwn = taskId !== '' && sameAccount(requester, me)
  // Whoever can approve it themselves is told by the card's own call instead. `hostOnline` must be
  // exactly false, as undefined doesn't say that the computer is away.
  const isStuck = isLive && !canApprove && notes.length > 0 && (status === 'awaiting' || hostOnline === false)
  // The status is part of the id, so a task stuck for another reason later is told again. It also
  // keeps "t7 awaiting" apart from the plain "t7" of an approval.
  useTold(isOwn && isStuck ? `${taskId} ${status}` : undefined, [name, ...notes].join(' · '))
  useEffect(() => {
    if (isLive && isOwn) ownTasks.add(taskId)
    if (isLive || !ownTasks.has(taskId)) return
    // Taken out before announcing, so a second card of the same task stays silent.
    ownTasks.delete(taskId)
    // A task that is done isn't announced; every other end is, with its detail where there is one.
    if (status !== 'done') announce([name, tr(taskState(task).text), detail].filter(Boolean).join(' · '))
  }, [isLive, isOwn, taskId])
}

const askTitle = (kind: string) => (kind === 'permission' ? '等待权限确认' : '她想确认一下')

interface QuestionsProps extends Pick<Props, 'me' | 'nameOf' | 'onAnswer' | 'task'> {
  taskId: string
}

/** What the colleague wants to know, below answers that the user hadn't finished when somebody else gave theirs. */
function Questions({ me, nameOf, onAnswer, task, taskId }: QuestionsProps) {
  const tr = useTr()
  const { drafts } = useStore(answerDrafts)
  // Once the task is over, a question still found in it no longer counts as open.
  const ask = isActivityFinished(task.status) ? undefined : task.pendingAsk
  // Only a question that this user can answer here is announced; others just show who is waited
  // for.
  const isMine = Boolean(ask?.canAnswer && onAnswer)
  useTold(
    isMine ? ask?.questionId : undefined,
    `${task.name} · ${tr(askTitle(ask?.kind ?? ''))} · ${ask?.question}`,
  )
  // Unfinished answers come first, the open question last. As the question's id is the key, a
  // prompt that goes from open to over stays the same component and keeps its state.
  return [...lateAnswers(task, drafts, me), ...(ask ? [ask.questionId] : [])].map((questionId) => {
    // Undefined for a question that is over: its prompt then gets an empty ask and `isOver`, and
    // only the draft is left to show.
    const open = ask?.questionId === questionId ? ask : undefined
    const title = open ? askTitle(open.kind) : '已处理'
    return (
      <Fragment key={questionId}>
        <p className={styles.asking}>
          <Icon name={open ? 'hourglass' : 'check'} size={16} full />
          {tr(title)}
        </p>
        {open && <p className={styles.question}>{open.question}</p>}
        {onAnswer && (!open || open.canAnswer) ? (
          <AgentAskPrompt
            draftId={taskDraftKey(me, taskId, questionId)}
            ask={open ?? { kind: '', multi: false, options: [] }}
            isOver={!open}
            onAnswer={(answer) => onAnswer(taskId, questionId, answer)}
          />
        ) : (
          <p className={styles.dim}>
            {fillPlaceholders(tr('等 {name} 回答'), { name: whoAnswers(task, nameOf, tr) })}
          </p>
        )}
      </Fragment>
    )
  })
}

function whoAnswers(
  { ownerUsername, pendingAsk, requester }: AgentTaskStatus,
  nameOf: Props['nameOf'],
  tr: (text: string) => string,
) {
  const isPermission = pendingAsk?.kind === 'permission'
  // `waitingOn` decides where it is given. Otherwise a permission is up to the owner, and any
  // other question to the requester, or to the owner if no requester is known.
  const account = pendingAsk?.waitingOn ?? (isPermission ? ownerUsername : (requester ?? ownerUsername))
  // Without a name, or with an empty one, a general word for the role stands in.
  return account ? nameOf(account) : tr(isPermission ? '主人' : '发起人')
}

function StateLine({ task, fetchedAt, now }: { task: AgentTaskStatus; fetchedAt: number; now: number }) {
  const tr = useTr()
  const { icon, text, tone } = taskState(task)
  const tookMs = activityElapsedMs(task, fetchedAt, now)
  // A task that was denied, cancelled or failed shows no time, even if one can be worked out; one
  // that is done keeps it.
  const isTimed = tookMs !== undefined && !['denied', 'cancelled', 'failed'].includes(task.status)
  return (
    <span className={styles.state} data-tone={tone}>
      {icon ? <Icon name={icon} size={16} full /> : <i className={styles.dot} />}
      {tr(text)}
      {isTimed && ` · ${formatShortDuration(tookMs, tr)}`}
    </span>
  )
}

/** Wants to be pressed twice, the second time after a look. */
function StopButton({ onStop }: { onStop: () => Promise<void> }) {
  const tr = useTr()
  const [isArmed, setIsArmed] = useState(false)
  const [isBusy, setIsBusy] = useState(false)
  useEffect(() => {
    // The returned function cancels the timer, so neither a second press nor a card that has gone
    // leaves one running.
    if (isArmed) return systemClock.after(armedMs, () => setIsArmed(false))
  }, [isArmed])
  const press = async () => {
    // The first press arms the button, the second disarms it and goes on. `isArmed` still has the
    // value from before the press in the next line, as the new one only comes with the next
    // drawing.
    setIsArmed(!isArmed)
    if (!isArmed) return announce(tr('确认停止'))
    // Disables the button until the request is through, so that one stop isn't sent twice.
    setIsBusy(true)
    await onStop()
    setIsBusy(false)
  }
  return (
    <button
      type="button"
      className={styles.stop}
      data-armed={isArmed || undefined}
      data-once
      aria-label={isArmed ? tr('确认停止') : tr('停止这一单')}
      disabled={isBusy}
      onClick={() => void press()}
    >
      {tr(isArmed ? '确认停止' : '停止')}
    </button>
  )
}

function Approval({ onDecide }: { onDecide: (allow: boolean) => Promise<void> }) {
  const [isBusy, setIsBusy] = useState(false)
  const decide = async (allow: boolean) => {
    // Blocks both choices while one is on its way, so that an opposite one can't follow it.
    setIsBusy(true)
    await onDecide(allow)
    setIsBusy(false)
  }
  return (
    <div ref={ignoreEarlyTaps}>
      <Decision disabled={isBusy} onDecide={(allow) => void decide(allow)} />
    </div>
  )
}

/**
 * For the owner of a task that is done: why no reply was given, and what went wrong after the
 * delivery. Both can stand there together, and a missing reply is mentioned only if its reason is
 * known.
 */
function Outcome({ task: { afterError, noReply, noReplyReason } }: { task: AgentTaskStatus }) {
  const tr = useTr()
  return (
    <>
      {noReply && noReplyReason && (
        <p className={styles.dim}>
          {tr('判断无需回复：')}
          {noReplyReason}
        </p>
      )}
      {afterError && (
        <p className={styles.warning}>
          {tr('已交付，后续运行异常：')}
          {afterError}
        </p>
      )}
    </>
  )
}

function Steps({ steps, now }: { steps: readonly TaskStep[]; now: number }) {
  const tr = useTr()
  const list = useRef<HTMLUListElement>(null)
  const count = steps.length
  // Shows the newest step by scrolling before the browser paints. It hangs on the count, so the
  // redraws of a ticking clock leave the list where the reader has scrolled it.
  useLayoutEffect(() => {
    if (count > 0) list.current?.scrollTo({ top: list.current.scrollHeight })
  }, [count])
  // Has to come after the hooks, which must run in the same order in every drawing.
  if (count === 0) return null
  return (
    <ul ref={list} className={styles.steps}>
      {steps.map((step, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: steps are only ever added
        <li key={index}>
          <Icon name={stepIcon(step)} size={14} full />
          <span className={styles.clip} data-mono={isMonoActivityKind(step.type) || undefined}>
            {tr(step.detail || step.stage)}
          </span>
          <time>{step.at !== undefined && formatAgo(step.at, now, tr)}</time>
        </li>
      ))}
    </ul>
  )
}

function SubTasks({ rows }: { rows: readonly SubTask[] }) {
  const tr = useTr()
  if (rows.length === 0) return null
  // Rows that only stand for omitted ones aren't counted: two subtasks and one such row give 2.
  const count = rows.filter((row) => omittedText(row, tr) === undefined).length
  return (
    <>
      <h4 className={styles.head}>
        {tr('任务进度')} · {count}
      </h4>
      <ul className={styles.subTasks}>
        {rows.map((row) => {
          const omitted = omittedText(row, tr)
          // Such a row shows just its text, without an icon, a label or a state.
          return omitted ? (
            <li key={row.id} className={styles.dim}>
              {omitted}
            </li>
          ) : (
            <li key={row.id} data-status={row.status}>
              {row.status === 'done' && <Icon name="check" size={16} />}
              {row.status === 'failed' && <Icon name="close" size={16} />}
              {(row.status === 'queued' || row.status === 'running') && <i />}
              <span className={styles.clip}>{row.label}</span>
              <small>{subTaskState(row, tr)}</small>
            </li>
          )
        })}
      </ul>
    </>
  )
}
