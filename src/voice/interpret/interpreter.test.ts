/*
 * Drives the interpreter's state through a faked relay client, from reading an offer to the end of
 * a session. The helper open() loads an offer into a new Interpreter; a test then begins a session
 * and plays the service by calling the listener that was handed to start. Sessions go on until
 * such a call, or close(), ends them. Parsing of offers, pairing of languages and the language
 * search are checked directly, without a screen.
 */
import { expect, test, vi } from 'vitest'
import { asides } from '#media/audio/microphone/asides.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { settled } from '#platform/manualClock.ts'
import { agreeToAi } from '#shared/account/testAiConsent.ts'
import { activePair, canStart, directionFrom, Interpreter } from './Interpreter.ts'
import { offeredLanguagePairs } from './languagePairs.ts'
import { isFoundLanguage } from './languages.ts'
import { readCapabilities } from './service/capabilities.ts'
import { InterpretationStaleError } from './service/failures.ts'
import type { SessionListener } from './service/InterpretationSession.ts'
import type { InterpreterClient } from './service/InterpreterClient.ts'

const scope = 'a'.repeat(64)
const vivi = 'zh_female_vv_uranus_bigtts'
const bothWays = (one: string, other: string) => [
  { source: one, target: other },
  { source: other, target: one },
]
/**
 * Holds entries that must not get through: the number among the voices is no voice, and the
 * captions from zh to ja repeat a direction that already has speech.
 */
const offer = {
  pairs: [...bothWays('zh', 'ja'), ...bothWays('en', 'zh'), { source: 'zhen', target: 'zhen' }],
  captionPairs: [
    { source: 'zh', target: 'yue-CN' },
    { source: 'zh', target: 'ja' },
  ],
  price: '4',
  publicVoices: [vivi, 7],
  preferenceScope: scope,
}
const read = (changes: object = {}) =>
  readCapabilities({ ...offer, ...changes }, 'https://relay.example.org:6868/cn')

test('captions join the pairs that have no speech', () => {
  // The scope combines the origin of the relay's address with the preference scope, so the path
  // "/cn" is gone from it.
  expect(read()).toMatchObject({
    pairs: [...offer.pairs, { source: 'zh', target: 'yue-CN', mode: 's2t' }],
    voices: [vivi],
    scope: `https://relay.example.org:6868/${scope}`,
  })
})

// An expected undefined means that the whole offer is refused; otherwise just the broken part is
// left out.
test.each([
  ['without a price', { price: ' ' }, undefined],
  ['without pairs', { pairs: {} }, undefined],
  ['with a scope in capitals', { preferenceScope: scope.toUpperCase() }, { scope: undefined }],
  ['with a broken pair', { pairs: [null, { source: 'zh' }], captionPairs: 1 }, { pairs: [] }],
])('an offer %s', (_, changes, expected) =>
  expected ? expect(read(changes)).toMatchObject(expected) : expect(read(changes)).toBeUndefined(),
)

test('two people need both directions, or captions', () => {
  const pairs = [
    ...bothWays('zh', 'ko'),
    { source: 'fr', target: 'zh' },
    { source: 'en', target: 'de', mode: 's2t' },
  ]
  // French to Chinese is missing because it has speech one way only, while captions one way are
  // enough for English and German. The results carry no mode, since they come from the candidate
  // list and not from the offer.
  expect(offeredLanguagePairs(pairs)).toEqual([
    { source: 'zh', target: 'ko' },
    { source: 'en', target: 'de' },
  ])
})

test.each([['粵語'], ['CANTONESE'], [' yue-cn ']])('"%s" finds Cantonese', (search) =>
  expect(isFoundLanguage('yue-CN', search)).toBe(true),
)

