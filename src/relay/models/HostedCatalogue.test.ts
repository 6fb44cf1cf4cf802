/*
 * Drives a whole Controller against a scripted relay, a fake fetch and a clock that moves only
 * when a test advances it. Hosts delivered over the socket set off fetches of the account and the
 * models, whose replies come from the answers table, and the tests then read the result from the
 * controller's own fields. The first tests pin down when a fetch happens, by counting requests for
 * the models; the later ones pin down how replies are read, ordered, and merged with what a
 * computer reports. Timings are exact to the millisecond, so they depend on the spacing, timeout
 * and retry constants of the catalogue.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { callVoiceCatalogue } from '#shared/calls/callVoiceCatalogue.ts'
import { isAllowedCallVoice } from '#shared/calls/callVoices.ts'
import { videoCallVoices } from '#shared/calls/standardVoices.ts'
import { officialProviderId } from '#shared/models/hostedModels.ts'
import { Controller } from '../controller.ts'
import { isLinkDownError } from '../errors.ts'
import { computer, ScriptedRelay } from '../scriptedRelay.ts'
import type { HostRow } from '../socket/frames.ts'

let relay: ScriptedRelay
let ctl: Controller
/** What the relay's web server says, by path; a number is a failed status. */
let answers: Record<string, unknown>
const request = vi.fn(async (url: string | URL | Request, options?: RequestInit) => {
  // Looked up at the time of the request, so a test can change the answers between two fetches.
  const answer = answers[new URL(String(url)).pathname]
  // Settles only when the request's signal aborts, which leaves the time limit as the one way out.
  if (answer === 'silent')
    return new Promise<Response>((_, reject) => options?.signal?.addEventListener('abort', () => reject()))
  if (answer === 'unreachable') throw new TypeError('fetch failed')
  return typeof answer === 'number' ? new Response(null, { status: answer }) : Response.json(answer)
})

const offering = (modelKey: string) => ({
  modelKey,
  modelName: modelKey,
  modelGroup: '中国旗舰',
  description: '很好',
  providerKey: 'north',
  providerName: 'North',
})

beforeEach(async () => {
  relay = await ScriptedRelay.start()
  answers = {
    '/account/me': { credits: 7, username: ' Ann@Example.org ' },
    '/v1/models': { data: [{ id: 'sol' }] },
  }
  // Besides forgetting the counted calls, this puts back the function above after a test has
  // replaced it.
  request.mockReset()
  ctl = new Controller({ ...relay.adapters, fetch: request })
  signIn()
})

const signIn = (token = 'token') =>
  ctl.connectWithKey('wss://relay.example.org', token, 'ann', relay.key, 'phone')
const hosts = (...rows: HostRow[]) => relay.socket.deliver({ t: 'hosts', hosts: rows })
/** How often the catalogue was fetched. */
const fetches = () => request.mock.calls.filter(([url]) => String(url).endsWith('/v1/models')).length

// One second is well inside the 20-second spacing, and the clock isn't moved after the second
// sign-in, so the second fetch shows that the wait isn't carried over to another account.
test('another user does not wait for what the last one asked', async () => {
  relay.greet(computer('mac'))
  await relay.clock.advance(1000)
  ctl.close()
  ctl.connectWithKey('wss://relay.example.org', 'token-2', 'bo', relay.key, 'phone')
  relay.socket.open()
  relay.socket.deliver({ t: 'ready', account: 'account-2' })
  hosts(computer('mac'))
  expect(fetches()).toBe(2)
})

// The first fetch is at 0. At 5000 the changed list must wait 20,000 - 5000 = 15,000 ms, and the
// second change, due at the same moment, adds no fetch of its own. So there is still one at 19,999
// and a second at 20,000. The relay's own notice of changed models doesn't wait for the spacing.
test('the catalogue is read once for a list of computers and at most every 20 seconds for new ones', async () => {
  relay.greet(computer('mac'))
  await relay.clock.advance(0)
  hosts(computer('mac'))
  expect(fetches()).toBe(1)
  await relay.clock.advance(5000)
  hosts(computer('mac', { online: false }))
  hosts(computer('mac', { version: '4.0.0' }))
  await relay.clock.advance(14_999)
  expect(fetches()).toBe(1)
  await relay.clock.advance(1)
  expect(fetches()).toBe(2)
  relay.socket.deliver({ t: 'models-changed' })
  expect(fetches()).toBe(3)
})

