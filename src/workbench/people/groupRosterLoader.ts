/*
 * Puts together who can take part in a group's workbench and keeps the answer for a short while.
 * The participants' rows decide who may appear; the group's members and agents decide who of them
 * stays, and remarks, nicknames and the org directory add names and subtitles. The loader holds
 * the request under way and the last roster in its closure, so each loader serves one user and one
 * group.
 */
import { colleagueNotes } from '#people/roster/colleagueNotes.ts'
import { type Clock, monotonicClock } from '#platform/clock.ts'
import { normalizeAccount, sameAccount } from '#shared/account/names.ts'
import { definedFields } from '#shared/definedFields.ts'
import { contactDisplayName, contactSubtitle } from '#shared/im/contacts.ts'
import { realNamesFor } from '#shared/im/realNames.ts'
import { loadOrgDirectory, type OrgEntry, orgIdentityByAccount } from '#shared/office/orgDirectory.ts'
import { filledText, isRecord, readRows } from '#shared/records.ts'
import { givenName } from '#shared/text/directionMarks.ts'

/** Somebody who can take part in a group's workbench. Fields that nobody here knows stay as they came. */
export interface GroupRosterEntry {
  kind: 'ai' | 'human' | 'bot'
  /** By which tasks and comments name them; no account. */
  id: string
  name: string
  avatar?: string
  subtitle: string
  /** The account of people and bots. */
  username?: string
  /** The real name that the whole group may read. */
  realName?: string
  nickname?: string
  self?: boolean
  /** By which they are found as well: the user's own name for them first, which may be empty. */
  aliases?: readonly string[]
  /**
   * Rows are spread into the entries, so whatever else the participants' answer carries travels
   * along unchecked.
   */
  [field: string]: unknown
}

interface Answer {
  ok?: unknown
  error?: string
}

type Reply = Promise<Answer>

/** What the roster is put together from. */
export interface RosterSources {
  /** Fails when they can't be had. */
  participants(): Promise<unknown>
  group(): Reply
  remarks(): Reply
  nicknames(): Reply
  orgs(): Reply
  org(id: string): Reply
}

interface Roster {
  participants: GroupRosterEntry[]
}

/**
 * Counted from when a roster arrived, not from when it was asked for.
 */
const freshMs = 5000

type Row = Record<string, unknown>

const field = (value: unknown, name: string) => (isRecord(value) ? value[name] : undefined)
const records = (rows: unknown) => readRows(rows, (row) => (isRecord(row) ? row : undefined))
/**
 * Keys are normalized accounts, so lookups must normalize too. If an account comes twice, the
 * later row counts.
 */
const textsBy = (rows: unknown, name: string) =>
  new Map(records(rows).map((row) => [normalizeAccount(row.username), givenName(row[name])]))

/** Members without a real name have a department too. */
const everybodyNamed = (orgs: readonly OrgEntry[]): OrgEntry[] =>
  orgs.map((org) => ({
    ...org,
    members: org.members?.map((member) => ({ ...member, realName: member.realName || member.username })),
  }))

