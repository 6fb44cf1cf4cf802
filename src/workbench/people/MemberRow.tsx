/*
 * Draws one row of the member list, with the face, name and role, and a word on the state while
 * the member is at work. The same content goes into a button or a plain block, depending on
 * whether there is work to open. For an AI colleague the background tray follows below.
 */
import { Tag } from '#ui/kit/Tag.tsx'
import type { BackgroundItem } from '../records/activity.ts'
import { saverKeyOf } from '../records/fields.ts'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import type { Workbench } from '../Workbench.ts'
import { BackgroundTray } from './BackgroundTray.tsx'
import type { GroupRosterEntry } from './groupRosterLoader.ts'
import styles from './MemberRow.module.css'
import { ParticipantAvatar } from './ParticipantAvatar.tsx'
import { RolePill } from './RolePill.tsx'

interface Props {
  workbench: Workbench
  member: GroupRosterEntry
  isWorking: boolean
  /** An AI colleague's work in the background; nothing while there is none. */
  background: readonly BackgroundItem[] | undefined
  /** Leads to what they work on. */
  onOpen: () => void
}

/**
 * One shared list, so that a colleague without background work hands the tray the same array on
 * each render.
 */
const nothing: readonly BackgroundItem[] = []

/** Somebody of the group. Whoever is at work leads to it. */
export function MemberRow({ workbench, member, isWorking, background, onOpen }: Props) {
  const tr = useWorkbenchTr()
  const { kind, name, subtitle } = member
  const who = (
    <>
      <span className={styles.face}>
        <ParticipantAvatar workbench={workbench} participant={member} members={[member]} size="lg" />
        {isWorking && <i />}
      </span>
      <span className={styles.text}>
        <span className={styles.name}>
          <b title={name}>{name}</b>
          {kind === 'human' ? <Tag tone="bare">{tr('人类')}</Tag> : <RolePill kind={kind} />}
        </span>
        {subtitle && <small title={subtitle}>{subtitle}</small>}
      </span>
      {isWorking && (
        <span className={styles.state}>
          {background ? tr('后台', 'Background') : tr('执行中', 'Working')}
        </span>
      )}
    </>
  )
  // Shared by both forms of the row. An undefined value leaves the attribute out, while false
  // would be written as "false".
  const row = {
    className: styles.row,
    'data-saver': saverKeyOf(member),
    'data-working': isWorking || undefined,
  }
  // The tray is mounted for an AI colleague even with no items, since it needs its own state to
  // fade out what has just ended. It stands beside the row's button because its entries are
  // buttons too, and buttons can't be nested.
  return (
    <li>
      {isWorking ? (
        <button type="button" {...row} onClick={onOpen}>
          {who}
        </button>
      ) : (
        <div {...row}>{who}</div>
      )}
      {kind === 'ai' && <BackgroundTray name={name} items={background ?? nothing} onOpen={onOpen} />}
    </li>
  )
}
