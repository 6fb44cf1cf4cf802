/*
 * Drives ProfileDraft and ColleagueSkills against a fake controller and checks which commands go
 * out, in which order and to which computer. setUp gives a draft a queue of answers and a roster
 * whose rows the test changes at will. Kept texts live in the shared hostDrafts, so a second setUp
 * within a test acts as a restart or a reopened sheet. Several tests lose an answer on purpose,
 * then change the rows and look whether the next save creates or updates.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { changedElsewhere, hostDrafts } from '#hosts/hostDrafts.ts'
import type { AiColleague } from '#people/roster/colleague.ts'
import type { RosterView } from '#people/roster/Roster.ts'
import { UnconfirmedError } from '#relay/errors.ts'
import { testReach } from '#relay/hosts/testReach.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { agreeToAi } from '#shared/account/testAiConsent.ts'
import { ColleagueSkills } from './ColleagueSkills.ts'
import { type EditorTarget, ProfileDraft } from './ProfileDraft.ts'

agreeToAi()

/**
 * An Error in the queue is thrown by the fake command, an object is returned as the reply.
 */
type Answer = object | Error

/**
 * A plain Error, so only its message can tell that the computer doesn't know the method.
 */
const tooOld = new Error('Unknown method: colleagues.draftPersona')

// Kept drafts outlive the ProfileDraft that wrote them; without this, the text of one test would
// turn up in the next one.
beforeEach(() => hostDrafts.forget())

/** A draft whose computers answer in turn; what they were asked stands in `asked`. */
function setUp(
  target: EditorTarget,
  answers: (Answer | Promise<Answer>)[] = [],
  hosts: Partial<HostRow>[] = [{ device: 'a', online: true }],
) {
  const asked: [method: string, params: object, host: string][] = []
  const ctl = {
    ...testReach('ann').ctl,
    host: 'a',
    async command(method: string, params: object, _timeout: number, host: string) {
      // Noted before the wait, so a command that fails or is still pending counts as asked too.
      asked.push([method, params, host])
      // Answers are used up in the order of the calls, whatever the method or host. A promise in
      // the queue holds its command open until it settles, and an empty queue replies undefined.
      const answer = await answers.shift()
      if (answer instanceof Error) throw answer
      return answer
    },
  } as unknown as MultiNodeController
  // Each snapshot hands out this same array, so pushing to it after setUp plays another device or
  // a roster that learns something late. The refresh itself changes nothing.
  const rows: Partial<AiColleague>[] = []
  const roster = { refreshColleagueList: async () => {}, snapshot: () => ({ rows }) as unknown as RosterView }
  // Refuses unless a test says otherwise, so an unexpected question stops the action instead of
  // letting it pass.
  const mayDo = vi.fn(async (_: { message: string }) => false)
  const draft = new ProfileDraft(ctl, target, roster, mayDo)
  draft.meetHosts(hosts as HostRow[])
  return { asked, ctl, draft, mayDo, roster, rows }
}

/**
 * The spaces around the name are meant: the draft keeps them while somebody writes, and `written`
 * is what gets sent.
 */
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
  // Two knowledge bases were asked for and the reply lists only k1, hence 'some'. The draft has
  // learnt the id c1 from that reply, so the next save updates.
  expect(await draft.save()).toBe('some')
  expect(draft.snapshot()).toMatchObject({ isSaving: false, error: expect.stringContaining('知识库') })
  expect(await draft.save()).toBe('all')
  const kbIds = ['k1', 'k2']
  expect(asked).toEqual([
    ['colleagues.create', { ...written, kbIds }, 'a'],
    ['colleagues.update', { id: 'c1', ...written, kbIds }, 'a'],
  ])
})

/**
 * Leaves open whether the command was carried out, so the next save has to look in the roster
 * before it makes anybody.
 */
const lost = new UnconfirmedError('电脑端无响应')
const two = [
  { device: 'a', name: 'Mac', online: true },
  { device: 'b', name: 'PC', online: true },
]
/**
 * Host and name are equal on purpose; only createdAt tells the two apart. With `older` in the
 * roster, attemptOn notes 5 as newest: 6 > 5 makes `made` the result, 5 > 5 rules `older` out.
 */
