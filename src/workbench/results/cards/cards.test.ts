import { expect, test } from 'vitest'
import type { GroupRosterEntry } from '../../people/groupRosterLoader.ts'
import { creatorOf } from '../creatorOf.ts'
import { resultLinks, resultMediaKind } from '../resultContent.ts'
import { cardWork } from './cardWork.ts'
import { coverArtFor } from './coverArt.ts'

const members: GroupRosterEntry[] = [
  { kind: 'ai', id: 'c1', name: '阿栗', subtitle: '' },
  { kind: 'bot', id: 'b1', name: '官网小修', subtitle: '' },
  { kind: 'human', id: 'p1', name: '林陌', subtitle: '' },
]
const nobody = { resultId: undefined, activeIds: [], mentionedIds: [] }

test.each<[string, string, string[], Partial<typeof nobody> | object, object]>([
  ['nobody', 'agent:c1', [], {}, { creatorLive: false, extraSavers: '', label: '' }],
  ['its own creator', 'agent:c1', ['c1'], {}, { creatorLive: true, extraSavers: '', label: '阿栗处理中' }],
  [
    'a bot beside a colleague who was only mentioned',
    'p1',
    ['bot:b1'],
    { resultId: 'r1', mentionedIds: ['c1', 'c9'] },
    {
      creatorLive: false,
      extraSavers: 'b1,agent:c1,agent:c9',
      liveExtraSavers: 'b1',
      label: '官网小修处理中',
    },
  ],
  ['somebody who has left', 'x', ['c9'], {}, { liveExtraSavers: 'agent:c9', label: '处理中' }],
  ['those of another discussion', 'p1', [], { resultId: 'r2', activeIds: ['c1'] }, { extraSavers: '' }],
])('a card tells of %s', (_, createdBy, working, presence, work) => {
  const atWork = { activeResultMap: new Map([['r1', working]]), queuedCounts: new Map([['r1', 2]]) }
  const told = cardWork({ id: 'r1', createdBy }, atWork, { ...nobody, ...presence }, members, (text) => text)
  expect(told).toMatchObject({ ...work, queuedCount: 2 })
})

test.each([
  ['agent:c1', '', { kind: 'ai', id: 'c1', name: '阿栗' }],
  ['b1', 'old', { kind: 'bot', id: 'b1', name: '官网小修' }],
  ['agent:c9', '小舟', { kind: 'ai', id: 'c9', name: '小舟' }],
  ['p9', '', { kind: 'human', id: 'p9', name: '' }],
])('who made a result is known by %s', (createdBy, createdName, creator) =>
  expect(creatorOf({ createdBy, createdName }, members)).toMatchObject(creator),
)

test.each([
  ['https://a.cn/x', '见 https://b.cn 和 https://a.cn/x', ['https://a.cn/x', 'https://b.cn']],
  ['https://lin:secret@a.cn/x', 'https://b.cn/f?token=1', []],
  ['', '没有', []],
])('the links of %j and %j let nobody in', (url, text, links) =>
  expect(resultLinks({ text, ...(url && { url }) })).toEqual(links),
)

test('a recording is heard, other files are opened', () => {
  const attachment = { fileId: 'f', size: 1, name: '晨会.M4A' }
  expect(resultMediaKind({ kind: 'file', attachment })).toBe('audio')
  expect(resultMediaKind({ kind: 'file', attachment: { ...attachment, name: 'a.pdf' } })).toBe('file')
  expect(resultMediaKind({ kind: 'image', attachment })).toBe('image')
})

test.each([
  ['file', 'a.b.pdf ', undefined, 'fold', 'FOLD · DOCUMENT', 'a.b.pdf '],
  ['file', 'x.m4a', undefined, 'signal', 'SIGNAL · AUDIO', 'x.m4a'],
  ['file', 'x.wasmodule', undefined, expect.any(String), 'FILE · ASSET', 'x.wasmodule'],
  ['video', 'x.mp4', undefined, 'ridge', 'VIDEO · CLIP', 'x.mp4'],
  ['link', '', 'https://WWW.example.cn/a?key=1', expect.any(String), 'LINK · WEB', 'example.cn'],
  ['link', '', 'nowhere', expect.any(String), 'LINK · WEB', '链接'],
] as const)('the cover of a %s, %s', (kind, name, url, motif, kicker, caption) => {
  const attachment = { fileId: 'f', name, size: 1 }
  const result = { id: 'r1', kind, text: '', ...(url ? { url } : { attachment }) }
  const art = coverArtFor(result, '链接')
  expect(art).toMatchObject({ motif, kicker, caption })
  expect(art).toEqual(coverArtFor({ ...result, text: 'another' }, '链接'))
})
