import { pinyinTable } from './pinyinTable.ts'

let index: ReadonlyMap<string, readonly string[]> | undefined

/** From each character to its syllables. It takes some milliseconds, so the first search makes it. */
function pinyinReadingIndex() {
  const readings = new Map<string, string[]>()
  for (const line of pinyinTable.split('\n')) {
    const colon = line.indexOf(':')
    if (colon < 1) continue
    const syllable = line.slice(0, colon)
    for (const character of line.slice(colon + 1)) {
      const known = readings.get(character)
      if (known) known.push(syllable)
      else readings.set(character, [syllable])
    }
  }
  return readings
}

/** How a character may be read in Mandarin, without tones and with "v" for "ü". */
export function readingsOf(character: string): readonly string[] {
  index ??= pinyinReadingIndex()
  return index.get(character) ?? []
}

const tokens = new Map<string, readonly string[]>()

/** What a character may stand for in a search: itself, a reading, its first letter. */
export function pinyinTokensOf(character: string): readonly string[] {
  const known = tokens.get(character)
  if (known) return known
  const readings = readingsOf(character)
  if (readings.length === 0) return [character]
  const found = new Set([character])
  for (const reading of readings) found.add(reading.charAt(0)).add(reading)
  for (const reading of readings) if (/^[ln]v/.test(reading)) found.add(reading.replace('v', 'u'))
  const all = [...found]
  tokens.set(character, all)
  return all
}
