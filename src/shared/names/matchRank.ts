import { Recent } from '../Recent.ts'
import { pinyinTokensOf } from './readings.ts'
import { normalizeSearchText } from './searchText.ts'

/** What somebody or something is found by. */
export interface NameEntry {
  /** Found by pinyin as well. */
  names: readonly (string | undefined)[]
  /** Account names, departments, job titles: found only as they are written. */
  literal?: readonly (string | undefined)[]
}

/** 0: the name itself, 1: its beginning, 2: read from its first character on, 3: somewhere inside. */
type NameRank = 0 | 1 | 2 | 3

const separators = /[\u0308\s'’‘`"·.:,，;；\-—_]/gu

/** Latin letters without accents and the usual Chinese characters: most names, which need no more than small letters. */
const plain = /^[\x20-\x7e\u4e00-\u9fff]*$/

/** The form in which names and what is typed are compared: "v" for "ü", no capitals, no separators. */
export function foldPinyinQuery(text: string) {
  const letters = plain.test(text) ? text : text.replace(/ü/gi, 'v').normalize('NFKD')
  return letters.toLowerCase().replace(separators, '')
}

/** Some thousand contacts with several names each are compared anew at each key. */
const foldedTexts = new Recent<string>(20_000)
const foldedNames = new Recent<{ text: string; initials: string }>(20_000)

const foldText = (text: string) => foldedTexts.get(text) ?? foldedTexts.set(text, foldPinyinQuery(text))

/** With `initials` a query must begin that reads a part of the name. */
function foldName(name: string) {
  const known = foldedNames.get(name)
  if (known) return known
  const text = foldPinyinQuery(name)
  let initials = ''
  for (const character of text) for (const token of pinyinTokensOf(character)) initials += token.charAt(0)
  return foldedNames.set(name, { text, initials })
}

/**
 * Whether the query reads the characters from `start` on: each gives its reading, its first letter, itself or, after
 * the first, nothing. With `allowPartial` the last syllable may be half typed; with `orLater` the reading may begin at
 * any later character too.
 */
function reads(
  characters: readonly string[],
  query: string,
  start: number,
  allowPartial: boolean,
  orLater: boolean,
): boolean {
  /** How much of the query may have been read so far. */
  let reached = [0]
  for (let at = start; at < characters.length && reached.length > 0; at++) {
    const next = at > start || orLater ? [...reached] : []
    for (const token of pinyinTokensOf(characters[at]!)) {
      for (const from of reached) {
        const end = from + token.length
        if (allowPartial && end > query.length && token.startsWith(query.slice(from))) return true
        if (!query.startsWith(token, from)) continue
        if (end === query.length) return true
        if (!next.includes(end)) next.push(end)
      }
    }
    reached = next
  }
  return false
}

function rankOfName(name: string, query: string, allowPartial: boolean): NameRank | undefined {
  const { text, initials } = foldName(name)
  const written = rankOfText(text, query)
  if (written === 0 || written === 1) return written
  if (!initials.includes(query.charAt(0))) return undefined
  const characters = [...text]
  if (reads(characters, query, 0, allowPartial, false)) return 2
  return written ?? (reads(characters, query, 1, allowPartial, true) ? 3 : undefined)
}

function rankOfText(text: string, query: string): NameRank | undefined {
  if (text === query) return 0
  if (text.startsWith(query)) return 1
  return text.includes(query) ? 3 : undefined
}

interface Options {
  /** The last syllable may be half typed. */
  allowFinalPinyinPartial?: boolean
}

/** How well an entry answers a search; the lower the better. */
export function rankNameMatch(entry: NameEntry, query: string, options: Options = {}): NameRank | undefined {
  return rankFolded(entry, foldPinyinQuery(query), options)
}

function rankFolded(
  { names, literal = [] }: NameEntry,
  query: string,
  { allowFinalPinyinPartial = false }: Options = {},
): NameRank | undefined {
  if (!query) return undefined
  let best: NameRank | undefined
  const take = (rank: NameRank | undefined) => {
    if (rank !== undefined && (best === undefined || rank < best)) best = rank
  }
  for (const name of names) if (name && best !== 0) take(rankOfName(name, query, allowFinalPinyinPartial))
  for (const text of literal) if (text && best !== 0) take(rankOfText(foldText(text), query))
  return best
}

/** The items that answer a search, best first; all of them while nothing is searched. */
export function sortByNameMatch<Item extends NameEntry>(items: readonly Item[], query: string): Item[] {
  const wanted = foldPinyinQuery(query)
  if (!wanted) return [...items]
  const byRank: [Item[], Item[], Item[], Item[]] = [[], [], [], []]
  for (const item of items) {
    const rank = rankFolded(item, wanted)
    if (rank !== undefined) byRank[rank].push(item)
  }
  return byRank.flat()
}

/** Whether an assistant or AI colleague answers a search; everybody does while nothing is searched. */
export function matchesNameQuery(
  { name, title, hostLabel }: { name: string; title?: string; hostLabel?: string },
  query: string,
): boolean {
  const wanted = normalizeSearchText(query)
  if (!wanted) return true
  const isWritten = [name, title, hostLabel].some(
    (text) => text && normalizeSearchText(text).includes(wanted),
  )
  return (
    isWritten ||
    rankNameMatch({ names: [name, title] }, query, { allowFinalPinyinPartial: true }) !== undefined
  )
}
