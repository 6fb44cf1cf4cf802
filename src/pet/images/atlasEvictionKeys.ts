/**
 * Chooses which cached pictures to drop after one was added. Keys that differ from the new one
 * just in their last segment go regardless of limits; the others go oldest first until both limits
 * hold.
 */
export interface AtlasEntry {
  key: string
  bytes: number
  lastUsed: number
}

const parentOf = (key: string) => key.slice(0, key.lastIndexOf('/') + 1)

/** What goes when `added` has come: other revisions of the same, then what was used longest ago. */
export function atlasEvictionKeys(
  entries: readonly AtlasEntry[],
  added: string,
  most: { bytes: number; entries: number },
): string[] {
  const isOutdated = ({ key }: AtlasEntry) => key !== added && parentOf(key) === parentOf(added)
  const staying = entries.filter((entry) => !isOutdated(entry))
  const dropped = entries.filter(isOutdated).map(({ key }) => key)
  let count = staying.length
  let bytes = staying.reduce((sum, entry) => sum + entry.bytes, 0)
  const oldestFirst = staying
    .filter(({ key }) => key !== added)
    .sort((a, b) => a.lastUsed - b.lastUsed || a.key.localeCompare(b.key))
  for (const entry of oldestFirst) {
    // With sizes 10, 10 and 10 and a limit of 20 bytes, one old entry goes.
    if (bytes <= most.bytes && count <= most.entries) break
    dropped.push(entry.key)
    bytes -= entry.bytes
    count--
  }
  return dropped
}
