/*
 * Checks the menu and the cutting of texts against one small roster, with the real findMentions
 * and mentionNameFor behind them. The user "me" is in the roster on purpose, so that a missing
 * exclusion shows up.
 */
import { expect, test } from 'vitest'
import { mentionCandidates } from './mentionCandidates.ts'
import { mentionSegments } from './mentionSegments.ts'

const roster = {
  agents: [{ name: 'Nova', colleagueId: 'c1' }],
  humans: [
    { username: 'lin', realName: '林陌' },
    { username: 'lin2', realName: '林小', kind: 'bot' },
    { username: 'me', realName: '我自己' },
  ],
}
/**
 * Stands in for the names that a user has given to others; whoever isn't in the record keeps the
 * username.
 */
const named = (names: Record<string, string>) => (username: string) => names[username] ?? username

test('an "@" offers AI colleagues first and never oneself', () => {
  const all = mentionCandidates(roster, 'me', '', named({ lin: '林陌', lin2: '林小' }))
  expect(all.map(({ key, insert, bot }) => [key, insert, bot])).toEqual([
    ['a:c1', 'Nova', undefined],
    ['h:lin', '林陌', undefined],
    ['h:lin2', '林小', true],
  ])
  // The query is trimmed and lowered to "no", which is found in "nova" but in no name of the two
  // other people.
  expect(mentionCandidates(roster, 'me', ' NO', named({})).map(({ label }) => label)).toEqual(['Nova'])
})

test('the menu shows and finds the user’s own name for somebody, and writes one that all know', () => {
  // Only the alias from nameOf holds the typed signs. The label shows that alias, while the
  // inserted name must be the real one.
  const [debtor, ...others] = mentionCandidates(roster, 'me', '欠钱', named({ lin: '欠钱不还' }))
  expect([debtor, others]).toMatchObject([{ label: '欠钱不还', insert: '林陌' }, []])
})

test('a text is cut at its mentions', () => {
  expect(mentionSegments('问 @林陌 和 @Me，a@b', [{ t: '林陌' }, { t: 'me', me: true }])).toEqual([
    { kind: 'text', text: '问 ' },
    { kind: 'at', text: '@林陌' },
    { kind: 'text', text: ' 和 ' },
    { kind: 'at', text: '@Me', me: true },
    { kind: 'text', text: '，a@b' },
  ])
  expect(mentionSegments('问 @谁', [{ t: '林陌' }])).toEqual([{ kind: 'text', text: '问 @谁' }])
})
