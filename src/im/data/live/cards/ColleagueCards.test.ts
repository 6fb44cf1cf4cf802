/*
 * Runs colleague cards against a sandbox relay, to check that a choice for a member shows at once,
 * survives slow or hindered requests, and gives way to what the relay holds when it is refused.
 * `open` prepares a group with a colleague and a card that is already loaded; the tests then
 * disturb the requests by a spy or by an order to the sandbox.
 */
import { expect, test, vi } from 'vitest'
import { systemClock } from '#platform/clock.ts'
import { startSandbox } from '../../../../../sandbox/server.ts'
import { testGroup } from '../../groups/testGroup.ts'
import { memoryPhone } from '../../testSurroundings.ts'
import { quotaOf } from './mentionGrants.ts'

const it = testGroup(startSandbox)

/** On it the pauses between two attempts are short. */
const hastyPhone = () => ({
  ...memoryPhone(),
  clock: { ...systemClock, every: (ms: number, run: () => void) => systemClock.every(ms / 50, run) },
})

/**
 * The subscription makes the card load and retry. Waiting for the policy `ask` gives the tests a
 * known state to which a refused choice returns.
 */
async function open() {
  it.order('groupAgent', { conv: it.conv, colleagueId: 'col-mia' })
  const messaging = await it.start(it.username, hastyPhone())
  const card = messaging.colleagueCards.of(it.conv, 'col-mia')
  const grantOf = (name: string) => card.snapshot().card?.members?.find(({ username }) => username === name)
  const stop = card.subscribe(() => {})
  await vi.waitFor(() => expect(grantOf('lin')).toMatchObject({ policy: 'ask' }))
  return { card, grantOf, messaging, stop }
}

test('two quick choices for one member end with the second, at the relay too', async () => {
  const { card, grantOf, messaging } = await open()
  const { ask } = messaging.signIn
  const sent: object[] = []
  let answerFirst = () => {}
  vi.spyOn(messaging.signIn, 'ask').mockImplementation(async (method, path, question) => {
    // `push` answers with the new length, so just the first POST is held until `answerFirst`; GET
    // requests pass.
    if (method === 'POST' && sent.push(question!.body!) === 1)
      await new Promise<void>((resolve) => {
        answerFirst = resolve
      })
    return ask(method, path, question)
  })
  const first = card.setMemberGrant('lin', { policy: 'quota', quota: 3 })
  const second = card.setMemberGrant('lin', { policy: 'never' })
  // The second choice must not be sent while the first is unanswered, or the relay might end with
  // the wrong one.
  await vi.waitFor(() => expect(sent).toHaveLength(1))
  answerFirst()
  await first
  // The answer to the first choice must not bring back its quota over the newer one.
  expect(grantOf('lin')).toMatchObject({ policy: 'never', explicit: true })
  await second
  expect(sent).toMatchObject([{ policy: 'quota', quota: 3 }, { policy: 'never' }])
  await card.refresh()
  expect(grantOf('lin')).toMatchObject({ policy: 'never' })

  it.order('hinder', { request: 'POST /app/im/agent/grant' })
  await card.setMemberGrant('lin', { policy: 'always' })
  expect([grantOf('lin')?.policy, messaging.notice.snapshot().text]).toEqual(['always', ''])
})

test('a refused choice says so and shows what holds', async () => {
  const { card, grantOf, messaging } = await open()
  // Reloading fails as well, so the card has to fall back on what was last told.
  const ask = vi.spyOn(messaging.signIn, 'ask').mockResolvedValue({ error: '没有网络' })
  await card.setMemberGrant('lin', { policy: 'always' })
  expect(messaging.notice.snapshot().text).toBe('没有网络')
  expect(grantOf('lin')).toMatchObject({ policy: 'ask' })
  // The notice has already told of this trouble, so the card doesn't repeat it. A later `refresh`
  // that fails by itself does.
  expect(card.snapshot().error).toBe('')
  await card.refresh()
  expect(card.snapshot().error).toBe('没有网络')
  ask.mockRestore()
  // No call is needed here: the retry comes after 5000 / 50 = 100 ms on the hasty phone.
  await vi.waitFor(() => expect(card.snapshot().error).toBe(''))
})

test('a choice stays though the relay’s answers lag', async () => {
  const { card, grantOf } = await open()
  // An hour outlasts the test, so the choice has to be laid over answers that don't have it yet.
  it.order('plain', { lagMs: 3_600_000 })
  await card.refresh()
  await card.setMemberGrant('lin', { policy: 'never' })
  await card.refresh()
  expect(grantOf('lin')).toMatchObject({ policy: 'never' })
})

// Other than after a failed request, the last known card must not stay in sight.
test('a colleague that has left the group leaves no card behind', async () => {
  const { card, messaging } = await open()
  await messaging.groups.of(it.conv).askToRemoveAgent('col-mia')
  await card.refresh()
  expect(card.snapshot()).toMatchObject({ card: undefined, error: expect.stringMatching(/./) })
})

// Less than 1 or no number gives 1, fractions are cut off, and 999 is the most.
test.each([
  ['0', 1],
  ['-5', 1],
  ['abc', 1],
  ['', 1],
  ['7.9', 7],
  ['1200', 999],
])('"%s" times count as %i', (typed, quota) => expect(quotaOf(typed)).toBe(quota))
