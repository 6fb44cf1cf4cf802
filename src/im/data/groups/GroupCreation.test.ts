/*
 * Checks that a group request whose answer was lost doesn't lead to a second group, and what
 * becomes of the filled-in form. A helper plays two runs of the app: two creations share one
 * key-value memory and one list of asked methods, the first gets an error to its POST, and the
 * second repeats the same request. The tables vary what the relay then tells, and the result shows
 * whether the second run took over a found group or asked for a new one.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import { type ImConversation, readConversation } from '#shared/im/conversations.ts'
import { keptForms } from '../keptForms.ts'
import { GroupCreation } from './GroupCreation.ts'

const hour = 3_600_000
const now = 1000 * hour
const noAnswer: Answer = { error: '网络错误' }
const chat = (id: string) => readConversation({ id, kind: 'group', title: '周会' })!
/**
 * The owner joined at the very time of the request, which is later than an hour before it, so the
 * group passes as new. The case with two hours earlier falls outside that hour.
 */
const owner = { username: 'ann', role: 'owner', joinedAt: now }
const yuan = { username: 'yuan', role: 'member' }

interface Relay {
  /** What the phone knows of before. */
  known: readonly ImConversation[]
  list: readonly ImConversation[] | undefined
  /** Its answer to the question who is in the group that was found. */
  group: Answer
}

/** Asks for a group, gets no answer, and tries again in the next run of the app. */
async function tryAgain(
  { known, list, group }: Relay,
  change = (_: GroupCreation) => {},
  meanwhile = (_: GroupCreation) => {},
) {
  const asked: string[] = []
  const parts: ConstructorParameters<typeof GroupCreation>[0] = {
    chats: {
      // Without a list here the first run can't settle the matter itself, so its request stays in
      // the kept forms for the second run.
      lookAgain: async () => undefined,
      refreshConversations: async () => list,
      snapshot: () => ({ rows: known, unlisted: [], isLoaded: true, hasFailed: false }),
    },
    forms: keptForms(memoryKeyValue(), 'ann'),
    notice: { showImNotice: () => {} },
    signIn: {
      me: 'ann',
      isCurrent: () => true,
      ctl: {} as never,
      ask: async (method) => {
        asked.push(method)
        if (method === 'GET') return group
        // Only the first request of all goes unanswered. The second run's POST is at least the
        // second entry, so it gets 'g:made', with or without a GET before it.
        return asked.length > 1 ? { ok: { conv: 'g:made' } } : noAnswer
      },
    },
    surroundings: { clock: new ManualClock(now) },
    threads: { catchUp: async () => {} },
  }
  const first = new GroupCreation(parts)
  first.edit({ title: '周会' })
  first.toggleMember('yuan')
  expect(await first.createGroupChat()).toBeUndefined()
  const creation = new GroupCreation(parts)
  // With a sheet open an error goes into the view, where the snapshot shows it; without one it
  // would only be a notice.
  creation.openGroupTypeSheet()
  change(creation)
  const making = creation.createGroupChat()
  // Runs while the request is still under way, after the creation has noted which sheet was open.
  meanwhile(creation)
  return (await making) ?? creation.snapshot()
}

const found: Relay = { known: [], list: [chat('g:found')], group: { ok: { members: [owner, yuan] } } }
const withMembers = (...members: object[]) => ({ ...found, group: { ok: { members } } })

test.each<[string, Relay, string]>([
  ['made by the first try', found, 'g:found'],
  ['not made', { ...found, list: [] }, 'g:made'],
  ['known before', { ...found, known: found.list! }, 'g:made'],
  ['older than the phone knows', withMembers({ ...owner, joinedAt: now - 2 * hour }, yuan), 'g:made'],
  ['with somebody else in it', withMembers(owner, yuan, { ...yuan, username: 'lin' }), 'g:made'],
  ['somebody else’s', withMembers({ ...owner, username: 'yuan' }, { ...yuan, username: 'ann' }), 'g:made'],
  ['closed to the user', { ...found, group: { error: 'no', status: 403 } }, 'g:made'],
])('after a request without an answer: a group of that name that is %s', async (_, relay, conv) => {
  expect(await tryAgain(relay)).toBe(conv)
})

test.each<[string, Relay]>([
  ['which chats there are', { ...found, list: undefined }],
  ['who is in the group', { ...found, group: noAnswer }],
])('nothing is made twice while nobody knows %s, and what was filled in stays', async (_, relay) => {
  expect(await tryAgain(relay)).toMatchObject({
    title: '周会',
    members: new Set(['yuan']),
    error: '网络错误',
  })
})

test('another group than the one without an answer is made at once', async () => {
  // One more member changes the JSON of the request, so the kept one doesn't match and no chats
  // are looked through.
  expect(await tryAgain(found, (creation) => creation.toggleMember('lin'))).toBe('g:made')
})

test('a group whose sheet was closed before it was there doesn’t open by itself', async () => {
  const nothing = () => {}
  const closed = await tryAgain(found, nothing, ({ sheet }) => sheet.snapshot().now?.close())
  expect(closed).toMatchObject({ title: '', members: new Set() })
})

test('what another window fills in is gone on with, and a group that was made there isn’t made again', () => {
  const storage = memoryKeyValue()
  const open = () => new GroupCreation({ forms: keptForms(storage, 'ann') } as never)
  const [here, there] = [open(), open()]
  const seen = () => {
    // Listening for a moment is enough: the creation reads the kept forms as soon as it is heard.
    here.subscribe(() => {})()
    const { members, title } = here.snapshot()
    return [title, ...members]
  }
  there.edit({ title: '周会' })
  there.toggleMember('yuan')
  expect(seen()).toEqual(['周会', 'yuan'])
  // Emptying the form leaves the same kept title and members as a group that was made.
  there.toggleMember('yuan')
  there.edit({ title: '' })
  expect(seen()).toEqual([''])
})
