/** The letter at a place on the bar, from 0 at its top to 1, and whether the list has it. */
export function indexKeyAtFraction(keys: readonly string[], present: ReadonlySet<string>, fraction: number) {
  if (keys.length === 0 || !Number.isFinite(fraction)) return undefined
  const at = Math.min(keys.length - 1, Math.max(0, Math.floor(fraction * keys.length)))
  const key = keys[at]!
  return { key, jump: present.has(key) }
}
