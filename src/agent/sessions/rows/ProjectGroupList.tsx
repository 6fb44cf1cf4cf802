/*
 * Draws the groups and their sessions, but builds elements just for the part in view. The visible
 * stretch and the measured row heights go into visibleGroups, which returns the groups to draw, a
 * range of sessions for each, and the room for the groups before and behind. Empty blocks of that
 * height stand in for the rest, so the scroll height holds while rows come and go. Open state,
 * marks and actions belong to the caller.
 */
import { type RefObject, useEffect, useRef, useState } from 'react'
import type { SessionJobState } from '#shared/tasks/teamProgress.ts'
import { Card } from '#ui/kit/Card.tsx'
import type { MenuItem } from '#ui/kit/Menu.tsx'
import { useVisibleStretch } from '#ui/scroll/useVisibleStretch.ts'
import { ProjectGroupHeader } from './ProjectGroupHeader.tsx'
import type { ProjectGroup } from './projectGroups.ts'
import styles from './rows.module.css'
import { SessionCard } from './SessionCard.tsx'
import type { SessionListRow } from './sessionListRow.ts'
import { visibleGroups } from './visibleGroups.ts'

interface Props {
  groups: readonly ProjectGroup[]
  /** The keys of those that are open. */
  open: ReadonlySet<string>
  /** There are more sessions than those that are loaded. */
  countsTruncated: boolean
  /**
   * By session id; a session without an entry has no mark.
   */
  marks: ReadonlyMap<string, SessionJobState>
  /** The session that is open beside the list. */
  current?: string
  /**
   * The element around the list that scrolls; the list itself doesn't.
   */
  scroller: RefObject<HTMLElement | null>
  groupActions: (group: ProjectGroup) => readonly MenuItem[]
  sessionActions: (session: SessionListRow) => readonly MenuItem[]
  onToggle: (key: string) => void
  onOpen: (session: SessionListRow) => void
}

/** The sessions of a computer by their folders. What is out of sight only keeps its room, for there can be thousands. */
export function ProjectGroupList(props: Props) {
  const { groups, open, countsTruncated, marks, current, scroller, groupActions, sessionActions } = props
  const list = useRef<HTMLDivElement>(null)
  const stretch = useVisibleStretch(scroller, list)
  const heights = useRowHeights(list)
  // With the first heights an open group of 1000 sessions takes 44 + 1000 * 64 + 8 = 64052 pixels,
  // and a closed one 44. The blocks below must use these same heights, or rows would shift as one
  // scrolls.
  const { visible, before, after } = visibleGroups(groups, open, heights, stretch)
  return (
    <div ref={list}>
      <div style={{ height: before }} />
      {visible.map(({ group, from, to }) => {
        const { key, sessions } = group
        // For a closed group visibleGroups gives the range 0 to 0, so from and to matter while it
        // is open.
        const isOpen = open.has(key)
        return (
          <section key={key}>
            <ProjectGroupHeader
              group={group}
              isOpen={isOpen}
              count={`${sessions.length}${countsTruncated ? '+' : ''}`}
              mark={isOpen ? undefined : collapsedGroupMark(sessions, marks)}
              actions={() => groupActions(group)}
              onToggle={() => props.onToggle(key)}
            />
            {isOpen && (
              <div className={styles.rows}>
                <Card>
                  <div style={{ height: from * heights.session }} />
                  {sessions.slice(from, to).map((session) => (
                    <SessionCard
                      key={session.id}
                      session={session}
                      mark={marks.get(session.id)}
                      isCurrent={session.id === current}
                      actions={sessionActions}
                      onOpen={props.onOpen}
                    />
                  ))}
                  <div style={{ height: (sessions.length - to) * heights.session }} />
                </Card>
              </div>
            )}
          </section>
        )
      })}
      <div style={{ height: after }} />
    </div>
  )
}

/**
 * The order decides: with one session done and another running, the closed group shows "running".
 * If no session has a mark, find gives undefined and nothing is drawn.
 */
const strengths = ['running', 'error', 'done'] as const

/** What a closed group shows of its sessions. */
const collapsedGroupMark = (
  sessions: readonly SessionListRow[],
  marks: ReadonlyMap<string, SessionJobState>,
) => strengths.find((state) => sessions.some(({ id }) => marks.get(id) === state))

/** How high the rows are: people can enlarge their texts. */
function useRowHeights(list: RefObject<HTMLElement | null>) {
  // Guesses for the first drawing, before anything is measured. The gap isn't measured later and
  // stays at 8.
  const [heights, setHeights] = useState({ head: 44, session: 64, gap: 8 })
  useEffect(() => {
    // The first element of its kind speaks for the others, so rows of one kind have to be equally
    // high.
    const heightOf = (className: string | undefined) =>
      list.current?.querySelector<HTMLElement>(`.${className}`)?.offsetHeight
    // By then the page is laid out, so that looking costs nothing.
    const sizes = new ResizeObserver(() =>
      setHeights((before) => {
        // With no such row drawn, or one of height 0, the last known height stays. A height of 0
        // would make visibleGroups divide by zero.
        const head = heightOf(styles.group) || before.head
        const session = heightOf(styles.session) || before.session
        // Handing back the same object lets React skip the drawing; a new one each time would
        // redraw the list at every resize.
        return head === before.head && session === before.session ? before : { ...before, head, session }
      }),
    )
    // The list's element is there on every drawing, so the ref is filled before this effect runs.
    // Observing also reports once at the start, which brings the first measurement.
    sizes.observe(list.current!)
    return () => sizes.disconnect()
  }, [list])
  return heights
}
