/*
 * Turns one line of Markdown into a flat list of text and wiki link nodes, and holds the sign
 * rules that the writing side shares. `parseInline` hands the line to an `InlineReader`, which
 * goes from sign to sign in a guarded copy of the text, tries a rule there and calls `read` again
 * for what lies between two marks. Nested spans add to the same `nodes`, so nesting shows in a
 * node's `marks` and not in a tree. A rule that returns `undefined` must have added nothing,
 * because its sign is then read as plain text. Places found in the guarded copy cut the original,
 * so both must stay equally long.
 */
import { signBehindAddress } from '#shared/text/links.ts'
import { guardSigns } from '#shared/text/ordinarySigns.ts'
import { type DocNode, type Mark, sameMarks } from './docNode.ts'

/**
 * It has no `g` flag, so that `test` keeps no place between calls; the patterns that replace are
 * built from its source with `g`.
 */
const escapable = /[\\`*_{}[\]()#+\-.!~|]/
const escapes = new RegExp(`\\\\(${escapable.source})`, 'g')

const unescapeMarkdown = (text: string) => text.replace(escapes, '$1')

/** Puts the backslash back before each mark. */
export const escapeMarkdown = (text: string) => text.replace(new RegExp(escapable, 'g'), '\\$&')

/** Where a rule may apply at all. */
const starts = /[\\`[<*_~]|https?:\/\//g

/** The text of one line. */
export function parseInline(text: string): DocNode[] {
  const reader = new InlineReader(text)
  reader.read(0, text.length, [])
  return joined(reader.nodes)
}

/**
 * `\*\*` arrives as two escaped nodes of one star and leaves as one of two. A wiki link has no
 * text and so keeps its neighbours apart.
 */
function joined(nodes: readonly DocNode[]) {
  const result: DocNode[] = []
  for (const node of nodes) {
    const last = result.at(-1)
    if (last?.text && node.text && sameMarks(last.marks, node.marks))
      result[result.length - 1] = { ...last, text: last.text + node.text }
    else result.push(node)
  }
  return result
}

/**
 * Reads from left to right by positions. What closes a mark is searched with `finder`, so that a text full of opened
 * marks is still read only once.
 */
class InlineReader {
  readonly nodes: DocNode[] = []
  readonly #text: string
  /** The same, place for place, to look for marks in. */
  readonly #signs: string
  readonly #closings = new Map<string, Finder>()
  readonly #underlineEnd: Finder
  readonly #labelEnd: Finder
  readonly #addressEnd: Finder
  readonly #italicEnd: Finder

  constructor(text: string) {
    this.#text = text
    const signs = guardSigns(text)
    this.#signs = signs
    this.#underlineEnd = finder(signs, /<\/u>/gi)
    // A backslash and the sign behind it are one match, so `\]` is passed over and doesn't end the
    // label.
    this.#labelEnd = finder(signs, /\\.|\]/g, (at) => signs[at] === ']')
    this.#addressEnd = finder(signs, /[)\s]/g)
    // A star behind a blank can't close: with "*a *b*" in `signs`, the search from 1 passes over 3
    // and gives 5.
    this.#italicEnd = finder(signs, /\\.|\*/g, (at) => signs[at] === '*' && !isBlank(signs[at - 1]))
  }

  read(from: number, to: number, marks: readonly Mark[]) {
    let plainFrom = from
    let at = from
    while (at < to) {
      // Nested calls share `starts`, so its place is set anew before each search. A match beyond
      // `to` belongs to the text around this span and counts as none.
      starts.lastIndex = at
      at = Math.min(starts.exec(this.#signs)?.index ?? to, to)
      if (at === to) break
      const before = this.nodes.length
      const end = this.#rule(at, to, marks)
      if (end === undefined) {
        // A run that failed is passed over whole, or its tail would be tried as a shorter mark:
        // "```" as "``", then as "`".
        at += this.#signs[at] === '`' || this.#isGap(at, to) ? this.#runLength(at, to) : 1
        continue
      }
      // The rule has already added its nodes, perhaps several, so the plain text that stood before
      // them goes in at the count taken before the rule ran.
      if (at > plainFrom) this.nodes.splice(before, 0, textNode(this.#text.slice(plainFrom, at), marks))
      at = end
      plainFrom = end
    }
    this.#add(this.#text.slice(plainFrom, to), marks)
  }

  #add(text: string, marks: readonly Mark[]) {
    if (text) this.nodes.push(textNode(text, marks))
  }

  /** Adds what begins at a place, and says where it ends. */
  #rule(at: number, to: number, marks: readonly Mark[]): number | undefined {
    const signs = this.#signs
    if (this.#isGap(at, to)) return undefined
    switch (signs[at]) {
      case '\\':
        if (at + 1 >= to || !escapable.test(signs[at + 1]!)) return undefined
        this.#add(signs[at + 1]!, within(marks, { type: 'escaped' }))
        return at + 2
      case '`':
        return this.#code(at, to, marks)
      case '[':
        return this.#wikiLink(at, to) ?? this.#link(at, to, marks)
      case 'h':
        return this.#address(at, to, marks)
      case '<':
        return /^<u>$/i.test(signs.slice(at, at + 3))
          ? this.#inside(at + 3, this.#underlineEnd(at + 3), 4, to, within(marks, { type: 'underline' }))
          : undefined
      case '~':
        return this.#pair('~~', at, to, within(marks, { type: 'strike' }))
      case '_':
        return this.#isGapInWord(at) ? undefined : this.#pair('__', at, to, within(marks, { type: 'bold' }))
      default:
        // The longest sign comes first: read as "**", "***a***" would have "*a" inside and a star
        // left over behind. A failed try has added nothing, so the next can start from the same
        // place.
        return (
          this.#pair('***', at, to, within(within(marks, { type: 'italic' }), { type: 'bold' })) ??
          this.#pair('**', at, to, within(marks, { type: 'bold' })) ??
          this.#italic(at, to, marks)
        )
    }
  }

  #runLength(at: number, to: number) {
    let end = at
    while (end < to && this.#signs[end] === this.#signs[at]) end++
    return end - at
  }

  /** More marks in a row than any sign has are a gap to fill in, or hide letters: "____", "****1234". */
  #isGap(at: number, to: number) {
    const mark = this.#signs[at]!
    return '*_~'.includes(mark) && this.#runLength(at, to) > (mark === '*' ? 3 : 2)
  }

  /** "年__月__日": within a word "__" is a mark only where "**" would be none, for only there the app writes it. */
  #isGapInWord(at: number) {
    if (!this.#signs.startsWith('__', at)) return false
    const end = this.#closing('__', at + 3)
    const before = this.#text.slice(Math.max(0, at - 20), at)
    const after = this.#text.slice(end + 2, end + 22)
    if (!/[\p{L}\p{N}_]$/u.test(before) && !/^[\p{L}\p{N}_]/u.test(after)) return false
    const words = this.#text.slice(at + 2, end)
    // "**" must work both before and behind the words for "__" to be a gap. If it would be plain
    // at either end, `bold` in writeInline.ts falls back to "__", so here that is a mark.
    return !isPlain(before, '**', words) && !isPlain(`**${words}`, '**', after)
  }

  #closing(mark: string, from: number) {
    let find = this.#closings.get(mark)
    if (!find) {
      find = askedInTurn((from) => this.#signs.indexOf(mark, from))
      this.#closings.set(mark, find)
    }
    return find(from)
  }

  #inside(from: number, end: number, closingLength: number, to: number, marks: readonly Mark[]) {
    // An end beyond `to` would cross the mark around it: in "**a *b** c*" the star at 4 finds its
    // end at 6, where the bold text stops, so it stays a star. A closing sign that wasn't found is
    // infinite and fails here too. This must come before `read`, which adds nodes.
    if (end + closingLength > to) return undefined
    this.read(from, end, marks)
    return end + closingLength
  }

  /** A mark and the next one like it, with something between them; one before a blank hides letters: "王**". */
  #pair(mark: string, at: number, to: number, marks: readonly Mark[]) {
    const from = at + mark.length
    if (!this.#signs.startsWith(mark, at) || isBlank(this.#signs[from])) return undefined
    return this.#inside(from, this.#closing(mark, from + 1), mark.length, to, marks)
  }

  #italic(at: number, to: number, marks: readonly Mark[]) {
    const next = this.#signs[at + 1]
    if (next === '*' || isBlank(next)) return undefined
    return this.#inside(at + 1, this.#italicEnd(at + 1), 1, to, within(marks, { type: 'italic' }))
  }

  #code(at: number, to: number, marks: readonly Mark[]) {
    const length = this.#runLength(at, to)
    const from = at + length
    const end = this.#closing('`'.repeat(length), from)
    if (end + length > to) return undefined
    const code = this.#text.slice(from, end)
    // One blank goes from either side if both are there and something stands between them: "`` `a`
    // ``" gives "`a`", but "` `" keeps its blank.
    const isPadded = code.length >= 2 && code.startsWith(' ') && code.endsWith(' ') && code.trim() !== ''
    this.#add(isPadded ? code.slice(1, -1) : code, within(marks, { type: 'code' }))
    return end + length
  }

  #wikiLink(at: number, to: number) {
    if (this.#signs[at + 1] !== '[') return undefined
    const from = at + 2
    const end = this.#closing(']]', from)
    // With another "[" before the end, the link is left to start further on: in "[[a [[b]]" it is
    // "b" that becomes one.
    if (end + 2 > to || this.#closing('[', from) < end) return undefined
    const [target = '', ...alias] = this.#text.slice(from, end).split('|')
    if (!target.trim()) return undefined
    this.nodes.push(wikiLink(target.trim(), alias.join('|').trim()))
    return end + 2
  }

  #link(at: number, to: number, marks: readonly Mark[]) {
    const labelEnd = this.#labelEnd(at + 1)
    if (labelEnd === at + 1 || !this.#signs.startsWith('](', labelEnd)) return undefined
    const from = labelEnd + 2
    const end = this.#addressEnd(from)
    if (end === from || end + 1 > to || this.#signs[end] !== ')') return undefined
    const href = this.#text.slice(from, end)
    const target = noteTarget(href)
    if (target) {
      const label = unescapeMarkdown(this.#text.slice(at + 1, labelEnd))
      this.nodes.push(wikiLink(target, label === target ? '' : label))
    } else this.read(at + 1, labelEnd, within(marks, { type: 'link', attrs: { href } }))
    return end + 1
  }

  #address(at: number, to: number, marks: readonly Mark[]) {
    const end = bareUrlEnd(this.#text, at, to)
    if (end - at <= 8) return undefined
    const href = this.#text.slice(at, end)
    this.#add(href, within(marks, { type: 'link', attrs: { href } }))
    return end
  }
}

const textNode = (text: string, marks: readonly Mark[]): DocNode =>
  marks.length ? { type: 'text', text, marks } : { type: 'text', text }

/** Whether a sign would be read as itself between two texts, as in "60*40". */
export const isPlain = (before: string, sign: string, after: string) =>
  !guardSigns(before + sign + after.slice(0, 20)).startsWith(sign, before.length)

const isBlank = (character: string | undefined) => character === undefined || /\s/.test(character)

const wikiLink = (target: string, alias: string): DocNode => ({ type: 'wikiLink', attrs: { target, alias } })

/** Inner marks stand first; one that is already there goes on. */
const within = (marks: readonly Mark[], mark: Mark) =>
  marks.some(({ type }) => type === mark.type) ? marks : [mark, ...marks]

function noteTarget(href: string) {
  if (!href.startsWith('#nb:')) return undefined
  try {
    // A broken percent sequence throws; the address is then kept as an ordinary link, as is one
    // with only blanks behind `#nb:`.
    return decodeURIComponent(href.slice(4)).trim() || undefined
  } catch {
    return undefined
  }
}

export const outsideUrls = new RegExp(`[\\s<>"'\`]|${signBehindAddress.source}`, 'u')
const afterUrls = '.,;:!?'

/** Where an address in running text ends: what closes a sentence or a bracket around it isn't part of it. */
export function bareUrlEnd(text: string, from: number, to = text.length) {
  const length = text.slice(from, to).search(outsideUrls)
  let end = length < 0 ? to : from + length
  const open = { '(': 0, '[': 0 }
  for (let at = from; at < end; at++) {
    if (text[at] === '(') open['(']++
    else if (text[at] === ')') open['(']--
    else if (text[at] === '[') open['[']++
    else if (text[at] === ']') open['[']--
  }
  for (; end > from; end--) {
    const last = text[end - 1]!
    if (last === ')' && open['('] < 0) open['(']++
    else if (last === ']' && open['['] < 0) open['[']++
    else if (!afterUrls.includes(last)) break
  }
  return end
}

/** Gives the first match at or after a place, or infinity. */
type Finder = (from: number) => number

/**
 * `pattern` needs the `g` flag: without it `lastIndex` is ignored, and a match that doesn't count
 * would be found again forever.
 */
const finder = (text: string, pattern: RegExp, counts: (at: number) => boolean = () => true) =>
  askedInTurn((from) => {
    pattern.lastIndex = from
    let match = pattern.exec(text)
    while (match && !counts(match.index)) match = pattern.exec(text)
    return match?.index ?? -1
  })

/** Asked from left to right it reads the text once. */
function askedInTurn(search: (from: number) => number): Finder {
  let from = 0
  let found = -1
  return (start) => {
    // No match lies between `from` and `found`, so a question in that stretch has the same answer:
    // 7 found from 3 also holds for 4 to 7. Infinity covers the rest of the text, and a start
    // before `from` is searched anew.
    if (start >= from && start <= found) return found
    from = start
    found = search(start)
    if (found < 0) found = Number.POSITIVE_INFINITY
    return found
  }
}
