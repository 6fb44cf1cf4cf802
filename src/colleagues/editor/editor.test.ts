import { beforeEach, expect, test } from 'vitest'
import { hostDrafts } from '#hosts/hostDrafts.ts'
import type { AiColleague } from '#people/roster/colleague.ts'
import type { RosterView } from '#people/roster/Roster.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { ColleagueSkills } from './ColleagueSkills.ts'
import { type EditorTarget, ProfileDraft } from './ProfileDraft.ts'

type Answer = object | Error

const tooOld = new Error('Unknown method: colleagues.draftPersona')

beforeEach(() => hostDrafts.forget())

/** A draft whose computers answer in turn; what they were asked stands in `asked`. */
function setUp(
  target: EditorTarget,
  answers: (Answer | Promise<Answer>)[] = [],
  hosts: Partial<HostRow>[] = [{ device: 'a', online: true }],
) {
  const asked: [method: string, params: object, host: string][] = []
  const ctl = {
    username: 'ann',
    host: 'a',
    changes: { subscribe: () => () => {} },
    reachOf: () => 'there',
    async command(method: string, params: object, _timeout: number, host: string) {
      asked.push([method, params, host])
      const answer = await answers.shift()
      if (answer instanceof Error) throw answer
      return answer
    },
  } as unknown as MultiNodeController
  const rows: Partial<AiColleague>[] = []
  const roster = { refresh: async () => {}, snapshot: () => ({ rows }) as unknown as RosterView }
  const draft = new ProfileDraft(ctl, target, roster)
  draft.meetHosts(hosts as HostRow[])
  return { asked, ctl, draft, rows }
}

const profile = { name: ' 阿磊 ', title: '前端', avatar: '', persona: '' }
const written = { name: '阿磊', title: '前端', avatar: '', persona: '' }

test('a colleague who came to be without their knowledge bases is changed, not made again', async () => {
  const { asked, draft } = setUp({ kind: 'create' }, [
    { colleague: { id: 'c1', kbIds: ['k1'] } },
    { colleague: { id: 'c1', kbIds: ['k1', 'k2'] } },
  ])
  draft.edit({ ...profile, usesKnowledge: true })
  draft.toggleKnowledge('k1')
  draft.toggleKnowledge('k2')
  expect(await draft.save()).toBe('some')
  expect(draft.snapshot()).toMatchObject({ isSaving: false, error: expect.stringContaining('知识库') })
  expect(await draft.save()).toBe('all')
  const kbIds = ['k1', 'k2']
  expect(asked).toEqual([
    ['colleagues.create', { ...written, kbIds }, 'a'],
    ['colleagues.update', { id: 'c1', ...written, kbIds }, 'a'],
  ])
})

test.each([
  ['changed, if there', [{ id: 'new', hostId: 'a', name: '阿磊' }], 'colleagues.update'],
  ['made, if not', [], 'colleagues.create'],
])('a colleague whose making nobody confirmed is %s', async (_, arrived, method) => {
  const { asked, draft, rows } = setUp({ kind: 'create' }, [new Error('电脑端无响应'), {}])
  rows.push({ id: 'old', hostId: 'a', name: '阿磊' })
  draft.edit(profile)
  await draft.save()
  rows.push(...arrived)
  draft.edit({ name: '小磊' })
  expect(await draft.save()).toBe('all')
  expect(asked.map(([method]) => method)).toEqual(['colleagues.create', method])
  expect(asked[1]![1]).toMatchObject({ name: '小磊' })
})

test('two taps make one colleague; a knowledge base that stays although it was let go is told', async () => {
  const colleague = {
    id: 'c1',
    hostId: 'a',
    name: '阿磊',
    title: '前端',
    kbIds: ['k1'],
  } as unknown as AiColleague
  const { asked, draft } = setUp({ kind: 'edit', colleague }, [{ colleague }])
  draft.toggleKnowledge('k1')
  expect(await Promise.all([draft.save(), draft.save()])).toEqual(['some', undefined])
  expect(asked).toEqual([['colleagues.update', { id: 'c1', ...written, kbIds: [] }, 'a']])
  expect(draft.snapshot().error).toContain('知识库')
})

test('nothing is sent for a profile that lacks something, or to a computer that is off', async () => {
  const { asked, draft } = setUp({ kind: 'create' })
  expect(await draft.save()).toBeUndefined()
  expect(draft.snapshot().error).toBe('请填写名字')
  const off = setUp({ kind: 'create' }, [], [{ device: 'a', online: false }])
  off.draft.edit(profile)
  expect(await off.draft.save()).toBeUndefined()
  expect([...asked, ...off.asked]).toEqual([])
})

