/*
 * Shows administrators the attendance settings as cards and everyone else a line saying they may
 * not change them. Settings owns one AttendanceGroups store and passes its reply to Cards, where a
 * tapped row describes what to edit as an OpenEditor. That opens the AttendanceEditor together
 * with the reply then on screen. A save marks the reply as old, and no editor opens again until a
 * fresh one has arrived.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { counted, type Translate } from '#shared/text/translate.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { useStore } from '#ui/useStore.ts'
import { OaErrorRetry } from '../../kit/OaErrorRetry.tsx'
import type { AttendanceViewProps } from '../AttendanceView.ts'
import { minutesAsHoursText } from '../rules/texts.ts'
import { AttendanceEditor } from './AttendanceEditor.tsx'
import { AttendanceGroups } from './AttendanceGroups.ts'
import type { OpenEditor } from './attendanceForm.ts'
import { groupName } from './groupName.ts'
import type { AttendanceGroupsReply, AttendanceProblem, OaAttendanceGroup } from './groupRecords.ts'
import styles from './groups.module.css'
import { NextDayGraceSummary } from './NextDayGraceSummary.tsx'

/** How an organisation works: its groups, who clocks in and where, and who is reminded. */
export function AttendanceGroupsScreen(props: AttendanceViewProps) {
  const tr = useTr()
  // Settings is a component of its own, so for anyone else no store is made and no settings are
  // requested.
  if (props.admin) return <Settings {...props} />
  return <p className={styles.state}>{tr('仅管理员可修改考勤设置')}</p>
}

function Settings(props: AttendanceViewProps) {
  const tr = useTr()
  // Made once per mount, so later renders keep the same store and its last reply.
  const [groups] = useState(() => new AttendanceGroups(props.organisation))
  const { error, isLoading, isOld, reply } = useStore(groups)
  // Without its people an editor would save that nobody is chosen.
  const people = useStore(props.organisation, ({ detail }) => detail)
  // The error of the settings comes first. One about the people counts only while they are not
  // ready, because a failed refresh leaves earlier people usable.
  const trouble = error || (people.isReady ? '' : people.error)
  // Either half may have failed, so the settings are always read again and the people only if they
  // are still missing.
  const retry = () => {
    void groups.reload()
    if (!people.isReady) void props.organisation.reloadRole()
  }
  // Editor and reply are kept as a pair, so an open sheet goes on with the reply it started from
  // even when the store loads a newer one.
  const editing = useOver<{ editor: OpenEditor; reply: AttendanceGroupsReply }>()
  const open = (editor: OpenEditor) => {
    // If the reload after a save failed, its error explains why nothing opens; otherwise the
    // reload is still under way.
    if (isOld) props.say(error || tr('加载中…'))
    else if (reply) editing.open({ editor, reply })
  }
  // Trouble is shown above the cards and does not replace them: once there is a reply and the
  // people are ready, the cards stay through a failed reload. The loading text appears only while
  // neither cards nor trouble can be shown.
  return (
    <div className={styles.page} aria-busy={isLoading || undefined}>
      {trouble && (
        <div className={styles.trouble}>
          <OaErrorRetry error={trouble} retry={retry} loading={isLoading || people.isLoading} />
        </div>
      )}
      {reply && people.isReady ? (
        <div data-old={isOld || undefined} className={styles.cards}>
          <Cards reply={reply} open={open} />
        </div>
      ) : (
        !trouble && <p className={styles.state}>{tr('加载中…')}</p>
      )}
      <Opened over={editing}>
        {(opened, close) => (
          <AttendanceEditor {...props} {...opened} close={close} saved={() => void groups.saved()} />
        )}
      </Opened>
    </div>
  )
}

interface CardsProps {
  reply: AttendanceGroupsReply
  open: (editor: OpenEditor) => void
}

function Cards({ reply: { groups, problems, settings }, open }: CardsProps) {
  const tr = useTr()
  const [showsMore, setShowsMore] = useState(false)
  const { statsSince } = settings
  // Without statsSince the first card invites to switch attendance on. Problems are keyed by their
  // whole content, so two identical ones would share a key.
  return (
    <>
      <Section title={tr(statsSince ? '考勤已启用' : '首次启用考勤')}>
        <Card>
          <Row
            title={tr('确认考勤名单')}
            note={statsSince || tr('确认无需打卡名单，缺卡统计从明天开始。')}
            onClick={() => open({ kind: 'roster' })}
          />
        </Card>
      </Section>
      <Section
        title={tr('考勤组')}
        note={
          <Button kind="text" size="small" icon="plus" onClick={() => open({ kind: 'group' })}>
            {tr('新建考勤组')}
          </Button>
        }
      >
        <Card>
          {groups.map((group) => (
            <Row
              key={group.id}
              title={groupName(group, tr)}
              note={<GroupNote group={group} />}
              onClick={() => open({ kind: 'group', group })}
            />
          ))}
        </Card>
      </Section>
      <Section title={tr('人员')}>
        <Card>
          <Row title={tr('调整人员考勤')} onClick={() => open({ kind: 'members' })} />
        </Card>
      </Section>
      <Section title={tr('位置、提醒与节假日')} open={showsMore} onToggle={() => setShowsMore(!showsMore)}>
        <Card>
          <Row title={tr('位置校验')} onClick={() => open({ kind: 'location' })} />
          <Row title={tr('考勤提醒')} onClick={() => open({ kind: 'reminders' })} />
          <Row title={tr('节假日')} onClick={() => open({ kind: 'holidays' })} />
        </Card>
      </Section>
      {problems.map((problem) => (
        <div key={JSON.stringify(problem)} className={styles.trouble}>
          <Notice tone="danger">{problemText(problem, tr)}</Notice>
        </div>
      ))}
    </>
  )
}

/**
 * The code itself is the text to translate; a missing account or day is left out along with its
 * dot.
 */
const problemText = ({ account, code, day }: AttendanceProblem, tr: Translate) =>
  [tr(code), account, day].filter(Boolean).join(' · ')

function GroupNote({ group }: { group: OaAttendanceGroup }) {
  const tr = useTr()
  const { memberCount, mode, nextDayGrace, requiredMinutes, workEnd, workStart } = group
  // Flexible groups have no fixed start or end to show, so they give the daily amount: 480
  // required minutes are passed on to be written as 8 hours.
  const hours = mode === 'flex' ? minutesAsHoursText(requiredMinutes, tr) : `${workStart}–${workEnd}`
  return (
    <span className={styles.lines}>
      <span>
        {hours} · {counted(memberCount, tr('人'))}
      </span>
      {mode === 'fixed' && <NextDayGraceSummary value={nextDayGrace} />}
    </span>
  )
}
