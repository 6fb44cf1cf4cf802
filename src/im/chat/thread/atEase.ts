import { useEffect, useEffectEvent, useState } from 'react'
import type { ImMessage } from '#shared/im/messages.ts'
import { betweenKeys } from '#ui/keyboard/betweenKeys.ts'

type Rows = readonly ImMessage[]

/** So many messages are drawn between two keys without holding them up. */
const fewRows = 3
/** Of very many that part is drawn at a time, so that the thread never stays far behind. */
const part = 4

/** Nothing but messages of others has come to the end since. */
function hasOnlyHeard(before: Rows, rows: Rows) {
  const last = before.at(-1)
  const isLonger = last !== undefined && rows.length > before.length
  return isLonger && rows[before.length - 1] === last && rows[0] === before[0] && !rows.at(-1)!.local
}

/** What is drawn next: of what others have written only the first few. */
export function nextRows(drawn: Rows, known: Rows): Rows {
  const missing = known.length - drawn.length
  const step = Math.max(fewRows, Math.ceil(missing / part))
  return hasOnlyHeard(drawn, known) && step < missing ? known.slice(0, drawn.length + step) : known
}

/**
 * The messages of a chat, a few at a time: however much others write, whoever types is served first. With `atOnce`
 * nothing is put off.
 */
export function useRowsAtEase(known: Rows, atOnce: boolean): Rows {
  const [drawn, setDrawn] = useState(known)
  const isBehind = !atOnce && hasOnlyHeard(drawn, known)
  if (!isBehind && drawn !== known) setDrawn(known)
  const drawMore = useEffectEvent(() => setDrawn(nextRows(drawn, known)))
  useEffect(() => {
    if (!isBehind) return
    return betweenKeys(drawMore)
  }, [drawn, isBehind])
  return isBehind ? drawn : known
}
