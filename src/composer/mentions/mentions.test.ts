import { expect, test } from 'vitest'
import { mentionCandidates } from '#markdown/mentions/mentionCandidates.ts'
import { mentionedAccounts } from '#shared/im/mentions.ts'
import { mentionInDraft } from './mentionInDraft.ts'
import { mentionable, mentionRoster } from './mentionPeople.ts'

test.each([
  ['', '@小满 '],
  ['好的', '好的 @小满 '],
  ['好的 ', '好的 @小满 '],
  ['@', '@小满 '],
  ['好的 @', '好的 @小满 '],
])('"%s" goes on with "%s"', (draft, written) => expect(mentionInDraft(draft, '小满')).toBe(written))

test('members answer to remark, name and pinyin, and the right one is told', () => {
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
    const text = `@${found(query)[0]!.insert} 在吗`
    expect(mentionedAccounts(text, mentionable(mentionRoster(info, { fieldsOf })))).toEqual(['lin'])
  }
})