test('a computer that comes back while somebody writes can have the colleague', async () => {
  const { asked, draft } = setUp({ kind: 'create' }, [{}], [{ device: 'a', online: false }])
  draft.edit(profile)
  expect(await draft.save()).toBeUndefined()
  draft.meetHosts([{ device: 'a', online: true } as HostRow])
  expect(await draft.save()).toBe('all')
  expect(asked).toEqual([['colleagues.create', written, 'a']])
})

test('what was written outlives the sheet until it is saved or given up', async () => {
  const target = { kind: 'create' } as const
  const open = (answers?: Answer[]) => setUp(target, answers, [{ device: 'b', online: true }]).draft
  const first = open([new Error('忙'), {}])
  first.edit({ ...profile, usesKnowledge: true, cwd: '/srv' })
  first.toggleKnowledge('k1')
  await first.save()
  const { name, cwd, host, kbIds, usesKnowledge } = open().snapshot()
  expect([name, cwd, host, [...kbIds], usesKnowledge]).toEqual([' 阿磊 ', '/srv', 'b', ['k1'], true])
  first.toggleKnowledge('k1')
  const saving = first.save()
  expect(open().snapshot().name).toBe('')
  await saving
  expect(open().snapshot().name).toBe('')
  const second = open()
  second.edit({ name: 'Mia' })
  second.giveUp()
  expect(open().snapshot().name).toBe('')
})

test('a conversation suggests the role, as long as one may be', async () => {
  const target = { kind: 'promote', sessionId: 's1', host: 'a', suggestedTitle: '岗'.repeat(30) } as const
  const { asked, draft } = setUp(target, [{ colleague: { id: 'c1' } }])
  expect(draft.snapshot().title).toBe('岗'.repeat(24))
  draft.edit(profile)
  expect(await draft.save()).toBe('all')
  expect(asked).toEqual([['colleagues.promote', { sessionId: 's1', ...written }, 'a']])
})

const hosts = [
  { device: 'a', name: 'Old', online: true, version: '1.5.0' },
  { device: 'b', online: true, version: '1.7.4' },
  { device: 'c', online: true },
  { device: 'd', online: true, version: '1.8.0' },
  { device: 'e', online: false, version: '3.0.0' },
]

test('another computer writes the persona where the colleague’s own is too old', async () => {
  const { asked, draft } = setUp({ kind: 'create' }, [tooOld, { persona: '说话简短' }], hosts)
  draft.edit(profile)
  await draft.draftPersona()
  expect(asked.map(([, , host]) => host)).toEqual(['a', 'd'])
  expect(draft.snapshot()).toMatchObject({ persona: '说话简短', isDrafting: false, error: '' })
})

test('a cloud assistant asks nobody else for a persona', async () => {
  const target = { kind: 'promote', sessionId: 's1', host: 'cloud-1' } as const
  const { asked, draft } = setUp(target, [tooOld], hosts)
  draft.edit(profile)
  await draft.draftPersona()
  expect(asked.map(([, , host]) => host)).toEqual(['cloud-1'])
})

test('when all are too old, the first one is named; what was written meanwhile stays', async () => {
  const { draft } = setUp({ kind: 'create' }, [tooOld, tooOld, tooOld], hosts)
  draft.edit(profile)
  await draft.draftPersona()
  expect(draft.snapshot().error).toMatch(/^「Old」.*（也没有别的在线电脑能替它生成）$/)

  const other = setUp({ kind: 'create' }, [{ persona: '电脑写的' }])
  other.draft.edit(profile)
  const drafting = other.draft.draftPersona()
  other.draft.edit({ persona: '自己写的' })
  await drafting
  expect(other.draft.snapshot().persona).toBe('自己写的')
})

test('a persona that comes after the sheet was closed ends up nowhere', async () => {
  const { draft } = setUp({ kind: 'create' }, [{ persona: '电脑写的' }])
  const close = draft.open()
  draft.edit(profile)
  const drafting = draft.draftPersona()
  close()
  await drafting
  expect(setUp({ kind: 'create' }).draft.snapshot()).toMatchObject({ name: ' 阿磊 ', persona: '' })
})

test('a skill is deleted with the second press on it', async () => {
  const list = {
    inherited: [{ name: 'x', enabled: true }, { name: 'y' }],
    private: [{ name: 'a' }, null, { name: 'b' }],
  }
  const { asked, ctl } = setUp({ kind: 'create' }, [list, {}, list])
  const skills = new ColleagueSkills(ctl, 'a', 'c1')
  await skills.load()
  expect(skills.snapshot()).toMatchObject({ inherited: ['x'], own: [{ name: 'a' }, { name: 'b' }] })
  await skills.press('a')
  await skills.press('b')
  expect(asked).toHaveLength(1)
  await skills.press('b')
  expect(asked[1]).toEqual(['colleagues.skillDelete', { id: 'c1', name: 'b' }, 'a'])
  expect(skills.snapshot().armed).toBeUndefined()
})
