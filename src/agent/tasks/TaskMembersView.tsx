/*
 * Draws how far a task has come and what it has put out. The progress bar takes its numbers from
 * teamProgress. The log view shows a single log for a task with fewer than two members; for a team
 * it shows members grouped by role, each opening to its own log, with the merged log behind a
 * button. Times follow from the now that the caller passes in, so they advance only when it
 * renders again.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { isTaskFinished } from '#shared/tasks/backgroundTask.ts'
import { groupMembersByRole, memberProgress, teamProgress } from '#shared/tasks/teamProgress.ts'
import { formatElapsed } from '#shared/text/elapsed.ts'
import { counted } from '#shared/text/translate.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { FollowingLogView } from './FollowingLogView.tsx'
import type { ListedMember, ListedTask } from './readWork.ts'
import styles from './work.module.css'
import { emptyLogText, formatTokenCount, memberRoleLabel } from './workTexts.ts'

interface Props {
  task: ListedTask
  now: number
}

/**
 * A member's time is left out up to and including this: 1500 ms shows nothing, 1501 ms does.
 */
const shownElapsedMs = 1500

/** What a team is at, and how many of its members are done. */
export function TaskProgressBar({ task, now }: Props) {
  const tr = useTr()
  const { members, done, fraction } = teamProgress(task, now)
  const phase = task.kind === 'command' ? undefined : task.phase?.trim()
  // A lone member needs no bar, but a phase is worth showing by itself. A command never has its
  // phase shown, so with one member it gets nothing at all.
  if (members < 2 && !phase) return null
  return (
    <div className={styles.progress}>
      {phase && <p title={phase}>{phase}</p>}
      {members > 1 && (
        <div className={styles.bar}>
          <progress max={1} value={fraction} aria-label={tr('查看进度')} />
          {done}/{members} {tr('智能体')}
        </div>
      )}
    </div>
  )
}

/** The log of a task, or the members of a team with a log each. */
export function TaskMembersView({ task, now }: Props) {
  const tr = useTr()
  const [showsAll, setShowsAll] = useState(false)
  const { members = [] } = task
  // Used in two places: as the whole output without a team, or below the members once asked for.
  const merged = <FollowingLogView text={task.log} empty={emptyLogText(task, tr)} />
  if (members.length < 2) return merged
  // With a single group the heading is left out, as it would only name the role that everyone
  // shares.
  const groups = groupMembersByRole(members)
  return (
    <div className={styles.output}>
      {groups.map((group) => (
        <section key={group.role}>
          {groups.length > 1 && (
            <h4 className={styles.role}>
              {memberRoleLabel(group.role, tr)} {group.members.filter(({ done }) => done).length}/
              {group.members.length}
            </h4>
          )}
          <ul>
            {group.members.map((member) => (
              <Member
                key={`${member.memberIndex ?? ''} ${member.label}`}
                member={member}
                now={now}
                isFinished={isTaskFinished(task)}
              />
            ))}
          </ul>
        </section>
      ))}
      <Button kind="text" size="small" aria-expanded={showsAll} onClick={() => setShowsAll(!showsAll)}>
        {tr(showsAll ? '收起合并输出' : '看合并输出(全部 agent)')}
      </Button>
      {showsAll && merged}
    </div>
  )
}

function Member({ member, now, isFinished }: { member: ListedMember; now: number; isFinished: boolean }) {
  const tr = useTr()
  // Kept per member: the key of index and label lets an open log stay open when other members come
  // or go.
  const [isOpen, setIsOpen] = useState(false)
  // The end of the whole task is passed along, so that a member's state is worked out with it in
  // mind, not from its own record alone.
  const { status, idleMs, elapsedMs, stalled, tokens, toolCalls } = memberProgress(member, now, isFinished)
  // A stalled member keeps the text of its status; only the dot and an added icon tell that it is
  // stalled.
  const states = { done: tr('完成'), active: tr('活跃'), idle: `${tr('空闲')} ${formatElapsed(idleMs)}` }
  // Zero or missing counts are falsy and get filtered out, so a member that has used no tool shows
  // no tool count.
  const facts = [
    tokens && `${formatTokenCount(tokens)} tok`,
    toolCalls && counted(toolCalls, tr('工具')),
    states[status],
    elapsedMs > shownElapsedMs && formatElapsed(elapsedMs),
  ]
  // Put before the log only when there is one: an empty log has to stay empty for the view to show
  // its placeholder.
  const omitted = member.logTruncated ? `${tr('较早的日志已省略；完整成员报告见任务结果')}\n` : ''
  return (
    <li>
      <button
        type="button"
        className={styles.member}
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        <i className={styles.dot} data-status={stalled ? 'stalled' : status} />
        <span className={styles.label}>{member.label}</span>
        <span className={styles.meta}>{facts.filter(Boolean).join(' · ')}</span>
        {stalled && <Icon name="warn" size={14} full />}
        <Icon name={isOpen ? 'chevronDown' : 'chevronRight'} size={14} />
      </button>
      {isOpen && (
        <FollowingLogView text={member.log && omitted + member.log} empty={tr('这个 agent 还没有输出…')} />
      )}
    </li>
  )
}
