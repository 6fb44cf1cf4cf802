/*
 * Drives a consent store through its whole life with everything around it replaced: a clock moved
 * by hand, storage in memory, a relay that gives prepared answers and cards that the test answers
 * in the user's place. The setup before each test builds all of it anew. A test then changes the
 * account, the relay or the answers, calls the store, and compares its snapshot, the stored
 * record, the cards shown and the calls made. Time passes for the store as far as the test
 * advances the clock.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import {
  AiConsentDeclinedError,
  type AiConsentPrompt,
  AiConsentStore,
  aiConsentVersion,
  isAiConsentDeclined,
} from './AiConsentStore.ts'
import type { AiConsentResult, AiConsentState, AiConsentTransport } from './aiConsentState.ts'
import { aiConsentDeclinedTexts } from './aiConsentTexts.ts'

/**
 * The account in the setup is ' Li ', so finding the record under this key also shows that blanks
 * and case don't matter.
 */
const key = 'tovra.aiConsent:li'
/**
 * By default the relay can record agreements and has none; whatever a test passes in `more` wins.
 */
const state = (more: Partial<AiConsentState> = {}): AiConsentResult => ({
  kind: 'ok',
  state: { version: aiConsentVersion, accepted: false, recorded: true, providers: [], services: [], ...more },
})
const unsupported: AiConsentResult = { kind: 'unsupported', detail: 'HTTP 404' }

let clock: ManualClock
let storage: ReturnType<typeof memoryKeyValue>
let account: string | undefined
/**
 * One entry for each card the store asked to show, so the length tells how often the user was
 * bothered.
 */
let cards: { prompt: AiConsentPrompt; answer(agreed: boolean): void; fail(error: Error): void }[]
let calls: string[]
let relay: AiConsentTransport | undefined
let store: AiConsentStore

/** What the relay answers; a promise in place of an answer keeps it waiting. */
let answers: Partial<Record<keyof AiConsentTransport, AiConsentResult | Promise<AiConsentResult>>>

beforeEach(() => {
  clock = new ManualClock()
  storage = memoryKeyValue()
  account = ' Li '
  cards = []
  calls = []
  answers = { get: state(), agree: state({ accepted: true }), withdraw: state() }
  // Looks the answer up at the time of the call, so a test may change it between two calls. Being
  // async, it also waits for a promise put there as an answer.
  const answer = async (call: keyof AiConsentTransport, ...args: string[]) => {
    calls.push([call, ...args].join(' '))
    return answers[call]!
  }
  relay = {
    get: () => answer('get'),
    agree: (...args) => answer('agree', ...args),
    withdraw: () => answer('withdraw'),
  }
  store = new AiConsentStore({
    account: () => account,
    storage,
    transport: () => relay,
    // Stays pending until the test answers or fails the card, as it would with a user who hasn't
    // decided.
    ask: (prompt) => new Promise((resolve, reject) => cards.push({ prompt, answer: resolve, fail: reject })),
    lang: () => 'zh',
    log: () => {},
    declined: (texts) => texts.declinedMobile,
    clock,
  })
})

/**
 * Gives null when there is no record, which is what the tests for a vanished agreement compare
 * with.
 */
const stored = () => JSON.parse(storage.get(key) ?? 'null')
/**
 * Writes past the store, as if an earlier run had left an agreement the relay hasn't heard of.
 */
const keepLocal = (more: object = {}) =>
  storage.set(
    key,
    JSON.stringify({
      version: aiConsentVersion,
      at: clock.now(),
      surface: 'settings',
      synced: false,
      ...more,
    }),
  )