const older = { id: 'old', hostId: 'a', name: '阿磊', createdAt: 5 }
const made = { id: 'new', hostId: 'a', name: '阿磊', createdAt: 6 }

// The first try notes newest as 5 in each case. A row made at 6 is its result and gets updated;
// one made at 4 arrives late but fails 4 > 5, so somebody new is created.
test.each([
  ['is changed, if there', [made], ['colleagues.update', 'new']],
  ['is made, if not', [], ['colleagues.create', undefined]],
  [
    'is made, if there is only an older one that the phone learns of late',
    [{ ...older, createdAt: 4 }],
    ['colleagues.create', undefined],
  ],
])('a colleague whose making nobody confirmed %s, also after a restart', async (_, arrived, next) => {
  const first = setUp({ kind: 'create' }, [lost])
  first.rows.push(older)
  first.draft.edit(profile)
  await first.draft.save()
  // Plays the restart: another draft and another roster, with only hostDrafts carrying the attempt
  // over.
  const { asked, draft, rows } = setUp({ kind: 'create' }, [{}])
  rows.push(older, ...arrived)
  // The lost attempt is still matched by its old name 阿磊, while the new name is what gets sent.
  draft.edit({ name: '小磊' })
  expect(await draft.save()).toBe('all')
  expect(asked.map(([method, params]) => [method, (params as { id?: string }).id])).toEqual([next])
  expect(asked[0]![1]).toMatchObject({ name: '小磊' })
})

test('a computer that is chosen after a lost answer holds; whether there shall be two is asked', async () => {
  const { asked, draft, mayDo, rows } = setUp({ kind: 'create' }, [lost, {}], two)
  draft.edit(profile)
  await draft.save()
  rows.push(made)
  draft.chooseHost('b')
  // The first try has come true on a, and b was chosen since. Saving would make a second
  // colleague, so mayDo is asked; its refusal gives undefined and sends nothing.
  expect(await draft.save()).toBeUndefined()
  expect(mayDo.mock.lastCall?.[0].message).toMatch(/「阿磊」.*「Mac」.*「PC」/)
  expect(asked).toHaveLength(1)
  mayDo.mockResolvedValue(true)
  expect(await draft.save()).toBe('all')
  expect(asked[1]).toEqual(['colleagues.create', written, 'b'])
})

test('whoever has closed the sheet is told that a question is open; whoever has left makes nobody', async () => {
  const { asked, ctl, draft, rows, roster } = setUp({ kind: 'create' }, [lost], two)
  const close = draft.open()
  draft.edit(profile)
  await draft.save()
  rows.push(made)
  draft.chooseHost('b')
  // Not awaited, so that close() comes while the save is still running; the outcome has to show in
  // error.
  const saving = draft.save()
  close()
  await saving
  expect(draft.snapshot().error).toContain('已经在「Mac」上')
  // With the rows empty nobody has come of the first try, so the question about two no longer
  // stands in the way. What stops the next save is the change of user.
  rows.length = 0
  // The user changes during the refresh, after save has begun, so a check at the start of save
  // wouldn't be enough.
  roster.refreshColleagueList = async () => void Object.assign(ctl, { username: 'bob' })
  expect(await draft.save()).toBeUndefined()
  expect(asked).toHaveLength(1)
})

test('a conversation that became a colleague without a word is known by itself', async () => {
  const target = { kind: 'promote', sessionId: 's1', host: 'a' } as const
  const { asked, draft, rows } = setUp(target, [lost, {}])
  draft.edit(profile)
  await draft.save()
  // Both rows fit by host, name and time, and `other` stands first. Only sessionId picks `own`, as
  // resultOf ignores the other marks when a conversation is given.
  rows.push({ ...made, id: 'other' }, { ...made, id: 'own', sessionId: 's1' })
  await draft.save()
  expect(asked[1]).toEqual(['colleagues.update', { id: 'own', ...written, kbIds: [] }, 'a'])
})

