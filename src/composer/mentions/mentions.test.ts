import { expect, test } from 'vitest'
import { mentionCandidates } from '#markdown/mentions/mentionCandidates.ts'
import { mentionedAccounts } from '#shared/im/mentions.ts'
import { mentionInDraft } from './mentionInDraft.ts'
import { mentionable, mentionInGroup, mentionRoster } from './mentionPeople.ts'

test.each([
  ['', '@小满 '],
  ['好的', '好的 @小满 '],
  ['好的 ', '好的 @小满 '],
  ['@', '@小满 '],
  ['好的 @', '好的 @小满 '],
])('"%s" goes on with "%s"', (draft, written) => expect(mentionInDraft(draft, '小满')).toBe(written))

test('members answer to remark, name and pinyin, and the right one is told by a name that all know', () => {
  const info = {
    members: ['lin', 'ming', 'me'].map((username) => ({ username, role: 'member' as const, joinedAt: 0 })),
    agents: [{ colleagueId: 'c1', name: '小满', title: '', avatar: '', owner: 'me', currentModelLabel: '' }],
  }
  const names: Record<string, object> = {
    lin: { remark: '夏夏', nickname: '林夏' },
    ming: { nickname: '周明' },
  }
  const fieldsOf = (account: string) => ({ account, ...names[account] })
  const nameOf = (account: string) => (account === 'lin' ? '夏夏' : '周明')
  const found = (query: string) =>
    mentionCandidates(mentionRoster(info, { fieldsOf }, query), 'me', query, nameOf)
  for (const query of ['夏', 'linxia', 'xiax', 'lin']) {
    expect(found(query).map(({ username }) => username)).toEqual(['lin'])
    expect(found(query)[0]).toMatchObject({ label: '夏夏', insert: '林夏' })
    const text = `@${found(query)[0]!.insert} 在吗`
    expect(mentionedAccounts(text, mentionable(mentionRoster(info, { fieldsOf })))).toEqual(['lin'])
  }
})

test('whoever is mentioned in a group is told from others of the same name', () => {
  const names: Record<string, object> = {
    lin: { remark: '欠钱不还', nickname: '小林' },
    lin2: { realName: '林默', nickname: '小林' },
    mia: { nickname: '小满' },
    gone: { remark: '前同事', nickname: '阿远' },
  }
  const group = {
    members: ['lin', 'lin2', 'mia'].map((username) => ({ username })),
    agents: [{ name: '小满', colleagueId: 'c1' }],
  }
  const mention = (username: string) =>
    mentionInGroup(group, { fieldsOf: (account) => ({ account, ...names[account] }) }, username)
  expect(['lin', 'lin2', 'mia', 'gone'].map(mention)).toEqual(['lin', '林默', 'mia', '阿远'])
})