/** A screen over a relay that offers this, with what was kept on the phone. */
async function open({ changes = {}, store = memoryKeyValue() } = {}) {
  // Agreement comes first, so begin() calls start at once and a test may read session() on the
  // next line.
  agreeToAi()
  const capabilities = vi.fn(async () => read(changes)!)
  const start = vi.fn<InterpreterClient['start']>(async () => {})
  let restoreLink = () => {}
  const onLinkRestored = (listener: () => void) => {
    restoreLink = listener
    return () => {}
  }
  const interpreter = new Interpreter({ capabilities, onLinkRestored, start }, store)
  // This has to run before the return below, which hands out the value restoreLink has at that
  // moment: the listener, no longer the empty placeholder.
  interpreter.followLink()
  await interpreter.load()
  // Reads the latest call to start, so it throws before a session has begun and must be called
  // anew after each further one.
  const session = () => {
    const [pair, listener, options] = start.mock.lastCall!
    return { pair, listener, options }
  }
  return { interpreter, capabilities, start, session, store, restoreLink, view: interpreter.snapshot }
}

test('languages and voices are kept for the next time, as long as the relay has them', async () => {
  const { interpreter, store } = await open()
  interpreter.setMode('talk')
  interpreter.choose({ left: 'en', right: 'zh', rightVoice: vivi })
  // The top speaks the left language and hears the right one, hence the right voice. No voice was
  // chosen for the left, so the bottom's direction comes without a speakerId.
  expect(directionFrom(interpreter.snapshot(), 'top')).toMatchObject({ source: 'en', speakerId: vivi })
  expect(directionFrom(interpreter.snapshot(), 'bottom')).toEqual({ source: 'zh', target: 'en' })

  const again = await open({ store })
  expect(again.view().settings).toMatchObject({ left: 'en', right: 'zh', rightVoice: vivi })
  // The kept voice is no longer on offer, so the direction falls back to the plain pair while the
  // languages stay.
  const silent = await open({ store, changes: { publicVoices: [] } })
  silent.interpreter.setMode('talk')
  expect(directionFrom(silent.view(), 'top')).toEqual({ source: 'en', target: 'zh' })
  const smaller = await open({ store, changes: { pairs: bothWays('zh', 'ja') } })
  // English and Chinese are gone from this offer, so the kept settings are dropped as a whole,
  // voice included, for the first pair that is offered.
  expect(smaller.view().settings).toMatchObject({ left: 'zh', right: 'ja', rightVoice: '' })
  // The live mode needs the zhen pair, which this relay lacks; the talk mode gets by with the pair
  // from the settings.
  expect(canStart(smaller.view())).toBe(false)
  smaller.interpreter.setMode('talk')
  expect(activePair(smaller.view())).toEqual({ source: 'zh', target: 'ja' })
})

test('what can’t be kept on the phone outlives a reconnection all the same', async () => {
  const { interpreter } = await open({ changes: { preferenceScope: undefined } })
  interpreter.choose({ left: 'zh', right: 'ja' })
  // The scope is undefined before and after, which counts as unchanged, so load() keeps the choice
  // in memory.
  await interpreter.load()
  expect(interpreter.snapshot().settings).toMatchObject({ left: 'zh', right: 'ja' })
})

test('each session has its turn, and one that was cancelled leaves none', async () => {
  const { interpreter, start, session, view } = await open()
  interpreter.setMode('talk')
  interpreter.begin('p1', 'bottom')
  // Ignored while p1 holds the session, just as finish('p2') below ends nothing that p1 began.
  interpreter.begin('p2', 'top')
  expect(start).toHaveBeenCalledTimes(1)
  interpreter.finish('p2')
  expect(session().options.release?.aborted).toBe(false)
  interpreter.finish('p1')
  expect(session().options.release?.aborted).toBe(true)
  expect(view().phase).toBe('finishing')
  session().listener.cancelled()
  expect(view()).toMatchObject({ phase: 'idle', turns: [], isCancelled: true })

  interpreter.begin('p1', 'top')
  const { listener } = session()
  listener.line({ id: '0', original: '你好' })
  // The same line id merges the translation into the known line instead of adding a second one.
  listener.line({ id: '0', translation: 'こんにちは', final: true })
  listener.receipt(4)
  listener.settled()
  // The turn has id 2 although it stands alone: the counter goes on past the cancelled session.
  expect(view()).toMatchObject({
    phase: 'idle',
    isCancelled: false,
    turns: [{ id: 2, side: 'top', credits: 4, lines: [{ original: '你好', translation: 'こんにちは' }] }],
  })
})

