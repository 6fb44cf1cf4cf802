import type { Section } from './Section.ts'

const boxesOfBoxes = ['moov', 'trak', 'udta', 'meta', 'ilst']
const places = ['\xa9xyz', 'loci']
const unused = new TextEncoder().encode('free')

/** Empties the boxes of a film that tell where it was taken: players skip those that are called unused. */
export function emptyMovie(
  section: Section,
  start = 0,
  end = section.bytes.length,
  keys: readonly string[] = [],
) {
  const { text, view } = section
  let known = keys
  for (let at = start; at + 8 <= end; ) {
    const [type, inner, next] = [text(at + 4, at + 8), at + 8, at + view.getUint32(at)]
    if (next < inner || next > end) return
    // The entries of a list are called by the numbers of their keys.
    const key = known[view.getUint32(at + 4) - 1]
    if (places.includes(type) || key?.includes('location')) {
      section.write(at + 4, unused)
      section.fill(inner, next)
    } else if (type === 'keys') known = readKeys(section, inner + 8, next)
    else if (boxesOfBoxes.includes(type)) {
      const isVersioned = type === 'meta' && next >= inner + 4 && view.getUint32(inner) === 0
      emptyMovie(section, isVersioned ? inner + 4 : inner, next, known)
    }
    at = next
  }
}

function readKeys({ text, view }: Section, start: number, end: number) {
  const keys: string[] = []
  for (let at = start; at + 8 <= end; at += Math.max(8, view.getUint32(at)))
    keys.push(text(at + 8, at + view.getUint32(at)))
  return keys
}