// No time passes on the clock between the two sign-ins, so signing out must forget both the list
// of hosts and the time of the last fetch.
test('the next sign-in reads it again although the computers are the same', async () => {
  relay.greet(computer('mac'))
  await relay.clock.advance(0)
  ctl.close()
  expect([ctl.hostedModels, ctl.balance]).toEqual([[], 0])
  signIn()
  relay.greet(computer('mac'))
  await relay.clock.advance(0)
  expect(fetches()).toBe(2)
  expect([ctl.hostedModels.length, ctl.balance]).toEqual([1, 7])
})

// The waits double: fetches fall at 0, 2500, 7500 and 17,500 ms. The fourth succeeds and plans no
// other, so two more minutes add nothing.
test('a fetch that failed is tried again and again until it succeeds, or the user signs out', async () => {
  answers['/v1/models'] = 'unreachable'
  relay.greet(computer('mac'))
  await relay.clock.advance(0)
  await relay.clock.advance(2500)
  await relay.clock.advance(5000)
  expect(fetches()).toBe(3)
  answers['/v1/models'] = { data: [{ id: 'sol' }] }
  await relay.clock.advance(10_000)
  expect(ctl.hostedModels.map(({ id }) => id)).toEqual(['sol'])
  await relay.clock.advance(120_000)
  expect(fetches()).toBe(4)

  // A failed status plans a retry just as a broken connection does; closing has to cancel it, or
  // the count would go past five.
  answers['/v1/models'] = 500
  await ctl.fetchHosted()
  ctl.close()
  await relay.clock.advance(120_000)
  expect(fetches()).toBe(5)
})

// Fetches fail at 0, 2500, 7500, 17,500, 37,500 and 77,500 ms. The next wait would be 80,000, cut
// to 60,000, so the retry stands at 137,500. A list of hosts brings it forward to 97,500, even
// with the same computers, because each failure forgets the list that was seen.
test.each([
  ['the same computers', computer('mac')],
  ['other ones', computer('pc')],
])('after an outage %s have what is missing read soon', async (_, row) => {
  answers['/v1/models'] = 'unreachable'
  relay.greet(computer('mac'))
  await relay.clock.advance(0)
  for (const wait of [2500, 5000, 10_000, 20_000, 40_000]) await relay.clock.advance(wait)
  answers['/v1/models'] = { data: [{ id: 'sol' }] }
  hosts(row)
  await relay.clock.advance(20_000)
  expect(ctl.hostedModels).toHaveLength(1)
})

// The models do arrive, but both requests are awaited together, so the one that times out at
// 20,000 ms fails the pair. The retry comes 2500 ms later and takes both.
test('an answer that never comes is asked for again', async () => {
  answers['/account/me'] = 'silent'
  relay.greet(computer('mac'))
  await relay.clock.advance(20_000)
  answers['/account/me'] = { credits: 7 }
  await relay.clock.advance(2500)
  expect(ctl.balance).toBe(7)
})

