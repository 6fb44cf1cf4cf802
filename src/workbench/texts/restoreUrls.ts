import { redactUrls } from './redactUrls.ts'
import { secretAddresses } from './secretAddresses.ts'

/** How much of the text on either side of a host tells it from others. */
const near = 48
/** Past how many others of its host an address is looked for. */
const farthest = 60

/** A host as it stands in a text. */
interface Place {
  at: number
  end: number
  before: string
  after: string
  /** Pairs of letters around it in its line: they tell words, in any language. */
  pairs: ReadonlySet<string>
}

/**
 * What somebody has made of a text that `redactUrls` has shown them, with its addresses whole again: each where its host
 * now stands among the same words. Those whose host they have taken away are gone. Words that were begun over an older
 * version may have addresses of that one, too.
 */
export function restoreUrls(edited: string, original: string, older = ''): string {
  if (edited === redactUrls(original)) return original
  const fits = [...fitsIn(edited, original), ...fitsIn(edited, older)]
  const used = new Set<string>()
  const restored = new Map<number, { place: Place; whole: string }>()
  for (const { name, place, whole } of fits.sort((one, other) => other.likeness - one.likeness)) {
    if (used.has(name) || restored.has(place.at)) continue
    used.add(name)
    restored.set(place.at, { place, whole })
  }
  let text = ''
  let from = 0
  for (const { place, whole } of [...restored.values()].sort((one, other) => one.place.at - other.place.at)) {
    text += edited.slice(from, place.at) + whole
    from = place.end
  }
  return text + edited.slice(from)
}

/** Where each hidden address of a text may belong in what was made of it, and how well. */
function fitsIn(edited: string, original: string) {
  const shown = redactUrls(original)
  const hosts = new Map<string, { places: readonly Place[]; seen: number }>()
  const times = new Map<string, number>()
  let hidden = 0
  return secretAddresses(original).flatMap(({ end, host, start }) => {
    const was = placeAt(shown, start - hidden, host)
    hidden += end - start - host.length
    const { places, seen } = hosts.get(host) ?? { places: placesOf(host, edited), seen: 0 }
    hosts.set(host, { places, seen: seen + 1 })
    const whole = original.slice(start, end)
    const time = (times.get(whole) ?? 0) + 1
    times.set(whole, time)
    return places
      .slice(Math.max(0, seen - farthest), seen + farthest)
      .filter((place) => isAlone(place, was))
      .map((place) => ({ place, name: `${time} ${whole}`, whole, likeness: likeness(was, place) }))
  })
}

function placeAt(text: string, at: number, host: string): Place {
  const end = at + host.length
  const before = text.slice(Math.max(0, at - near), at)
  const after = text.slice(end, end + near)
  const line = `${before.slice(before.lastIndexOf('\n') + 1)}\n${after.split('\n', 1)[0]}`
  const pairs = new Set(Array.from({ length: line.length - 1 }, (_, from) => line.slice(from, from + 2)))
  return { at, end, before, after, pairs }
}

function placesOf(host: string, text: string) {
  const places: Place[] = []
  for (let at = text.indexOf(host); at >= 0; at = text.indexOf(host, at + host.length))
    places.push(placeAt(text, at, host))
  return places
}

/** Whether it is no part of an address or of a longer name; what preceded it before may do so. */
const isAlone = ({ after, before }: Place, was: Place) =>
  !/^[\w/:-]/.test(after) && (before.at(-1) === was.before.at(-1) || !/[\w./@-]$/.test(before))

/** The words of the line count most, then what stands before it, which mostly says what a link is. */
function likeness(one: Place, other: Place) {
  let words = 0
  for (const pair of one.pairs) if (other.pairs.has(pair)) words++
  let before = 0
  while (before < one.before.length && one.before.at(-1 - before) === other.before.at(-1 - before)) before++
  let after = 0
  while (after < one.after.length && one.after[after] === other.after[after]) after++
  return (words * (near + 1) + before) * (near + 1) + after
}
