/*
 * Checks how a user's organisations are loaded, merged with those held before, and read to tell
 * who an account is. The loading tests pass in their own functions for the two requests, so
 * malformed rows, delays and failures are made by hand. The later tests hand plain entries
 * straight to the functions. Objects are mostly compared with toEqual, which ignores keys whose
 * value is undefined, so a missing job title needs no mention.
 */
import { describe, expect, test } from 'vitest'
import { contactSubtitle } from '../im/contacts.ts'
import {
  isOrgDirectoryPartial,
  loadOrgDirectory,
  mergeOrgDirectory,
  orgIdentityByAccount,
  orgIdentityOf,
  orgMateAccounts,
  pickOrgEntry,
} from './orgDirectory.ts'

const acme = {
  id: 'o1',
  name: 'Acme',
  members: [
    { username: 'li', realName: '李雷', jobTitle: '工程师' },
    { username: 'han', realName: '' },
  ],
}
/**
 * The account li is in both organisations under different names, and only this one is marked as
 * primary, so it must win although Acme comes first.
 */
const bolt = {
  id: 'o2',
  name: 'Bolt',
  members: [{ username: 'li', realName: '雷子', deptName: '研发', primaryOrg: true }],
}

describe('loading', () => {
  // The numeric id and the null are dropped, which leaves two organisations to ask for members.
  const orgs = {
    ok: { orgs: [{ id: 'o1', name: 'Acme' }, { id: 'o2', name: 'Bolt' }, { id: 3, name: 'x' }, null] },
  }
  // Only the first row survives as a person. Its account becomes "li", the null name an empty
  // string, the number and the object are dropped, and the direction mark inside the job title is
  // removed.
  const people = [
    { username: ' Li ', realName: null, nickname: 7, jobTitle: 'Ed\u202eitor', deptName: {} },
    { username: 'x', agent: true },
    { username: 'y', kind: 'colleague' },
    { username: 'z', deleted: true },
    { username: ' ' },
    null,
  ]

  test('keeps the people, in the order of the organisations', async () => {
    // The first organisation answers last, so the expected order can't come from the order of
    // arrival.
    const wait = { o1: 5, o2: 0 } as Record<string, number>
    const directory = await loadOrgDirectory(
      async () => orgs,
      async (id) => {
        await new Promise((resolve) => setTimeout(resolve, wait[id]))
        return { ok: { members: people } }
      },
    )
    const members = [{ username: 'li', realName: '', jobTitle: 'Editor' }]
    expect(directory).toEqual({
      organizations: [
        { id: 'o1', name: 'Acme' },
        { id: 'o2', name: 'Bolt' },
      ],
      entries: [
        { id: 'o1', name: 'Acme', members },
        { id: 'o2', name: 'Bolt', members },
      ],
    })
  })

  test('names the organisations that failed', async () => {
    const directory = await loadOrgDirectory(
      async () => orgs,
      async (id) => {
        // One request throws and the other replies without a member list; both end up as text in
        // the joined error.
        if (id === 'o1') throw new Error('offline')
        return { ok: {} }
      },
    )
    expect(directory).toMatchObject({
      entries: [],
      error: 'Acme: offline; Bolt: Members could not be loaded',
    })
  })

  test.each([
    [async () => ({ error: 'HTTP 500' }), 'HTTP 500'],
    [async () => ({ ok: {} }), 'Organization directory could not be loaded'],
    [() => Promise.reject(new Error('offline')), 'offline'],
  ])('fails as a whole without a list', async (listOrgs, error) =>
    expect(await loadOrgDirectory(listOrgs, async () => ({}))).toEqual({ error }),
  )
})

test('a reload keeps members that failed to load and drops organisations that are gone', () => {
  // An empty list counts as loaded, so it replaces whatever was there, unlike missing members.
  const fresh = { ...bolt, members: [] }
  const organizations = [
    { id: 'o2', name: 'Bolt' },
    { id: 'o1', name: 'Acme Ltd' },
    { id: 'o3', name: 'New' },
  ]
  // o9 is no longer listed and goes, o1 keeps its old members under its new name, and o3 has never
  // had members, which makes the result partial.
  const merged = mergeOrgDirectory([acme, { ...acme, id: 'o9' }], { organizations, entries: [fresh] })
  expect(merged).toEqual([fresh, { ...acme, name: 'Acme Ltd' }, { id: 'o3', name: 'New' }])
  expect(isOrgDirectoryPartial(merged)).toBe(true)
  expect(mergeOrgDirectory([acme], { error: 'offline' })).toEqual([acme])
})