test.each([
  ['talk', true],
  ['live', false],
] as const)('in the mode "%s" a call is kept from what is said: %s', async (mode, isKept) => {
  const { interpreter, session } = await open()
  const isAside = () => asides.snapshot().isSpeaking
  interpreter.setMode(mode)
  interpreter.begin('p1')
  expect(isAside()).toBe(isKept)
  // Lets the promise of start resolve, so the phase moves from connecting to listening; both count
  // as speaking.
  await settled()
  expect(isAside()).toBe(isKept)
  interpreter.finish('p1')
  expect(isAside()).toBe(false)
  // Finishing merely asks the service to wrap up. Without this the session would still be there
  // and the next begin() would do nothing.
  session().listener.settled()
  interpreter.begin('p1')
  interpreter.close()
  expect(isAside()).toBe(false)
})

test.each<[string, (listener: SessionListener) => void, boolean, object[]]>([
  ['nobody knows its cost', () => {}, true, [{ lines: [{ original: '你好' }], isUnconfirmed: true }]],
  ['its cost is known', ({ receipt }) => receipt(4), true, [{ lines: [{ original: '你好' }], credits: 4 }]],
  ['the service never listened', () => {}, false, []],
])('whoever leaves in the middle finds what was said on return: %s', async (_, tell, hasStarted, turns) => {
  const { interpreter, session, start, view } = await open()
  // A start that never resolves leaves hasStarted false, so close() treats the session as
  // cancelled and removes its turn.
  if (!hasStarted) start.mockReturnValueOnce(new Promise(() => {}))
  interpreter.toggleLive()
  // The session is marked as started in a promise callback, which has to run before close() looks
  // at it.
  await settled()
  const { listener, options } = session()
  if (hasStarted) listener.line({ id: '0', original: '你好' })
  tell(listener)
  interpreter.close()
  expect(options.signal.aborted).toBe(true)
  // The scope is the same as before, so loading again keeps the turns; it also clears the
  // cancelled flag that the third case has set.
  await interpreter.load()
  expect(view()).toMatchObject({ phase: 'idle', isCancelled: false, turns })
})

test('a failure is told; another account’s words go', async () => {
  const { interpreter, session, view } = await open()
  interpreter.toggleLive()
  session().listener.line({ id: '0', original: '你好' })
  session().listener.failed(new TypeError('Failed to fetch'))
  expect(view()).toMatchObject({ failure: '连接已中断，请重试。', phase: 'idle', turns: [{ id: 1 }] })
  // The offer survived the first failure, so this begins a new session right away instead of
  // loading. The stale error then empties both the turns and the offer.
  interpreter.reconnect()
  session().listener.failed(new InterpretationStaleError())
  expect(view()).toMatchObject({ failure: '账号或节点已切换，请重新连接。', turns: [], price: '' })
})

test('an offer that couldn’t be had is asked for again when the relay is back', async () => {
  const { interpreter, capabilities, restoreLink, view } = await open()
  capabilities.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  await interpreter.load()
  expect(view()).toMatchObject({ failure: '连接已中断，请重试。', isLoading: false })
  restoreLink()
  await vi.waitFor(() => expect(view()).toMatchObject({ failure: undefined, price: '4' }))
  // The failure is gone by now, so this asks for nothing. The three calls are the first load, the
  // rejected one and the retry.
  restoreLink()
  expect(capabilities).toHaveBeenCalledTimes(3)
})

test('an offer that comes when a newer one is there changes nothing', async () => {
  const { interpreter, capabilities, view } = await open()
  let offerLate = () => {}
  const late = new Promise<ReturnType<typeof read> & object>((resolve) => {
    offerLate = () => resolve(read({ price: '9', publicVoices: [] })!)
  })
  capabilities.mockReturnValueOnce(late)
  // Takes the late promise at once, before the next load aborts its signal and gets the usual
  // offer.
  void interpreter.load()
  await interpreter.load()
  const now = view()
  offerLate()
  await settled()
  // Compares identity, not content: the late answer must not even cause a new snapshot with equal
  // values.
  expect(view()).toBe(now)
})