describe('the first use of AI', () => {
  test('waits neither long for a slow relay to say what it has, nor at all for it to hear of the agreement', async () => {
    const silence = new Promise<AiConsentResult>(() => {})
    answers = { get: silence, agree: silence }
    let isAgreed = false
    void store.ensure().then(() => {
      isAgreed = true
    })
    // The card may come after 2500 ms and no sooner: none is there at 2499, and one more
    // millisecond brings it. The agreement then counts although `agree` never answers.
    await clock.advance(2499)
    expect(cards).toHaveLength(0)
    await clock.advance(1)
    cards[0]!.answer(true)
    await clock.advance(0)
    expect([isAgreed, stored().version]).toEqual([true, aiConsentVersion])
  })

  test('doesn’t ask whoever agreed to newer words, however slow the relay is to say so', async () => {
    // With a record of this other version the store has to wait for the relay beyond the usual
    // 2500 ms; here 10 seconds pass without a card.
    keepLocal({ version: 'ai-2', synced: true })
    // The executor of a promise runs at once, so this placeholder has been replaced by the real
    // resolve before anything calls it.
    let answerRead = (_: AiConsentResult) => {}
    answers.get = new Promise((resolve) => {
      answerRead = resolve
    })
    const use = store.ensure()
    await clock.advance(10_000)
    expect(cards).toHaveLength(0)
    answerRead(state({ accepted: true, version: 'ai-2' }))
    await use
    expect(cards).toHaveLength(0)
  })

  test('asks once for a burst of uses and tells the relay', async () => {
    // Neither call is awaited before the other starts, so both must share one reading and one
    // card.
    const uses = [store.ensure(), store.ensure()]
    // Moves no time, but awaiting it lets the pending steps up to the card run.
    await clock.advance(0)
    expect(cards).toHaveLength(1)
    expect(cards[0]!.prompt).toMatchObject({ title: '使用 AI 前请知悉', agree: '同意', notNow: '暂不' })
    cards[0]!.answer(true)
    await Promise.all(uses)
    expect(calls).toEqual(['get', `agree ${aiConsentVersion} first-use`])
    expect(stored()).toMatchObject({ synced: true, surface: 'first-use' })
    await store.ensure()
    expect(cards).toHaveLength(1)
  })

  test('doesn’t ask whoever agreed elsewhere', async () => {
    answers.get = state({ accepted: true, version: 'ai-2', acceptedAt: 5, surface: 'settings' })
    await store.ensure()
    expect(cards).toHaveLength(0)
    // The record takes over version, time and surface from the relay and counts as synced, for it
    // came from there.
    expect(stored()).toEqual({ version: 'ai-2', at: 5, surface: 'settings', synced: true })
  })

  test('reads what the relay has before each card: the other phone may have agreed meanwhile', async () => {
    await store.refresh()
    // The refresh before found no agreement. A store that relied on that answer would now show a
    // card.
    answers.get = state({ accepted: true })
    await store.ensure()
    expect(cards).toHaveLength(0)
  })

  test('takes a no for two seconds, unless asked afresh', async () => {
    const uses = [store.ensure(), store.ensure()]
    await clock.advance(0)
    cards[0]!.answer(false)
    for (const use of uses) await expect(use).rejects.toThrow(AiConsentDeclinedError)
    // Counted from the no, 1999 ms are still within the two seconds: the use is refused without a
    // second card.
    await clock.advance(1999)
    await expect(store.ensure()).rejects.toThrow('你还没有同意')
    expect(cards).toHaveLength(1)

    // `fresh` gets a card even within those two seconds. That card fails to show, which is taken
    // for a no and not passed on as its own error.
    const again = store.ensure('first-use', { fresh: true })
    await clock.advance(0)
    cards[1]!.fail(new Error('no screen'))
    await expect(again).rejects.toThrow(AiConsentDeclinedError)
    await clock.advance(2000)
    void store.ensure().catch(() => {})
    await clock.advance(0)
    expect(cards).toHaveLength(3)
  })

  test('records nothing when the user changed while the card was open', async () => {
    const use = store.ensure()
    await clock.advance(0)
    // The yes came from whoever was there when the card opened, so it may be recorded for neither
    // account, on the phone or at the relay.
    account = 'han'
    cards[0]!.answer(true)
    await expect(use).rejects.toThrow(AiConsentDeclinedError)
    expect(storage.keys()).toEqual([])
    expect(calls).toEqual(['get'])
  })
})