async function buildRoster(me: string, conv: string, sources: RosterSources): Promise<Roster> {
  // A failed request for remarks or nicknames becomes an empty answer, and people merely go
  // without those names. Participants and the group aren't wrapped: if either fails, the whole
  // roster does.
  const optional = (asked: Reply) => asked.catch((): Answer => ({}))
  const [participants, group, remarks, nicknames, directory] = await Promise.all([
    sources.participants(),
    sources.group(),
    optional(sources.remarks()),
    optional(sources.nicknames()),
    loadOrgDirectory(sources.orgs, sources.org),
  ])
  const members = field(group.ok, 'members')
  const agents = field(group.ok, 'agents')
  // An answer that names another conversation is refused like one without members or agents, so
  // that one group's people can't turn up in another.
  if (field(group.ok, 'conv') !== conv || !Array.isArray(members) || !Array.isArray(agents))
    throw new Error(group.error || 'Group roster unavailable')

  const accounts = new Set(records(members).map(({ username }) => normalizeAccount(username)))
  const orgs = directory.entries ?? []
  const identities = orgIdentityByAccount(orgs)
  // Kept apart from `identities`, because here a username may stand in for the real name. `nameOf`
  // must not take that for a real one.
  const positions = orgIdentityByAccount(everybodyNamed(orgs))
  const remarkOf = textsBy(field(remarks.ok, 'remarks'), 'remark')
  const nicknameOf = textsBy(field(nicknames.ok, 'nicknames'), 'nickname')

  const rows = field(participants, 'participants')
  const bots = records(rows).flatMap(({ kind, name }) => (kind === 'bot' ? normalizeAccount(name) : []))
  // Bots may be among the members too; they are taken out before real names are worked out for
  // people.
  const people = [...accounts].filter((account) => !bots.includes(account))
  const realNamesOf = realNamesFor({ orgId: filledText(field(group.ok, 'orgId')) ?? '', people }, orgs)

  const nameOf = (username: string) => {
    const account = normalizeAccount(username)
    return contactDisplayName(username, {
      remark: remarkOf.get(account),
      realName: identities.get(account)?.realName,
      nickname: nicknameOf.get(account),
    })
  }

  const colleagues = records(agents).map(({ avatar, colleagueId, name, owner, title }) => ({
    colleagueId,
    avatar: filledText(avatar),
    name: givenName(name) ?? '',
    title: givenName(title) ?? '',
    owner: filledText(owner),
  }))
  // The key is the id just as it came, so a row finds its colleague only if type and value agree:
  // 7 doesn't find "7".
  const colleagueById = new Map(colleagues.map((one) => [one.colleagueId, one]))
  const noteOf = colleagueNotes(colleagues, ({ owner }) => (owner ? nameOf(owner) : ''))
  const colleague = (row: Row): GroupRosterEntry | undefined => {
    const known = colleagueById.get(row.id)
    // A colleague whom the group doesn't list, or who has no name besides the id, is left out.
    if (!known?.name || known.name === row.id) return
    const { avatar, name } = known
    const entry = { ...row, kind: 'ai' as const, id: String(row.id), name, avatar }
    return definedFields({ ...entry, subtitle: noteOf(known) })
  }
  const person = (row: Row, kind: 'human' | 'bot'): GroupRosterEntry | undefined => {
    const username = filledText(row.name)
    const account = normalizeAccount(username)
    // Only accounts among the group's members get in, for bots as for people. A row whose name
    // merely repeats its id is dropped.
    if (!username || !accounts.has(account) || username === row.id) return
    const name = nameOf(username)
    // `shared` alone becomes the `realName` that the group may read; `all` goes into the aliases,
    // for finding.
    const { all, shared } = realNamesOf(account)
    return {
      ...row,
      ...definedFields({ realName: shared, nickname: nicknameOf.get(account) }),
      kind,
      id: String(row.id),
      name,
      username,
      self: sameAccount(username, me),
      aliases: [remarkOf.get(account) ?? '', ...all],
      subtitle: contactSubtitle(username, name, positions.get(account)),
    }
  }
  const entryOf = (row: unknown) => {
    if (!isRecord(row)) return undefined
    if (row.kind === 'ai') return colleague(row)
    return row.kind === 'human' || row.kind === 'bot' ? person(row, row.kind) : undefined
  }
  return { participants: readRows(rows, entryOf) }
}

/** Reads who can take part; screens that ask at the same time share one answer. `force` reads it anew. */
export function groupRosterLoader(
  me: string,
  conv: string,
  sources: RosterSources,
  clock: Clock = monotonicClock,
) {
  // Set only while a request runs. It also tells which request is the latest when several overlap.
  let newest: Promise<Roster> | undefined
  let known: { roster: Roster; at: number } | undefined
  return (force = false): Promise<Roster> => {
    if (!me) return Promise.resolve({ participants: [] })
    if (!force && newest) return newest
    // An answer that is exactly 5000 ms old is read anew.
    if (!force && known && clock.now() - known.at < freshMs) return Promise.resolve(known.roster)
    // Dropped before asking, so if this request fails, the next call asks again and doesn't get
    // the old roster.
    known = undefined
    const building = buildRoster(me, conv, sources)
    newest = building
    const settled = (roster?: Roster) => {
      // When a forced request overtakes an older one, the older still answers its own callers but
      // may neither be kept nor clear `newest`.
      if (newest !== building) return
      newest = undefined
      if (roster) known = { roster, at: clock.now() }
    }
    // The second handler lets a later call try again after a failure, and keeps this branch from
    // ending as an unhandled rejection. Callers see the failure through `building` itself.
    building.then(settled, () => settled())
    return building
  }
}
