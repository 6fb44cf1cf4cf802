import { useEffect, useState, useSyncExternalStore } from 'react'
import { readImAux, writeImAux } from '#shared/im/auxStore.ts'
import { finiteNumber, isRecord, readRows } from '#shared/records.ts'
import { type DirectoryRow, isAway, type Standing } from './sections.ts'

/** By the ids of the colleagues. */
type Standings = ReadonlyMap<string, Standing>

/** Whoever joins while somebody looks at the list comes last. */
const newcomer: Standing = { activeAt: 0, isAway: true }

/** How they stand now. For a while after the start less is known than was before. */
const nextStandings = (rows: readonly DirectoryRow[], before: Standings): Standings =>
  new Map(
    rows.map((row) => {
      const { activeAt, colleague, presence } = row
      const known = before.get(colleague.id)
      return [
        colleague.id,
        {
          activeAt: Math.max(activeAt, known?.activeAt ?? 0),
          isAway: presence === 'unknown' ? (known?.isAway ?? false) : isAway(row),
        },
      ]
    }),
  )

function readKept(account: string): Standings {
  const read = (row: unknown) => {
    const { activeAt, id, isAway } = isRecord(row) ? row : {}
    if (typeof id !== 'string') return undefined
    return { id, activeAt: finiteNumber(activeAt) ?? 0, isAway: isAway === true }
  }
  return new Map(readRows(readImAux(account, 'colleagueStandings'), read).map((row) => [row.id, row]))
}

const isPageInSight = () => document.visibilityState === 'visible'
function followPageSight(listener: () => void) {
  document.addEventListener('visibilitychange', listener)
  return () => document.removeEventListener('visibilitychange', listener)
}

/**
 * Keeps everybody in their place for as long as the list is in sight, so that no row slips under a finger. What has
 * changed meanwhile counts from the next visit on, and after a start too. Beside a conversation the list may be there
 * all day: a visit also ends when the page is left.
 */
export function useStandings(rows: readonly DirectoryRow[], isShown: boolean, account: string) {
  const isInSight = useSyncExternalStore(followPageSight, isPageInSight) && isShown
  const [visit, setVisit] = useState(() => ({
    isInSight: false,
    standings: readKept(account),
  }))
  const isAnybodyThere = rows.length > 0
  const next = isAnybodyThere ? nextStandings(rows, visit.standings) : visit.standings
  const isFirst = isInSight && isAnybodyThere && visit.standings.size === 0
  if (isInSight !== visit.isInSight || isFirst)
    setVisit({ isInSight, standings: isInSight ? next : visit.standings })

  const kept = [...next].map(([id, standing]) => ({ ...standing, id }))
  useEffect(() => {
    if (isAnybodyThere) writeImAux(account, 'colleagueStandings', kept)
  }, [account, isAnybodyThere, JSON.stringify(kept)])
  return ({ colleague }: DirectoryRow) => visit.standings.get(colleague.id) ?? newcomer
}