describe('an agreement', () => {
  test('counts at once, also without a relay', async () => {
    account = undefined
    relay = undefined
    await store.agree('settings')
    expect(store.snapshot()).toMatchObject({ accepted: true, account: '(local)', local: { synced: false } })
  })

  test('that an old relay can’t store says so', async () => {
    answers.agree = unsupported
    await store.agree('settings')
    expect(store.snapshot()).toMatchObject({ accepted: true, syncIssue: '服务器还是旧版本，暂时存不了' })
    // Reading fails in the same way as storing did, and the refresh must not wipe the notice.
    answers.get = unsupported
    await store.refresh()
    expect(store.snapshot().syncIssue).toBe('服务器还是旧版本，暂时存不了')
  })

  test('is handed in later', async () => {
    keepLocal()
    await store.refresh()
    // The relay is told `sync` as the surface, while the local record keeps the place where the
    // user really agreed.
    expect(calls).toEqual(['get', `agree ${aiConsentVersion} sync`])
    expect(stored()).toMatchObject({ synced: true, surface: 'settings' })
  })

  // Each row differs from the agreement that is handed in later by one thing: a withdrawal after
  // it, having been synced already, or its version. That must be enough to delete it and not send
  // it again.
  test.each([
    ['withdrawn later elsewhere', {}, { withdrawnAt: Number.MAX_SAFE_INTEGER }],
    ['known to the relay once, now no more', { synced: true }, {}],
    ['to an older version', { version: 'ai-1' }, {}],
  ])('%s is gone', async (_, local, server) => {
    keepLocal(local)
    answers.get = state(server)
    await store.refresh()
    expect(stored()).toBeNull()
    expect(store.snapshot().accepted).toBe(false)
    expect(calls).toEqual(['get'])
  })

  test('stays where the relay records nothing', async () => {
    keepLocal()
    // A relay that records nothing can't mean a withdrawal by `accepted: false`, so the local
    // agreement survives.
    answers.get = state({ recorded: false })
    await store.refresh()
    expect(store.snapshot()).toMatchObject({ accepted: true, syncIssue: '服务器还是旧版本，暂时存不了' })
  })

  test('to an old version doesn’t count once the relay names a new one', async () => {
    keepLocal()
    // Even a relay that records nothing decides which version is asked for.
    answers.get = state({ version: 'ai-2', recorded: false })
    await store.refresh()
    expect(store.snapshot()).toMatchObject({ accepted: false, version: 'ai-2' })
  })

  test('can be withdrawn, unless the relay fails', async () => {
    await store.agree('settings')
    // After a failed withdrawal it matters what the relay still has: as it says accepted, the
    // failure is reported and the agreement stays. With `unsupported` there is nothing to take
    // back there, and the withdrawal succeeds.
    answers.get = state({ accepted: true })
    answers.withdraw = { kind: 'error', detail: 'HTTP 500' }
    expect(await store.withdraw()).toEqual({ ok: false, error: '没有撤回成功：HTTP 500' })
    expect(store.snapshot().accepted).toBe(true)
    answers.withdraw = unsupported
    expect(await store.withdraw()).toEqual({ ok: true })
    expect(store.snapshot().accepted).toBe(false)
  })

  test('that was withdrawn though the answer got lost is gone', async () => {
    await store.agree('settings')
    // The same kind of error as above, but here the relay reads as not accepted, so the withdrawal
    // did arrive and counts as done.
    answers.withdraw = { kind: 'error', detail: 'Failed to fetch' }
    expect(await store.withdraw()).toEqual({ ok: true })
    expect(store.snapshot().accepted).toBe(false)
  })
})

test('what the relay said counts until it has answered on the next connection', async () => {
  const providers = [{ name: 'Lumen Lab', models: [] }]
  answers.get = state({ accepted: true, version: 'ai-2', providers })
  await store.refresh()
  // Never answers, so what the snapshot shows after the reset can't come from the new connection.
  answers.get = new Promise(() => {})
  store.reset()
  void store.refresh()
  expect(store.snapshot()).toMatchObject({ accepted: true, server: { providers } })
})

test('an answer from before a withdrawal changes nothing', async () => {
  let answerRead = (_: AiConsentResult) => {}
  answers.get = new Promise((resolve) => {
    answerRead = resolve
  })
  // Begun before the withdrawal and answered after it. Awaiting it at the end makes sure that the
  // late answer has been dealt with before the check.
  const reading = store.refresh()
  await store.withdraw()
  answerRead(state({ accepted: true }))
  await reading
  expect(store.snapshot().accepted).toBe(false)
})

test('the snapshot is the same until something changes, and a failing listener harms no other', async () => {
  const seen: boolean[] = []
  store.subscribe(() => {
    throw new Error('listener')
  })
  const stop = store.subscribe(() => seen.push(store.snapshot().accepted))
  // `toBe` compares identity, so building a new object for each call would fail here.
  expect(store.snapshot()).toBe(store.snapshot())
  await store.agree('settings')
  stop()
  store.reset()
  // Two changes are heard while agreeing, both with the agreement in force; the reset comes after
  // `stop` and adds none.
  expect(seen).toEqual([true, true])
  expect(store.snapshot().accepted).toBe(true)
})

// A known text counts if the message ends with it, so a prefix is fine and a trailing blank isn't.
// The code counts as a property of an object, not as a bare string.
test.each([
  [new AiConsentDeclinedError(''), true],
  [{ code: 'ai_consent_required' }, true],
  [new Error(`Host: ${aiConsentDeclinedTexts.at(-1)}`), true],
  [new Error(aiConsentDeclinedTexts[0]), true],
  [new Error(`${aiConsentDeclinedTexts[0]} `), false],
  ['ai_consent_required', false],
])('%s speaks of a missing agreement: %s', (error, expected) =>
  expect(isAiConsentDeclined(error)).toBe(expected),
)
