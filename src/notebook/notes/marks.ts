/** What stands at a place: where it ends and its texts, or no texts when it only looked like a mark. */
interface Found {
  end: number
  parts?: readonly string[]
}

/** Tells what mark of one kind begins at a place. It is asked from left to right, and so reads a text only once. */
type Kind = (text: string) => (at: number) => Found | undefined

type Rule = readonly [kind: Kind, put: (...parts: string[]) => string]

const markStarts = /[`[!]/g

/** Writes what the rules say in place of each mark, from left to right; the first rule that finds one has it. */
export function replaceMarks(text: string, ...rules: readonly Rule[]): string {
  const finders = rules.map(([kind, put]) => [kind(text), put] as const)
  let result = ''
  let copied = 0
  for (let at = nextStart(text, 0); at !== undefined; ) {
    let end = at + 1
    for (const [find, put] of finders) {
      const found = find(at)
      if (!found) continue
      end = found.end
      if (found.parts) {
        result += text.slice(copied, at) + put(...found.parts)
        copied = end
      }
      break
    }
    at = nextStart(text, end)
  }
  return result + text.slice(copied)
}

function nextStart(text: string, from: number) {
  markStarts.lastIndex = from
  return markStarts.exec(text)?.index
}

/** Backticks, a text without any, and as many backticks again: [whole, content]. */
export const codeSpan: Kind = (text) => (at) => {
  if (text[at] !== '`') return undefined
  const start = runEnd(text, at)
  const close = text.indexOf('`', start)
  if (close < 0) return { end: start }
  const end = runEnd(text, close)
  if (end - close !== start - at) return { end: start }
  return { end, parts: [text.slice(at, end), text.slice(start, close)] }
}

function runEnd(text: string, start: number) {
  let end = start
  while (text[end] === '`') end++
  return end
}

const bracketed =
  (opening: string): Kind =>
  (text) => {
    const closing = nextOf(text, /\]/g)
    const ending = nextOf(text, /\)/g)
    return (at) => {
      if (!text.startsWith(opening, at)) return undefined
      const label = at + opening.length
      const close = closing(label)
      if (text[close + 1] !== '(') return undefined
      const end = ending(close + 2)
      if (end === text.length) return undefined
      return { end: end + 1, parts: [text.slice(label, close), text.slice(close + 2, end)] }
    }
  }

/** ![alt](source): [alt, source]. */
export const image = bracketed('![')

/** [text](destination): [text, destination]. */
export const link = bracketed('[')

/** [[target]] or [[target|alias]]: [target, alias, whole]. */
export const wikiLink: Kind = (text) => {
  const targetEnd = nextOf(text, /[\]|\n]/g)
  const aliasEnd = nextOf(text, /[\]\n]/g)
  return (at) => {
    if (!text.startsWith('[[', at)) return undefined
    const bar = targetEnd(at + 2)
    const end = text[bar] === '|' ? aliasEnd(bar + 1) : bar
    const isWhole = bar > at + 2 && end !== bar + 1 && text.startsWith(']]', end)
    if (!isWhole) return undefined
    return {
      end: end + 2,
      parts: [text.slice(at + 2, bar), text.slice(bar + 1, end), text.slice(at, end + 2)],
    }
  }
}

/** Where the next of some characters stands, or the text's end. */
function nextOf(text: string, characters: RegExp) {
  const search = new RegExp(characters)
  let known = -1
  return (from: number) => {
    if (known < from) {
      search.lastIndex = from
      known = search.exec(text)?.index ?? text.length
    }
    return known
  }
}