test('account and models are taken each for itself', async () => {
  answers = {
    '/account/me': {
      credits: 12.5,
      username: ' Ann@Example.org ',
      identity: { bindRequired: true, regime: 'mainland', reason: 'law', bindMethods: ['phone_cn'] },
      authMethods: { hasPassword: true, googleLinked: false, appleLinked: false, phoneBound: false },
    },
    '/v1/models': {
      data: [
        {
          id: 'sol',
          credits_per_token: 0.5,
          context_length: 9000,
          initial_pick: true,
          thinking_mode: 'budget',
        },
        { id: 'vectors', kind: 'embedding' },
        {
          id: 'terra',
          label: 'Terra',
          initial_pick: false,
          popular: true,
          aliases: ['t'],
          offering: offering('terra'),
        },
        'none',
      ],
      default_model: ' sol ',
      mainland_blocked: { message: 'Not here', models: [{ id: 'far' }] },
      voice_call: {
        video: true,
        vesso_extra_voices: ['unknown', callVoiceCatalogue[5]!.id, callVoiceCatalogue[2]!.id],
        seed_video_voices: [videoCallVoices[3], 'other', videoCallVoices[1]],
      },
    },
  }
  // The voices come out in the order of the catalogue, not of the answer, and without the unknown
  // ones. The embedding model and the bare string are dropped.
  await ctl.fetchHosted()
  expect(ctl).toMatchObject({
    balance: 12.5,
    username: 'ann@example.org',
    identity: { bindRequired: true, reason: 'law' },
    authMethods: { hasPassword: true },
    hostedServerDefault: 'sol',
    hostedWithheld: { models: [{ id: 'far' }] },
    voiceCallVideo: true,
    vessoExtraVoices: [callVoiceCatalogue[2]!.id, callVoiceCatalogue[5]!.id],
    seedVideoVoices: [videoCallVoices[1], videoCallVoices[3]],
    pick: { model: 'sol', official: true },
  })
  // A missing label falls back to the id, and an initial_pick of false is left out like an absent
  // one.
  expect(ctl.hostedModels).toEqual([
    {
      id: 'sol',
      label: 'sol',
      creditsPerToken: 0.5,
      contextLength: 9000,
      initialPick: true,
      thinkingMode: 'budget',
    },
    { id: 'terra', label: 'Terra', popular: true, aliases: ['t'], offering: offering('terra') },
  ])

  // A failed account request keeps the old balance, whereas an empty object from the models path
  // is a valid answer that empties the list and still counts as knowing about video.
  answers = { '/account/me': 500, '/v1/models': {} }
  await ctl.fetchHosted()
  expect(ctl).toMatchObject({
    balance: 12.5,
    hostedModels: [],
    hostedServerDefault: undefined,
    voiceCallVideo: false,
    voiceCallVideoKnown: true,
    vessoExtraVoices: [],
  })
})

test('an answer that is overtaken by a newer one, or by a sign-out, is dropped', async () => {
  const held: (() => void)[] = []
  request.mockImplementation(async (url) => {
    // Copied before the pause, so the older fetch still carries 7 credits when it is released
    // after the newer one.
    const answer = structuredClone(answers[new URL(String(url)).pathname])
    await new Promise<void>((resolve) => held.push(resolve))
    return Response.json(answer)
  })
  const older = ctl.fetchHosted()
  answers['/account/me'] = { credits: 8 }
  const newer = ctl.fetchHosted()
  // Each fetch holds two requests, so the entries from index 2 on belong to the newer one, which
  // lands first.
  for (const release of held.splice(2)) release()
  await newer
  for (const release of held.splice(0)) release()
  await older
  expect(ctl.balance).toBe(8)
  const late = ctl.fetchHosted()
  // Signing out moves the epoch, so this reply is dropped although no newer fetch has landed.
  ctl.close()
  for (const release of held.splice(0)) release()
  await late
  expect([ctl.balance, ctl.hostedModels]).toEqual([0, []])
})

/**
 * Selecting the computer again makes it tell its configuration again, so one test can apply
 * several views in turn.
 */
const configOf = async (config: object) => {
  ctl.selectHost('mac')
  await relay.answer('config.get', config)
  await relay.clock.advance(0)
}

test("a computer's view of the catalogue completes the account's", async () => {
  answers['/v1/models'] = {
    data: [
      {
        id: 'sol',
        group: 'g',
        recommended: true,
        vision: true,
        thinking_mode: 'budget',
        offering: offering('sol'),
      },
      { id: 'inner', hidden: true, offering: offering('inner') },
    ],
    mainland_blocked: { message: 'Not here', models: [{ id: 'far' }] },
  }
  relay.greet(computer('mac'))
  await relay.clock.advance(0)
  const models = [
    { id: 'sol', label: 'Sol', creditsPerToken: 2, recommended: null, vision: false },
    { id: 'inner', label: 'Inner' },
    { id: 'vectors', kind: 'embedding' },
  ]
  // A null leaves the account's value standing, while false replaces it. The hidden model gets no
  // offering, the blank default clears the account's, and the absent withheld part leaves the
  // account's message.
  await configOf({ _hosted: { models, serverDefaultModel: ' ', balance: 3 } })
  expect(ctl.hostedModels).toEqual([
    {
      id: 'sol',
      label: 'Sol',
      creditsPerToken: 2,
      group: 'g',
      recommended: true,
      vision: false,
      offering: offering('sol'),
    },
    { id: 'inner', label: 'Inner', hidden: true },
  ])
  expect(ctl).toMatchObject({
    balance: 3,
    hostedServerDefault: undefined,
    hostedWithheld: { message: 'Not here' },
  })

  // An empty list without a catalogue version says nothing, so neither it nor the null beside it
  // is applied. With version 1, the same empty list does clear the models.
  await configOf({ _hosted: { models: [], withheld: null } })
  expect(ctl.hostedModels).toHaveLength(2)
  await configOf({ _hosted: { models: [{ id: 'sol' }], offeringCatalogVersion: 1, withheld: null } })
  expect(ctl.hostedModels[0]?.offering).toBeUndefined()
  expect(ctl.hostedWithheld).toBeUndefined()
  await configOf({ _hosted: { models: [], offeringCatalogVersion: 1 } })
  expect(ctl.hostedModels).toEqual([])
  // With no computer selected the account's own array is back, the very same object and not a
  // copy.
  ctl.host = undefined
  expect(ctl.hostedModels).toBe(ctl.accountHostedModels)
})