test('who was given up is not mistaken for the next one', async () => {
  const first = setUp({ kind: 'create' }, [lost])
  first.draft.edit(profile)
  await first.draft.save()
  // Has to drop the attempt along with the text: `made` matches it, and would otherwise be updated
  // by the next save.
  first.draft.giveUp()
  const { asked, draft, rows } = setUp({ kind: 'create' }, [{}])
  rows.push(made)
  draft.edit(profile)
  await draft.save()
  expect(asked[0]![0]).toBe('colleagues.create')
})

test('who is there by now isn’t written over by the next new colleague', async () => {
  const { asked, ctl, draft, mayDo, roster, rows } = setUp({ kind: 'create' }, [lost, {}])
  draft.edit(profile)
  await draft.save()
  rows.push(made)
  const next = new ProfileDraft(ctl, { kind: 'create' }, roster, mayDo)
  next.meetHosts([{ device: 'a', online: true } as HostRow])
  // The lost try has come true in the roster and nothing was written after it, so the next sheet
  // starts empty and its save creates.
  expect(next.snapshot().name).toBe('')
  next.edit({ ...profile, name: 'Mia' })
  await next.save()
  expect(asked[1]).toEqual(['colleagues.create', { ...written, name: 'Mia' }, 'a'])
})

test('what was written after a lost answer is there still, and changes whom it has made', async () => {
  const { asked, ctl, draft, mayDo, roster, rows } = setUp({ kind: 'create' }, [lost, {}])
  draft.edit(profile)
  await draft.save()
  // Written after the lost answer, and that makes the difference to the test before: the text is
  // newer than what was sent, so the next sheet takes it over and its save updates `new`.
  draft.edit({ persona: 'Likes tests' })
  rows.push(made)
  const next = new ProfileDraft(ctl, { kind: 'create' }, roster, mayDo)
  next.meetHosts([{ device: 'a', online: true } as HostRow])
  expect(next.snapshot().persona).toBe('Likes tests')
  await next.save()
  const changed = { id: 'new', ...written, persona: 'Likes tests', kbIds: [] }
  expect(asked[1]).toEqual(['colleagues.update', changed, 'a'])
})

test('what was chosen on one computer doesn’t go along to another', async () => {
  const { asked, draft } = setUp({ kind: 'create' }, [{}], two)
  draft.edit({ ...profile, usesKnowledge: true, cwd: '/srv' })
  draft.toggleKnowledge('k1')
  // Choosing the computer that is chosen already changes nothing, so the folder stays. Going to b
  // drops the folder and the knowledge bases, which belong to a.
  draft.chooseHost('a')
  expect(draft.snapshot().cwd).toBe('/srv')
  draft.chooseHost('b')
  await draft.save()
  expect(asked).toEqual([['colleagues.create', written, 'b']])
})

test('two taps make one colleague; a knowledge base that stays although it was let go is told', async () => {
  const colleague = {
    id: 'c1',
    hostId: 'a',
    name: '阿磊',
    title: '前端',
    kbIds: ['k1'],
  } as unknown as AiColleague
  // The reply still lists k1 although an empty kbIds was sent; that difference makes the result
  // 'some'.
  const { asked, draft } = setUp({ kind: 'edit', colleague }, [{ colleague }])
  draft.toggleKnowledge('k1')
  // Both calls start before either has ended. The second finds a save under way and gives
  // undefined without a command.
  expect(await Promise.all([draft.save(), draft.save()])).toEqual(['some', undefined])
  expect(asked).toEqual([['colleagues.update', { id: 'c1', ...written, kbIds: [] }, 'a']])
  expect(draft.snapshot().error).toContain('知识库')
})

