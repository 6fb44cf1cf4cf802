/*
 * Checks which voice messages `ChatVoiceHints` gives a hint for, and when it asks for the
 * colleagues' cards again. `look` sets up a group, a thread and a clock moved by hand, lets one
 * second pass and returns handles for going on. The table reads only the resulting seqs, while the
 * last test keeps changing the thread and the cards.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { writeImAux } from '#shared/im/auxStore.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { Store } from '#shared/Store.ts'
import { readGroupInfo } from '../groups/groupRecord.ts'
import type { MessagingController } from '../MessagingSignIn.ts'
import type { ThreadView } from '../threads/Thread.ts'
import { ChatVoiceHints } from './VoiceHints.ts'

class Held<View extends object> extends Store<View> {
  set = (changes: Partial<View>) => this.change(changes)
}

/**
 * `seq` also serves as id and time. `more` comes last, so a case can override any field, such as
 * the type.
 */
const voice = (seq: number, sender: string, more: Partial<ImMessage> = {}): ImMessage => ({
  seq,
  id: `${seq}`,
  sender,
  type: 'file',
  body: '{"fileId":"f","voice":true}',
  at: seq,
  ...more,
})
const members = ['ann', 'bob', 'cy'].map((username) => ({ username, role: 'member', joinedAt: 0 }))
const agent = (colleagueId: string) => ({ colleagueId, name: colleagueId, owner: 'ann' })
const always = { mine: true, members: [{ username: 'bob', policy: 'always' }] }

const keyValue = memoryKeyValue()
// Written once for all cases, under the account and chat that `look` uses. It marks mia as at work
// on message 7, so other cases must keep away from that seq.
writeImAux('ann', 'agentLive:g:1', { at: 0, active: [{ colleagueId: 'mia', triggerSeq: 7 }] }, keyValue)

async function look(cards: Record<string, object>, rows: readonly ImMessage[], group: object = {}) {
  const clock = new ManualClock()
  const agents = Object.keys(cards).map(agent)
  // `group` is spread last, which lets a case switch `voiceAutoAgent` off.
  const info = readGroupInfo({ members, agents, voiceAutoAgent: true, ...group }, 'g:1')
  // One store for the whole run, so that a later `thread.set` reaches the hints.
  const thread = new Held({ rows } as ThreadView)
  const asked: string[] = []
  const hints = new ChatVoiceHints('g:1', {
    groupOf: () => new Held({ info, isLoading: false, hasFailed: false, isGone: false }),
    threadOf: () => thread,
    surroundings: { clock, keyValue, personalColleagues: () => ['oa'] },
    signIn: {
      me: 'ann',
      ctl: {} as MessagingController,
      ask: async (_, path) => {
        const id = new URLSearchParams(path.split('?')[1]).get('colleagueId')!
        asked.push(id)
        // An id without a card gets a 404, but `leo: {}` is truthy and so gets a successful answer
        // with nothing in it.
        return cards[id] ? { ok: cards[id] as Record<string, unknown> } : { error: '404', status: 404 }
      },
    },
  })
  hints.subscribe(() => {})
  await clock.advance(1000)
  const seqs = () => [...hints.snapshot().hints.keys()]
  return { asked, clock, hints, seqs, thread }
}

// Each row holds the end of the test's name, the cards by colleague, the messages, changes to the
// group and the seqs expected. In the first, bob's policy is 'always' and cy has none, so only
// cy's message 2 is named.
test.each<[string, Record<string, object>, ImMessage[], object, number[]]>([
  ['who may not wake the colleague', { mia: always }, [voice(1, 'bob'), voice(2, 'cy')], {}, [2]],
  ['nobody where voice wakes none', { mia: always }, [voice(2, 'cy')], { voiceAutoAgent: false }, []],
  ['nobody while a card is missing', { mia: always, leo: {} }, [voice(2, 'cy')], {}, []],
  [
    'nobody who answers a colleague',
    { mia: always },
    [voice(2, 'cy', { quote: { seq: 1, sender: 'agent:mia', excerpt: '' } })],
    {},
    [],
  ],
  ['nobody for whom a colleague is at work', { mia: always }, [voice(7, 'cy')], {}, []],
  ['nobody for the office assistant', { oa: always }, [voice(2, 'cy')], {}, []],
])('it names %s', async (_, cards, rows, group, seqs) => {
  expect((await look(cards, rows, group)).seqs()).toEqual(seqs)
})

test('cards are asked for once, and again after a new voice message or a new permission', async () => {
  const cards = { mia: always }
  const { asked, clock, hints, seqs, thread } = await look(cards, [voice(1, 'cy')])
  // The new row keeps the voice body but has the type 'text', and so must not cause a second
  // request.
  thread.set({ rows: [voice(1, 'cy'), voice(2, 'bob', { type: 'text' })] })
  await clock.advance(1000)
  expect(asked).toHaveLength(1)
  thread.set({ rows: [voice(1, 'cy'), voice(3, 'cy')] })
  await clock.advance(1000)
  // Message 1 is still among the rows, yet only cy's newer message 3 is expected.
  expect([asked.length, seqs()]).toEqual([2, [3]])
  // Changes the very object that `ask` reads from, so the next request gets the new policy.
  Object.assign(cards, { mia: { mine: true, defaultPolicy: 'always' } })
  hints.updateOwnedCards()
  await clock.advance(0)
  expect(seqs()).toEqual([])
})
