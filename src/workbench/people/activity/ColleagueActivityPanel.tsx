/*
 * Shows on one card what an AI colleague is doing: a headline with its running time, a few
 * counters, a phase bar, and below them either a short peek or the full details. A store supplies
 * the latest activity and whether reading it failed; sessionViewOf condenses that, and
 * deriveActivityPhase turns it into a phase and a headline. The exported component keys the inner
 * one by id, so another colleague gets a fresh store and folded details.
 */
import { useId, useState } from 'react'
import { fillPlaceholders } from '#shared/text/translate.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { useStore } from '#ui/useStore.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import type { GroupRosterEntry } from '../groupRosterLoader.ts'
import { ActivityDetails } from './ActivityDetails.tsx'
import { ActivityPeek } from './ActivityPeek.tsx'
import { activityPhases, deriveActivityPhase, sessionViewOf } from './activityPhase.ts'
import { ColleagueActivity } from './ColleagueActivity.ts'
import styles from './ColleagueActivityPanel.module.css'
import { PhaseBar } from './PhaseBar.tsx'
import { WorkingNow } from './WorkingNow.tsx'

interface Props {
  workbench: Workbench
  /** The AI colleague's. */
  id: string
  member?: GroupRosterEntry | undefined
}

/** What an AI colleague is doing at this moment, on a card of the stage. */
export const ColleagueActivityPanel = (props: Props) => <Panel key={props.id} {...props} />

function Panel({ workbench, id, member }: Props) {
  const tr = useWorkbenchTr()
  const details = useId()
  const [isOpen, setIsOpen] = useState(false)
  // Made in the state initializer, so further renders don't build another store. It stays bound to
  // the id of the first render, which is why the panel must be mounted anew when the id changes.
  const [colleague] = useState(() => new ColleagueActivity(workbench, id))
  const { activity: known, hasFailed } = useStore(colleague)
  // After a failure the headline, counters and peek act as if nothing were known, while the
  // details and the start of the clock still use the last known activity.
  const activity = hasFailed ? undefined : known
  const session = sessionViewOf(id, activity)
  const { headline, phase } = deriveActivityPhase(activity, hasFailed, session, tr)
  // Pairs of a text and its count; a count of 0 leaves its tag out.
  const counters = [
    [tr('工具 {n}'), session.toolCount],
    [tr('子代理 {n}'), session.runningSubagents],
    [tr('后台 {n}'), session.runningBackground],
  ] as const
  return (
    <section className={styles.panel}>
      <WorkingNow
        headline={headline}
        isIdle={!session.isLive}
        toldAt={sessionViewOf(id, known).context?.at}
        firstSeenAt={colleague.firstSeenAt}
      />
      <div className={styles.facts}>
        {counters.map(([text, n]) => n > 0 && <Tag key={text}>{fillPlaceholders(text, { n })}</Tag>)}
        <button
          type="button"
          className={styles.toggle}
          aria-expanded={isOpen}
          aria-controls={isOpen ? details : undefined}
          onClick={() => setIsOpen(!isOpen)}
        >
          {tr(isOpen ? '收起详情' : '展开详情')}
          <Icon name={isOpen ? 'chevronUp' : 'chevronDown'} size={14} />
        </button>
      </div>
      <PhaseBar
        label={tr('本体执行阶段')}
        phases={activityPhases.map(([, name]) => tr(name))}
        current={activityPhases.findIndex(([name]) => name === phase)}
      />
      {isOpen ? (
        <div id={details}>
          <ActivityDetails
            workbench={workbench}
            id={id}
            member={member}
            activity={known}
            hasFailed={hasFailed}
          />
        </div>
      ) : (
        <ActivityPeek
          activity={activity}
          hasFailed={hasFailed}
          session={session}
          open={() => setIsOpen(true)}
        />
      )}
    </section>
  )
}