// Only a signed-in computer that reports no catalogue version has offerings filled in from the
// account's models.
test.each([
  ['an older computer', { loggedIn: true }, offering('sol')],
  ['one that knows offerings', { loggedIn: true, offeringCatalogVersion: 1 }, undefined],
  ['one that is signed out', { loggedIn: false }, undefined],
])('%s lists hosted models with the offerings they have', async (_, version, expected) => {
  answers['/v1/models'] = {
    data: [
      { id: 'sol', offering: offering('sol') },
      { id: 'inner', offering: offering('inner') },
    ],
  }
  relay.greet(computer('mac'))
  await relay.clock.advance(0)
  ctl.host = 'mac'
  const list = ctl.command('workspace.models')
  const official = { providerId: officialProviderId }
  // Flags that aren't booleans are dropped. The hidden model gets no offering, an official model
  // keeps the one it brought, and a model of another provider loses its own.
  const models = [
    { ...official, model: 'sol', popular: 1, recommended: 'yes', offeringEvidence: {} },
    { ...official, model: 'inner', hidden: true },
    { ...official, model: 'own', popular: true, offering: offering('own') },
    { providerId: 'mine', model: 'sol', recommended: false, offering: offering('sol') },
  ]
  await relay.answer('workspace.models', { ...version, models })
  expect(await list).toEqual({
    ...version,
    models: [
      { ...official, model: 'sol', ...(expected && { offering: expected }) },
      { ...official, model: 'inner', hidden: true },
      { ...official, model: 'own', popular: true, offering: offering('own') },
      { providerId: 'mine', model: 'sol', recommended: false },
    ],
  })
})

test('a list of models that was asked for before a new sign-in is refused', async () => {
  relay.greet(computer('mac'))
  ctl.host = 'mac'
  // Caught at once, so the refusal becomes a value to inspect and not an unhandled rejection.
  const list = ctl.command('workspace.models').catch((error: unknown) => error)
  const { id } = await relay.command('workspace.models')
  // Moves the epoch while the command is still open; the reply is then refused as belonging to an
  // earlier sign-in. It is called on the part because the controller doesn't offer this method.
  ctl.parts.hosted.clearHostedCatalog()
  await relay.say('mac', { id, ok: true, result: { models: [] } })
  expect(await list).toMatchObject({ message: '账号或中继已变化' })
  expect(isLinkDownError(await list)).toBe(true)
})

test('the default call voices are open to all, those of the catalogue only when listed', () => {
  const [first] = callVoiceCatalogue
  expect(isAllowedCallVoice('vesso:6c3152b1-1d4f-4e49-ade3-09f447712fec')).toBe(true)
  expect(isAllowedCallVoice(`vesso:${first!.id}`)).toBe(false)
  expect(isAllowedCallVoice(`vesso:${first!.id}`, [first!.id])).toBe(true)
  // Being listed isn't enough: the id must also exist in the catalogue.
  expect(isAllowedCallVoice('vesso:unknown', ['unknown'])).toBe(false)
  // Counts distinct ids, so a doubled entry that replaces another lowers the number.
  expect(new Set(callVoiceCatalogue.map(({ id }) => id)).size).toBe(136)
})
