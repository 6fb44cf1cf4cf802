import { normalizeAccount } from '../account/names.ts'
import { urlPattern } from '../text/links.ts'

/** Someone who can be mentioned. */
export interface Person {
  username: string
  realName?: string
  nickname?: string
  aliases?: readonly string[]
}

export interface Mention {
  /** Place of the "@". */
  start: number
  /** Place after the name. */
  end: number
  username: string
  /** As it stands in the text. */
  name: string
}

/** Whose name it is counts in this order: an AI's name beats a real name, that a nickname, that any other. */
const classes = ['reserved', 'real', 'nick', 'other'] as const
type NameClass = (typeof classes)[number]

const isAgent = (account: string) => account.startsWith('agent:')

/** Who is meant by an account id or a name, each trimmed and in lower case. */
export function personNameIndex(people: readonly Person[]) {
  const accounts = new Set<string>()
  const names = new Map<string, Partial<Record<NameClass, Set<string>>>>()

  const file = (name: string | undefined, nameClass: NameClass, account: string) => {
    const key = name?.trim().toLowerCase()
    if (!key) return
    const entry = names.get(key) ?? {}
    names.set(key, entry)
    entry[nameClass] ??= new Set()
    entry[nameClass].add(account)
  }

  for (const { username, realName, nickname, aliases = [] } of people) {
    const account = normalizeAccount(username)
    if (!account) continue
    accounts.add(account)
    const ai = isAgent(account)
    file(realName, ai ? 'reserved' : 'real', account)
    file(nickname, ai ? 'reserved' : 'nick', account)
    for (const alias of aliases) file(alias, ai ? 'reserved' : 'other', account)
  }

  return {
    keys: () => [...new Set([...accounts, ...names.keys()])],

    known: (key: string) => accounts.has(key) || names.has(key),

    /** The one account behind the key; nothing when several share the name. */
    resolve(key: string): string | undefined {
      if (accounts.has(key)) return key
      const entry = names.get(key)
      const owners = classes.map((nameClass) => entry?.[nameClass]).find(Boolean)
      return owners?.size === 1 ? [...owners][0] : undefined
    },
  }
}

/** A name ends where no word goes on, be it after a full stop, colon or hyphen. */
const goesOn = /^(?:\w|[.:-]\w)/

export function findMentions(text: string, people: readonly Person[]): Mention[] {
  if (!text.includes('@')) return []
  const index = personNameIndex(people)
  const lengths = lengthsByInitial(index.keys())
  const mentions: Mention[] = []
  let from = 0
  for (let at = text.indexOf('@'); at >= 0; at = text.indexOf('@', from)) {
    from = at + 1
    if (at > 0 && /[\w@.+-]/.test(text[at - 1]!)) continue
    for (const length of lengths.get(text.charAt(from).toLowerCase().charAt(0)) ?? []) {
      const end = at + 1 + length
      const name = text.slice(at + 1, end)
      const key = name.toLowerCase()
      if (name.length < length || !index.known(key) || goesOn.test(text.slice(end, end + 2))) continue
      const username = index.resolve(key)
      if (username) mentions.push({ start: at, end, username, name })
      from = end
      break
    }
  }
  return mentions
}

/** How long the keys are that begin with a character, longest first. */
function lengthsByInitial(keys: readonly string[]) {
  const lengths = new Map<string, number[]>()
  for (const key of [...keys].sort((a, b) => b.length - a.length)) {
    const known = lengths.get(key.charAt(0)) ?? []
    if (known.at(-1) !== key.length) known.push(key.length)
    lengths.set(key.charAt(0), known)
  }
  return lengths
}

/** The accounts that a text mentions, each once. */
export const mentionedAccounts = (text: string, people: readonly Person[]) => [
  ...new Set(findMentions(text, people).map(({ username }) => username)),
]

export const mentionsAgent = (text: string, people: readonly Person[]) =>
  mentionedAccounts(text, people).some(isAgent)

/** What stands after the "@" so that it means this person and nobody else. */
export function mentionNameFor(person: Person, people: readonly Person[]): string {
  const index = personNameIndex(people)
  const account = normalizeAccount(person.username)
  const names = [person.realName, person.nickname, person.username].flatMap((name) => name?.trim() || [])
  return names.find((name) => index.resolve(name.toLowerCase()) === account) ?? person.username.trim()
}

/** A text for others, in which an "@" stands before no name that only the user knows. Web links stay as they are. */
export function mentionsForOthers(text: string, people: readonly Person[]): string {
  let shown = text
  const links = [...text.matchAll(urlPattern)]
  for (const { end, name, start, username } of findMentions(text, people).reverse()) {
    if (links.some(({ 0: link, index }) => index < start && end <= index + link.length)) continue
    const person = people.find((one) => normalizeAccount(one.username) === username)
    const known = [person?.realName, person?.nickname, person?.username]
    if (!person || known.some((one) => one?.trim().toLowerCase() === name.toLowerCase())) continue
    shown = shown.slice(0, start + 1) + mentionNameFor(person, people) + shown.slice(end)
  }
  return shown
}

export const personNames = ({ realName, nickname, username, aliases = [] }: Person): string[] => [
  ...new Set([realName, nickname, username, ...aliases].flatMap((name) => name?.trim() || [])),
]
