import { expect, test } from 'vitest'
import { mergeMomentPicks } from '../compose/mergeMomentPicks.ts'
import { fitImageBox, singleImageBox } from '../media/fitImageBox.ts'
import { mergeMomentPages } from '../posts/mergeMomentPages.ts'
import type { MomentPick } from '../queue/picks.ts'
import {
  type AudienceGroup,
  audienceContacts,
  audienceIsComplete,
  emptyAudience,
  type MomentAudience,
  normalizeAudience,
  toggleAudienceGroup,
  toggleAudienceUser,
} from './audience.ts'
import { audienceSummary, momentTimeLabel, visibilityBadgeOf, visibilityLabel } from './labels.ts'
import { type Moment, readMoment } from './moment.ts'

const same = (text: string) => text
const at = (...parts: [number, number, number, number?, number?, number?]) => new Date(...parts).getTime()

test.each<[string, number, number]>([
  ['刚刚', at(2026, 4, 20, 12, 0, 0), at(2026, 4, 20, 12, 0, 59)],
  ['刚刚', at(2026, 4, 20, 13), at(2026, 4, 20, 12)],
  ['59 分钟前', at(2026, 4, 20, 11, 0, 1), at(2026, 4, 20, 12)],
  ['1 小时前', at(2026, 4, 20, 10, 59), at(2026, 4, 20, 12)],
  ['昨天 22:50', at(2026, 4, 19, 22, 50), at(2026, 4, 20, 0, 20)],
  ['昨天 08:05', at(2026, 4, 19, 8, 5), at(2026, 4, 20, 12)],
  ['3月3日', at(2026, 2, 3), at(2026, 4, 20)],
  ['2025年12月31日', at(2025, 11, 31), at(2026, 4, 20)],
])('a post reads %s', (label, made, now) => expect(momentTimeLabel(made, now, same)).toBe(label))

const contacts = audienceContacts('me', ['lin', 'Emma', 'yuan'], ['emma', 'ME', 'zhou', 'zhou'])
const contact = (name: string) => contacts.find(({ username }) => username === name)!
const audience = (users: string[], groups: AudienceGroup[] = []): MomentAudience => ({
  users,
  groups,
  orgs: [],
})

test('colleagues come first, and nobody twice', () =>
  expect(contacts.map(({ kind, username }) => `${kind} ${username}`)).toEqual([
    'colleague emma',
    'colleague zhou',
    'friend lin',
    'friend yuan',
  ]))

test('somebody who leaves a whole group leaves the others chosen one by one', () => {
  const whole = toggleAudienceGroup('colleagues', audience(['emma', 'lin']), contacts)
  expect(whole).toEqual(audience(['lin'], ['colleagues']))
  const without = toggleAudienceUser(contact('emma'), whole, contacts)
  expect(without).toEqual(audience(['lin', 'zhou']))
  expect(toggleAudienceUser(contact('emma'), without, contacts)).toEqual(audience(['lin', 'zhou', 'emma']))
})

test.each<[unknown, MomentAudience]>([
  [null, emptyAudience],
  [{ users: ['a', 'a', '', 7], groups: ['friends', 'all'], orgs: 'x' }, audience(['a'], ['friends'])],
])('an audience of %j is read as what it is worth', (given, read) =>
  expect(normalizeAudience(given)).toEqual(read),
)

test('an audience is told in a line', () => {
  const line = (it: MomentAudience) => audienceSummary(it, same, (id) => `企业${id}`, same)
  expect(line({ users: ['a', 'b', 'c'], groups: ['colleagues'], orgs: ['1'] })).toBe(
    '全部同事、企业1、a、b、c',
  )
  expect(line(audience(['a', 'b', 'c', 'd', 'e']))).toBe('a、b、等 5 人')
  expect(visibilityLabel('exclude', 'a', same)).toBe('不给谁看:a')
  expect(visibilityBadgeOf('exclude', audience(['a'], ['friends']), same)).toBe('不给谁看 · 2')
  expect(visibilityBadgeOf('friends', emptyAudience, same)).toBeUndefined()
  expect([
    audienceIsComplete('include', emptyAudience),
    audienceIsComplete('private', emptyAudience),
  ]).toEqual([false, true])
})

const picks = (count: number, kind: MomentPick['kind'] = 'image') =>
  Array.from({ length: count }, (_, key) => ({ key: `${kind}${key}`, kind }) as MomentPick)

test.each([
  [3, picks(1, 'video'), 1, true],
  [0, picks(1, 'video'), 1, false],
  [8, picks(3), 9, true],
  [8, picks(1), 9, false],
])('%d photos and more give what a post can carry', (held, added, left, isTold) => {
  const merged = mergeMomentPicks(picks(held), added)
  expect([merged.picks.length, merged.note !== undefined]).toEqual([left, isTold])
})

test.each([
  [4000, 3000, 200, 150],
  [50, 50, 80, 80],
  [0, 0, 200, 240],
  [100, 4000, 80, 240],
])('a picture of %d x %d takes %d x %d', (width, height, ...box) => {
  const { height: shownHeight, width: shownWidth } = fitImageBox({ width, height }, singleImageBox)
  expect([shownWidth, shownHeight]).toEqual(box)
})

const post = (id: string, createdAt: number) => readMoment({ id, author: 'lin', createdAt })!
const merged = (list: Moment[], page: Moment[], isFirst: boolean) =>
  mergeMomentPages(list, page, isFirst)
    .map(({ id }) => id)
    .join('')

test('pages come together without what is gone', () => {
  const list = [post('d', 4), post('c', 3), post('a', 1)]
  expect(merged(list, [post('e', 5), post('b', 2)], true)).toBe('eba')
  expect(merged(list, [], true)).toBe('')
  expect(merged(list, [post('0', 1), post('b', 2)], false)).toBe('dcba0')
})

test.each([null, 'x', {}, { id: 'a' }, { id: 'a', author: 'b', createdAt: 1e20 }])('%j is no post', (given) =>
  expect(readMoment(given)).toBeUndefined(),
)

test('a post with broken parts keeps the others', () => {
  const given = {
    ...{
      id: 'a',
      author: 'lin',
      createdAt: 1,
      images: [null, { file: '' }, { file: 'f', video: { width: 'x' } }],
    },
    ...{ likes: ['yuan', 3], likeCount: -4, comments: [{}, { id: 'c', author: 'yuan' }], audience: 7 },
  }
  expect(readMoment(given)).toMatchObject({
    images: [{ file: 'f', video: { durationMs: 0, width: 0, height: 0 } }],
    likes: ['yuan'],
    likeCount: 1,
    comments: [{ id: 'c', text: '' }],
    visibility: 'friends',
  })
})