test('a person is who the main organisation says', () => {
  // There is no job title here: the identity comes whole from one membership and isn't filled up
  // from Acme.
  const main = { realName: '雷子', orgId: 'o2', orgName: 'Bolt', deptName: '研发' }
  expect(orgIdentityOf([acme, bolt], 'li')).toEqual(main)
  expect(orgIdentityOf([acme], 'li')?.jobTitle).toBe('工程师')
  expect(orgIdentityOf([acme], 'han')).toBeUndefined()
  // The copy of Acme comes last and isn't primary, so it can't replace Bolt. The account han has
  // no name and gets no identity, but still counts among the mates below.
  expect([...orgIdentityByAccount([acme, bolt, { ...acme, id: 'o4' }])]).toEqual([['li', main]])
  expect([...orgMateAccounts([acme, bolt, { id: 'o3', name: 'New' }])]).toEqual(['li', 'han'])
})

test('whoever can’t be told from somebody else by name and work is marked', () => {
  const staff = (username: string, deptName: string) => ({ username, realName: '王伟', deptName })
  const members = [staff('a', '质检'), staff('b', '仓储'), staff('c', '质检')]
  const identities = orgIdentityByAccount([{ id: 'o1', name: 'Acme', members }])
  expect([...identities].flatMap(([account, { hasDouble }]) => (hasDouble ? account : []))).toEqual([
    'a',
    'c',
  ])
})

const staffOf = (rows: Record<string, [realName: string, deptName: string]>) =>
  Object.entries(rows).map(([username, [realName, deptName]]) => ({ username, realName, deptName }))

// The columns are the title, the rows of Acme, the rows of Bolt and the expected notes. In the
// last case both organisations have two of the name, so the place comes last and doesn't count
// towards a look; a and c then look alike, and their accounts lead the notes.
test.each<[string, Record<string, [string, string]>, Record<string, [string, string]>, object]>([
  ['one person who works for both', { a: ['王伟', '质检'] }, { a: ['王伟', '质检'] }, { a: '质检' }],
  [
    'one in each, with the same work',
    { a: ['王伟', '质检'] },
    { b: ['王伟', '质检'] },
    { a: 'Acme · 质检', b: 'Bolt · 质检' },
  ],
  [
    'several in one, where a long name of theirs would hide what tells them apart',
    { a: ['王伟', '质检'], b: ['王伟', '仓储'] },
    { c: ['王伟', '质检'] },
    { a: '质检 · Acme', b: '仓储 · Acme', c: 'Bolt · 质检' },
  ],
  [
    'several in each, and two with the same work',
    { a: ['王伟', '质检'], b: ['王伟', '仓储'] },
    { c: ['王伟', '质检'], d: ['王伟', '销售'] },
    { a: 'a · 质检 · Acme', b: '仓储 · Acme', c: 'c · 质检 · Bolt', d: '销售 · Bolt' },
  ],
])('a name that two organisations have is told apart: %s', (_, acme, bolt, told) => {
  // Inside this test acme and bolt are the rows of the table, not the constants above.
  const identities = orgIdentityByAccount([
    { id: 'o1', name: 'Acme', members: staffOf(acme) },
    { id: 'o2', name: 'Bolt', members: staffOf(bolt) },
  ])
  const notes = [...identities].map(([id, one]) => [id, contactSubtitle(id, one.realName, one)])
  expect(Object.fromEntries(notes)).toEqual(told)
})

// Each case removes what the one before relied on: o2 is missing from the entries, then han has no
// name and so no identity, then no entry matches a membership, and finally there are no entries.
test.each([
  ['the main organisation', ['o1', 'o2'], ' LI ', 'o2'],
  ['any membership', ['o3', 'o1'], 'li', 'o1'],
  ['a membership without a name', ['o3', 'o1'], 'han', 'o1'],
  ['the first entry', ['o3', 'o4'], 'li', 'o3'],
  ['nothing', [], 'li', undefined],
])('of a profile’s entries, %s counts', (_, ids, account, picked) =>
  expect(
    pickOrgEntry(
      ids.map((org) => ({ org })),
      [acme, bolt],
      account,
    )?.org,
  ).toBe(picked),
)