test('what was left alone is saved as it is by now, and an outdated text not at all', async () => {
  const colleague = { id: 'c1', hostId: 'a', name: '阿磊', title: '前端', persona: '话少' } as AiColleague
  const first = setUp({ kind: 'edit', colleague }, [{}])
  first.draft.edit({ name: '小磊' })
  // The persona wasn't edited in the draft, so the save sends 话多 from the roster and not the 话少 it
  // was opened with.
  first.rows.push({ ...colleague, persona: '话多' })
  hostDrafts.keep('other', {})
  // A copy, so that the loop below can put the drafts back as they stood before the save.
  const kept = new Map(hostDrafts.snapshot().drafts)
  await first.draft.save()
  const saved = { id: 'c1', ...written, name: '小磊', persona: '话多', kbIds: [] }
  expect(first.asked).toEqual([['colleagues.update', saved, 'a']])

  for (const [id, draft] of kept) hostDrafts.keep(id, draft)
  // The kept 小磊 was written over 阿磊. A new title leaves that basis alone, so the text is offered
  // again; once the colleague is called 磊磊, it is outdated and dropped.
  const nameAfter = (changes: object) =>
    setUp({ kind: 'edit', colleague: { ...colleague, ...changes } }).draft.snapshot().name
  expect([nameAfter({ title: '后端' }), nameAfter({ name: '磊磊' })]).toEqual(['小磊', '磊磊'])
})

test('what another device has saved is read before it is written over; what it attached stays', async () => {
  const now = { id: 'c1', hostId: 'a', name: '阿磊', title: '前端', persona: '严谨', kbIds: ['k1', 'k2'] }
  const { asked, draft, rows } = setUp({ kind: 'edit', colleague: now as unknown as AiColleague }, [{}])
  draft.edit({ persona: '多用比喻' })
  draft.toggleKnowledge('k1')
  rows.push({ ...now, persona: '幽默', kbIds: ['k1', 'k2', 'k3'] })
  // The persona in the roster is neither the one the draft was opened with nor the one written, so
  // this save only reports it and takes the fresh colleague as its new basis.
  expect(await draft.save()).toBeUndefined()
  expect(draft.snapshot()).toMatchObject({
    colleague: { persona: '幽默' },
    persona: '多用比喻',
    isPersonaNewer: true,
    error: changedElsewhere,
  })
  expect(asked).toEqual([])
  // The change has been shown by now, so the persona may be written over. Knowledge bases go out
  // as a change to the roster's own: k1, k2, k3 without the k1 let go gives k2, k3.
  await draft.save()
  expect(asked).toMatchObject([['colleagues.update', { persona: '多用比喻', kbIds: ['k2', 'k3'] }, 'a']])
})

test('a persona that was saved without an answer isn’t taken for another device’s when it is changed once more', async () => {
  const now = { id: 'c1', hostId: 'a', name: '阿磊', title: '前端', persona: '严谨' }
  const { asked, draft, rows } = setUp({ kind: 'edit', colleague: now as AiColleague }, [lost, {}])
  draft.edit({ persona: '幽默' })
  expect(await draft.save()).toBeUndefined()
  // 幽默 differs from the 严谨 the draft began with, but it is what the unanswered save sent. The
  // draft has to remember that text, or the next save would stop with changedElsewhere.
  rows.push({ ...now, persona: '幽默' })
  draft.edit({ persona: '幽默，简短' })
  expect(await draft.save()).toBe('all')
  expect(asked[1]).toMatchObject(['colleagues.update', { persona: '幽默，简短' }, 'a'])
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
  // meetHosts may come again at any time; save goes by the latest rows, and the written text
  // stays.
  draft.meetHosts([{ device: 'a', online: true } as HostRow])
  expect(await draft.save()).toBe('all')
  expect(asked).toEqual([['colleagues.create', written, 'a']])
})

test('that a computer was away is told until it is back', async () => {
  const [away, back] = [false, true].map((online) => [{ device: 'a', online } as HostRow])
  const colleague = { ...made, title: '前端' } as AiColleague
  const { draft } = setUp({ kind: 'edit', colleague }, [new Error('该电脑已离线')], away)
  await draft.save()
  // Hearing once more that the computer is away must not wipe the error; the row with online true
  // does.
  draft.meetHosts(away!)
  expect(draft.snapshot().error).toBe('该电脑已离线')
  draft.meetHosts(back!)
  expect(draft.snapshot().error).toBe('')
})

