import { changeBetween } from './textChange.ts'

/** Finding another place in a text is as much as two letters. */
const placeEffort = 2

/** More pairs of letters than that aren't compared, and all from the first change to the last counts as written anew. */
const mostPairs = 40_000

/** How much it takes to make one text of another, in letters; `removal` is what counts for each that goes. */
export function writingEffort(before: string, after: string, removal: number) {
  const { from, text: fresh, to } = changeBetween(before, after)
  const old = before.slice(from, to)
  if (!old && !fresh) return 0
  if (old.length * fresh.length > mostPairs) return placeEffort + old.length * removal + fresh.length
  // What each beginning of the fresh text takes: if its last letter was kept, and if something was changed there.
  const kept = new Float64Array(fresh.length + 1).fill(Number.POSITIVE_INFINITY)
  const changed = kept.map((_, at) => placeEffort + at)
  kept[0] = 0
  for (let row = 0; row < old.length; row++) {
    let earlier = Number.POSITIVE_INFINITY
    for (let at = 0; at <= fresh.length; at++) {
      const removed = Math.min(changed[at]!, kept[at]! + placeEffort) + removal
      const written = at > 0 ? Math.min(changed[at - 1]!, kept[at - 1]! + placeEffort) + 1 : removed
      const best = Math.min(kept[at]!, changed[at]!)
      kept[at] = at > 0 && fresh[at - 1] === old[row] ? earlier : Number.POSITIVE_INFINITY
      changed[at] = Math.min(removed, written)
      earlier = best
    }
  }
  return Math.min(kept.at(-1)!, changed.at(-1)!)
}
