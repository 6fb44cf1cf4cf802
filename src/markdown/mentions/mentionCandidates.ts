/*
 * Builds the entries of an "@" menu from a roster and the typed query. Agents are matched by their
 * own name, people by what personNames yields once the caller's nameOf result has joined their
 * aliases. Both groups keep the order of the roster, and the prefixes "a:" and "h:" keep their
 * keys apart.
 */
import { mentionNameFor, type Person, personNames } from '#shared/im/mentions.ts'

export interface MentionRoster {
  humans: readonly (Person & { kind?: string })[]
  agents: readonly { name: string; colleagueId?: string; avatar?: string }[]
}

export interface MentionCandidate {
  key: string
  label: string
  /** What stands after the "@": a name that others know too. */
  insert: string
  agent: boolean
  username: string | null
  colleagueId?: string
  avatar?: string
  bot?: true
}

/** Whom an "@" menu offers for what was typed after the "@": AI colleagues first, never oneself. */
export function mentionCandidates(
  { humans, agents }: MentionRoster,
  me: string,
  query: string,
  nameOf: (username: string) => string,
): MentionCandidate[] {
  // An empty query stays an empty string, which is part of every string, so a bare "@" filters
  // nobody out by name.
  const wanted = query.trim().toLowerCase()
  const matches = (name: string) => name.toLowerCase().includes(wanted)
  const named = humans.map((person) => ({
    ...person,
    aliases: [...(person.aliases ?? []), nameOf(person.username)],
  }))
  // Oneself and the agents belong here too, though the menu leaves oneself out: mentionNameFor
  // gets the whole roster for choosing what to insert.
  const people = [...named, ...agents.map(({ name }) => ({ username: `agent:${name}`, nickname: name }))]

  return [
    ...agents
      .filter(({ name }) => matches(name))
      .map(({ name, colleagueId, avatar }) => ({
        key: `a:${colleagueId ?? name}`,
        label: name,
        insert: name,
        agent: true,
        username: null,
        colleagueId,
        avatar,
      })),
    ...named
      .filter((person) => person.username !== me && personNames(person).some(matches))
      .map((person) => {
        const { username } = person
        return {
          key: `h:${username}`,
          label: nameOf(username),
          insert: mentionNameFor(person, people),
          agent: false,
          username,
          ...(person.kind === 'bot' && { bot: true as const }),
        }
      }),
  ]
}