test('what was written outlives the sheet until it is saved or given up', async () => {
  const target = { kind: 'create' } as const
  // Each call makes a fresh draft as a reopened sheet would, so whatever it shows comes from
  // hostDrafts.
  const open = (answers?: Answer[]) => setUp(target, answers, [{ device: 'b', online: true }]).draft
  const first = open([new Error('忙'), {}])
  first.edit({ ...profile, usesKnowledge: true, cwd: '/srv' })
  first.toggleKnowledge('k1')
  await first.save()
  const { name, cwd, host, kbIds, usesKnowledge } = open().snapshot()
  expect([name, cwd, host, [...kbIds], usesKnowledge]).toEqual([' 阿磊 ', '/srv', 'b', ['k1'], true])
  first.toggleKnowledge('k1')
  const saving = first.save()
  // A sheet opened during the save starts empty, though the text is still kept in hostDrafts. It
  // has to stay there until the answer, or an app that ends in between would lose it.
  expect(open().snapshot().name).toBe('')
  // The app may end before the answer comes.
  expect([...hostDrafts.snapshot().drafts.values()]).toMatchObject([{ name: ' 阿磊 ' }])
  await saving
  expect(open().snapshot().name).toBe('')
  const second = open()
  second.edit({ name: 'Mia' })
  second.giveUp()
  expect(open().snapshot().name).toBe('')
})

test('a draft that says nothing of a computer goes to the one that is there', async () => {
  // No computer was chosen here, only a name written. So the later draft isn't bound to a, and
  // takes b, the one it meets.
  setUp({ kind: 'create' }, [], two).draft.edit({ name: 'Mia' })
  const { draft } = setUp({ kind: 'create' }, [], [{ device: 'b', online: true }])
  expect(draft.snapshot()).toMatchObject({ name: 'Mia', host: 'b' })
})

test('a conversation suggests the role, as long as one may be', async () => {
  // 30 characters are suggested and 24 are left, so the draft cuts a suggested title to its limit.
  const target = { kind: 'promote', sessionId: 's1', host: 'a', suggestedTitle: '岗'.repeat(30) } as const
  const { asked, draft } = setUp(target, [{ colleague: { id: 'c1' } }])
  expect(draft.snapshot().title).toBe('岗'.repeat(24))
  draft.edit(profile)
  expect(await draft.save()).toBe('all')
  expect(asked).toEqual([['colleagues.promote', { sessionId: 's1', ...written }, 'a']])
})

/**
 * The rows cover reasons to pass a computer over when the first can't write a persona: b has a
 * lower version than d, c tells none, and e is off despite its 3.0.0. After a, that leaves d.
 */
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
  // This host isn't among the rows. d could write the persona, as the test before shows, yet it
  // isn't asked.
  const target = { kind: 'promote', sessionId: 's1', host: 'cloud-1' } as const
  const { asked, draft } = setUp(target, [tooOld], hosts)
  draft.edit(profile)
  await draft.draftPersona()
  expect(asked.map(([, , host]) => host)).toEqual(['cloud-1'])
})

test('nothing is saved while a persona is on its way', async () => {
  const { asked, draft } = setUp({ kind: 'create' }, [{ persona: '电脑写的' }, {}])
  draft.edit(profile)
  const drafting = draft.draftPersona()
  // Gives up before any command goes out, so the {} in the queue is left for the second save.
  expect(await draft.save()).toBeUndefined()
  await drafting
  await draft.save()
  // The first entry is the request for a persona, which carries none itself; the second is the
  // creation with the text that came back.
  expect(asked.map(([, params]) => (params as { persona?: string }).persona)).toEqual([undefined, '电脑写的'])
})

test('when all are too old, the first one is named; what was written meanwhile stays', async () => {
  const { draft } = setUp({ kind: 'create' }, [tooOld, tooOld, tooOld], hosts)
  draft.edit(profile)
  await draft.draftPersona()
  // The name is that of a, the computer chosen for the colleague, not of d, which was asked in its
  // place.
  expect(draft.snapshot().error).toMatch(/^「Old」.*（也没有别的在线电脑能替它生成）$/)

  const other = setUp({ kind: 'create' }, [{ persona: '电脑写的' }])
  other.draft.edit(profile)
  const drafting = other.draft.draftPersona()
  // Written while the reply is pending, so the late persona must not replace it.
  other.draft.edit({ persona: '自己写的' })
  await drafting
  expect(other.draft.snapshot().persona).toBe('自己写的')
})

