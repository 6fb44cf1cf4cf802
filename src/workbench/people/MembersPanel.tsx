/*
 * Shows the members of a workbench as a column on a wide screen and as a drawer otherwise. Both
 * forms share the heading and the list, which read the same People store, so counts, working marks
 * and background items come from one view. Whether the drawer is open lives in the navigation
 * store: closing it writes there, and the change comes back through the subscription. Opening a
 * working member's row hands that member's key to the live stage.
 */
import { type RefObject, useEffect, useRef } from 'react'
import { fillPlaceholders } from '#shared/text/translate.ts'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { useDialog } from '#ui/layers/useDialog.ts'
import { useStore } from '#ui/useStore.ts'
import { saverKeyOf } from '../records/fields.ts'
import { navigationOf } from '../screen/Navigation.ts'
import { liveStageOf } from '../stage/LiveCards.ts'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import type { Workbench } from '../Workbench.ts'
import { MemberBeams } from './beams/MemberBeams.tsx'
import { MemberRow } from './MemberRow.tsx'
import styles from './MembersPanel.module.css'
import { peopleOf } from './People.ts'
import { Pulse } from './Pulse.tsx'

interface Props {
  workbench: Workbench
  /** It is a column beside the stage; else a drawer over it. */
  isWide: boolean
  /** Leaves the workbench, from the column's header. */
  onBack?: () => void
}

/** Who takes part in a workbench. The drawer and the beams lie over the next element around that has a position. */
export function MembersPanel({ workbench, isWide, onBack }: Props) {
  // Points at the column, where the beams read it, or at the drawer's dialog, where the keyboard
  // handling does.
  const list = useRef<HTMLDivElement>(null)
  if (!isWide) return <Drawer workbench={workbench} list={list} />
  return (
    <>
      <aside ref={list} className={styles.column}>
        <PageHeader title={<Heading workbench={workbench} />} onBack={onBack} />
        <Members workbench={workbench} />
      </aside>
      <MemberBeams list={list} />
    </>
  )
}

function Drawer({ workbench, list }: { workbench: Workbench; list: RefObject<HTMLDivElement | null> }) {
  const tr = useWorkbenchTr()
  const navigation = navigationOf(workbench)
  const isOpen = useStore(navigation, (view) => view.isMembersOpen)
  // Used by the backdrop, the close button and the dialog hook alike.
  const close = () => navigation.showMembers(false)
  // On a wide screen a column takes its place, which Back doesn't close.
  useEffect(() => () => navigation.showMembers(false), [navigation])
  // The drawer stays in the document while closed, so inert has to keep focus and clicks out of
  // it.
  return (
    <div className={styles.drawer} data-open={isOpen || undefined} inert={!isOpen}>
      <button type="button" className={styles.backdrop} aria-hidden="true" tabIndex={-1} onClick={close} />
      <div ref={list} className={styles.side} role="dialog" aria-label={tr('群成员')} tabIndex={-1}>
        <header className={styles.head}>
          <h2>
            <Heading workbench={workbench} />
          </h2>
          <IconButton icon="close" label={tr('关闭')} onClick={close} />
        </header>
        <div className={styles.list}>
          <Members workbench={workbench} />
        </div>
      </div>
      {isOpen && <OpenDialog dialog={list} close={close} />}
    </div>
  )
}

/** The keyboard goes into the drawer while it is open; Back is answered by the screen. */
function OpenDialog({ dialog, close }: { dialog: RefObject<HTMLElement | null>; close: () => void }) {
  // A hook can't be called conditionally, so it sits in a component of its own that is mounted
  // only while the drawer is open; unmounting ends its effects.
  useDialog(dialog, close, { kind: 'sheet', leavesBack: true })
  return null
}

function Heading({ workbench }: { workbench: Workbench }) {
  const tr = useWorkbenchTr()
  const count = useStore(peopleOf(workbench), ({ members }) => members.length)
  // Counts the working keys as the focus holds them, without matching them here against the member
  // list.
  const n = useStore(peopleOf(workbench), ({ focus }) => focus.workingSavers.size)
  return (
    <span className={styles.heading}>
      {tr('群成员')}
      {count > 0 && <small>{count}</small>}
      {n > 0 && (
        <span className={styles.busy}>
          <Pulse />
          {fillPlaceholders(tr('{n} 位协作中'), { n })}
        </span>
      )}
    </span>
  )
}

function Members({ workbench }: { workbench: Workbench }) {
  const tr = useWorkbenchTr()
  const people = peopleOf(workbench)
  const { focus, members, status } = useStore(people)
  // The error gives way to known members: if three were read and a later refresh fails, the three
  // stay listed and no retry button appears. The button shows only when the list is empty, and
  // pressing it sets the status to loading, which swaps it for the waiting text.
  if (members.length === 0)
    return (
      <div className={styles.empty} role="status">
        {status === 'error' ? (
          <Button icon="refresh" onClick={() => void people.retry()}>
            {tr('重新加载成员')}
          </Button>
        ) : (
          tr(status === 'loading' ? '加载中…' : '暂无成员')
        )}
      </div>
    )
  return (
    <ul className={styles.members}>
      {members.map((member) => {
        // Two keys are in play. Work and the live stage go by the saver key, while background
        // items are looked up by the bare member id, and only for AI colleagues. The React key
        // joins kind and id, so equal ids of different kinds don't clash.
        const saver = saverKeyOf(member)
        return (
          <MemberRow
            key={`${member.kind} ${member.id}`}
            workbench={workbench}
            member={member}
            isWorking={focus.workingSavers.has(saver)}
            background={member.kind === 'ai' ? focus.background.get(member.id) : undefined}
            onOpen={() => liveStageOf(workbench).focusWorkingMember(saver)}
          />
        )
      })}
    </ul>
  )
}