test('a persona of one’s own gives way to another only after a question', async () => {
  const { asked, draft, mayDo } = setUp({ kind: 'create' }, [{ persona: '一' }, { persona: '二' }])
  draft.edit({ ...profile, persona: '自己写的' })
  await draft.draftPersona()
  expect([draft.snapshot().persona, asked]).toEqual(['自己写的', []])
  mayDo.mockResolvedValueOnce(true)
  await draft.draftPersona()
  // Asks nothing, because 一 came from a computer and wasn't written by the user. The two questions
  // counted are the refused one and the agreed one before this.
  await draft.draftPersona()
  expect([draft.snapshot().persona, mayDo.mock.calls.length]).toEqual(['二', 2])
})

test('a persona that comes after the sheet was closed ends up nowhere', async () => {
  const { draft } = setUp({ kind: 'create' }, [{ persona: '电脑写的' }])
  const close = draft.open()
  draft.edit(profile)
  const drafting = draft.draftPersona()
  // Closes the sheet before the reply is there. The name stays kept, but the late persona must not
  // slip into the kept draft, where the next sheet would show it.
  close()
  await drafting
  expect(setUp({ kind: 'create' }).draft.snapshot()).toMatchObject({ name: ' 阿磊 ', persona: '' })
})

test('a skill is deleted with the second press on it', async () => {
  // y isn't enabled and the null is no skill, so both are missing from what the store shows.
  const list = {
    inherited: [{ name: 'x', enabled: true }, { name: 'y' }],
    private: [{ name: 'a' }, null, { name: 'b' }],
  }
  const { asked, ctl } = setUp({ kind: 'create' }, [list, {}, list])
  const skills = new ColleagueSkills(ctl, 'a', 'c1')
  await skills.load()
  expect(skills.snapshot()).toMatchObject({ inherited: ['x'], own: [{ name: 'a' }, { name: 'b' }] })
  // Arms a; the press on b then moves the arming to b instead of deleting, so the list is still
  // the only command. The next press on b deletes.
  await skills.press('a')
  await skills.press('b')
  expect(asked).toHaveLength(1)
  await skills.press('b')
  expect(asked[1]).toEqual(['colleagues.skillDelete', { id: 'c1', name: 'b' }, 'a'])
  expect(skills.snapshot().armed).toBeUndefined()
})

test('skills that were read stay when they can’t be read again', async () => {
  const list = { inherited: [{ name: 'x', enabled: true }], private: [{ name: 'a' }] }
  const { ctl } = setUp({ kind: 'create' }, [new Error('忙'), list, new Error('忙'), new Error('不行')])
  const skills = new ColleagueSkills(ctl, 'a', 'c1')
  await skills.load()
  // own stays undefined after a failed first reading. An empty list would mean that there are no
  // skills, which the component says in other words.
  expect(skills.snapshot()).toMatchObject({ own: undefined, error: '忙' })
  await skills.load()
  await skills.load()
  const kept = { inherited: ['x'], own: [{ name: 'a' }] }
  // The failed second reading keeps both lists and only adds the error; isUnread marks it as one
  // of reading, which the component may retry.
  expect(skills.snapshot()).toMatchObject({ ...kept, error: '忙', isUnread: true })
  await skills.press('a')
  await skills.press('a')
  // Now the error is that of the deletion. isUnread turns false, so the component doesn't load
  // again because of it.
  expect(skills.snapshot()).toMatchObject({ ...kept, error: '不行', isUnread: false })
})

test.each([
  ['is gone', [], ''],
  ['is there', [{ name: 'a' }], '电脑端无响应'],
])('a skill whose deletion had no answer is read anew: it %s', async (_, own, error) => {
  // The third answer is for the reading after the lost deletion. If a is missing there, the
  // deletion did happen and no error is shown; if a is still listed, the error stands.
  const { ctl } = setUp({ kind: 'create' }, [{ private: [{ name: 'a' }] }, lost, { private: own }])
  const skills = new ColleagueSkills(ctl, 'a', 'c1')
  await skills.load()
  await skills.press('a')
  await skills.press('a')
  expect(skills.snapshot()).toMatchObject({ own, error })
})
