/*
 * Runs a real `HostedChat` against a sandbox relay and compares what the user sees, taken from
 * snapshots, with what the relay has stored. Trouble is arranged in two places: at the relay,
 * through `order` and `hinder`, or on the way to it, by putting another `fetch` in place. `open`
 * gives a test its own account, chat and storage; `hold` and `writing` stop the relay at a known
 * point, so that a test can act in the middle of a reply. What has to be undone goes into the
 * shared `leave` list, which is emptied after each test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { type Clock, sleep, systemClock } from '#platform/clock.ts'
import { type KeyValueStore, memoryKeyValue } from '#platform/keyValue.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import { testPhone } from '#relay/testPhone.ts'
import { startSandbox } from '../../../sandbox/server.ts'
import { ImageDraftStore } from '../chat/sending/enclosures/ImageDraftStore.ts'
import { ChatMemories } from './ChatMemories.ts'
import { forgetHostedChat } from './forgetHostedChat.ts'
import { HostedChat } from './HostedChat.ts'
import { HostedChatApi } from './HostedChatApi.ts'
import { type TopChatSession, textOfTopChat } from './records.ts'

const speed = 20
const phone = testPhone(startSandbox, { speed })

const quick: Clock = {
  now: systemClock.now,
  // Delays are divided by 20: a pause of 1000 ms takes 50. `now` stays real time, so a span
  // measured with it is not 20 times as long as the timers suggest.
  after: (ms, action) => systemClock.after(ms / speed, action),
  every: (ms, action) => systemClock.every(ms / speed, action),
}

/**
 * Holds what a test has to undo: subscriptions, a held relay clock, a replaced `fetch`. Whoever
 * adds one of these registers it here, so that a test that fails halfway leaves nothing to the
 * next.
 */
const leave: (() => void)[] = []
afterEach(() => {
  // `splice(0)` empties the list while handing it out, so nothing is undone again after a later
  // test.
  for (const stop of leave.splice(0)) stop()
})

/** Somebody looks at the chat on their phone. */
async function open() {
  const account = phone.newAccount()
  const ctl = await phone.signIn(account)
  // The models come some time after the sign-in; a test that sent a message before that would have
  // none to choose from.
  await vi.waitFor(() => expect(ctl.hostedModels.length).toBeGreaterThan(0))
  // Shared by the first chat and those that `restart` makes, so `comeBack` reaches each one that
  // still listens.
  const returned = new Set<() => void>()
  const read: string[] = []
  const start = (storage: KeyValueStore) => {
    const chat = new HostedChat(signedInTo(ctl), {
      clock: quick,
      storage,
      images: new ImageDraftStore(storage),
      consents: async () => true,
      readAloud: (text) => read.push(text),
      onReturn: (listener) => {
        returned.add(listener)
        return () => returned.delete(listener)
      },
    })
    // An empty listener is enough to count as somebody looking; it stays until the test is over.
    leave.push(chat.subscribe(() => {}))
    return chat
  }
  const storage = memoryKeyValue()
  const order = (action: string, more = {}) =>
    phone.sandbox.control({ action, account: account.username, ...more })
  return {
    chat: start(storage),
    storage,
    read,
    order,
    /** Loses the answer to the next such requests, unless told otherwise. */
    hinder: (request: string, more = {}) =>
      order('hinder', { request: request.replace('*', '/app/chat/sessions'), ...more }),
    comeBack() {
      for (const tell of returned) tell()
    },
    /** The app was ended by the phone and is opened again. */
    restart: () =>
      start(memoryKeyValue(Object.fromEntries(storage.keys().map((key) => [key, storage.get(key)!])))),
    /** What the relay has of a chat. */
    stored: async (id = '') => {
      const { ok } = (await signedInTo(ctl).ask('GET', `/app/chat/sessions/${id}`))!
      const { messages, queued } = ok!.session as TopChatSession
      // Sent messages come first, then the waiting ones, so a text is found here whether or not
      // its turn has come. A message that was stored twice would show up twice.
      return [
        ...messages.filter(({ role }) => role === 'user').map(textOfTopChat),
        ...queued.map(({ text }) => text),
      ]
    },
    ask: signedInTo(ctl).ask,
    signIn: signedInTo(ctl),
  }
}

const write = (chat: HostedChat, text: string) => chat.snapshot().composer.write(text)

const say = (chat: HostedChat, text: string) => {
  write(chat, text)
  return chat.sendTopChatMessage()
}

/** Does something as soon as the message has left the composer. */
function onceSent(chat: HostedChat, text: string, act: () => void) {
  // Lines are cut to 8 characters, so this works only for a text of at most 8. The listener ends
  // itself before it plans the action, which would otherwise run again at the next change.
  // `setTimeout` lets the change be told to the end before the action alters the chat in turn.
  const stop = chat.subscribe(() => {
    if (linesOf(chat).at(-1) !== text) return
    stop()
    setTimeout(act)
  })
  return say(chat, text)
}

const draftOf = (chat: HostedChat) => chat.snapshot().composer.snapshot().text

/**
 * Eight characters tell the replies apart without spelling them out: the one to `long` is seen as
 * 好，慢慢讲。湖是, and a short message such as 早 stays whole.
 */
const linesOf = (chat: HostedChat) =>
  chat.snapshot().messages.map((message) => textOfTopChat(message).slice(0, 8))

const idle = (chat: HostedChat) =>
  vi.waitFor(() => {
    // Three things have to hold at once: no reply runs, nobody waits in the queue, and no message
    // still has an id that begins with `local-`. Without the last one a test could go on with an
    // id that the relay doesn't know.
    const { isRunning, messages, queued } = chat.snapshot()
    expect([isRunning, queued.length]).toEqual([false, 0])
    expect(messages.filter(({ id }) => id.startsWith('local-'))).toEqual([])
  })

/** The relay writes no further until the answer is called. */
function hold() {
  const goOn = phone.sandbox.world.clock.hold()
  // The release is called once more after the test, even where the test has done so itself; a test
  // that fails while the relay is held can't block the following ones.
  leave.push(goOn)
  return goOn
}

/** Holds the reply once these words have come. */
const writing = (chat: HostedChat, words = '冰川') =>
  new Promise<() => void>((resolve) => {
    // `look` can be passed before it is written because function declarations are hoisted. It
    // unsubscribes first and holds the relay in the same turn as the change that showed the words,
    // so little more of the reply can slip through.
    const stop = chat.subscribe(look)
    function look() {
      if (!chat.snapshot().liveText.includes(words)) return
      stop()
      resolve(hold())
    }
  })

/** No answer comes until the result is called, though the requests arrive unless told otherwise. */
function loseAnswers(arrive = true) {
  const { fetch } = globalThis
  const restore = () => vi.stubGlobal('fetch', fetch)
  vi.stubGlobal('fetch', async (...request: Parameters<typeof fetch>) => {
    // With `arrive` the request is carried out by the relay in full and only its answer is thrown
    // away. Without it the relay never hears of it. To the chat both look the same: a `TypeError`,
    // as `fetch` gives when the network fails.
    if (arrive) await fetch(...request)
    throw new TypeError('fetch failed')
  })
  leave.push(restore)
  return restore
}

const long = '慢慢讲讲湖'

test('the first message makes the chat; its reply streams in, goes on after a cut and is read aloud once', async () => {
  const { chat, comeBack, order, read } = await open()
  const drawn: number[] = []
  // The length is taken a moment after each change, as a screen would draw it, and not within the
  // change itself.
  chat.subscribe(() => setTimeout(() => drawn.push(chat.snapshot().liveText.length)))
  await say(chat, ` ${long} `)
  const goOn = await writing(chat)
  // Silences a single `console.error`; a second one would still be printed.
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  order('cutReply')
  goOn()
  const end = await writing(chat, '石粉')
  comeBack()
  end()
  await idle(chat)
  expect(linesOf(chat)).toEqual([long, '好，慢慢讲。湖是'])
  // What was there stayed in sight over the cut.
  const growing = drawn.slice(0, drawn.indexOf(Math.max(...drawn)))
  // Up to its longest the text may only grow. Lengths of 0, 7, 12, 0 pass, since 0, 7 is in order;
  // 0, 7, 0, 12 would fail, because 0, 7, 0 is not, and the user would have seen the text vanish
  // at the cut.
  expect(growing).toEqual(growing.toSorted((one, other) => one - other))
  expect(read).toHaveLength(1)
  expect(chat.snapshot()).toMatchObject({ liveText: '', title: long, sessions: [{ title: long }] })
})

test('messages queue while a reply is written: they can be changed, withdrawn and put first', async () => {
  const { chat } = await open()
  await say(chat, long)
  const goOn = await writing(chat)
  for (const text of ['一', '二', '三']) await say(chat, text)
  expect(chat.snapshot().queued.map(({ text }) => text)).toEqual(['一', '二', '三'])
  const [first, second, third] = chat.snapshot().queued
  // The first is withdrawn, the second saved as 两 without its blanks, and the third has its edit
  // closed unsaved before it goes to the front. So 三 is sent unchanged and ahead of 两.
  await chat.rewriting.cancelQueued(first!.id)
  chat.rewriting.editQueued(second!)
  chat.rewriting.writeQueuedEdit(second!.id, ' 两 ')
  chat.rewriting.editQueued(third!)
  await chat.rewriting.saveTopChatQueuedEdit(second!.id)
  chat.rewriting.closeQueuedEdit(third!.id)
  await chat.rewriting.jumpQueue(third!.id)
  goOn()
  await idle(chat)
  const own = chat.snapshot().messages.filter(({ role }) => role === 'user')
  expect(own.map(textOfTopChat)).toEqual([long, '三', '两'])
})

test('what was being changed in a waiting message that leaves goes to the composer', async () => {
  const { chat } = await open()
  // Held before the first message, so that its reply can't end by itself and 一 surely waits in the
  // queue.
  const goOn = hold()
  await say(chat, long)
  await say(chat, '一')
  chat.rewriting.writeQueuedEdit(chat.snapshot().queued[0]!.id, '一和二')
  // Once the run is stopped, 一 leaves the queue with its edit still open. The edit has no waiting
  // message to belong to any more, and its text must not be lost.
  await chat.stopTopChatRun()
  goOn()
  await vi.waitFor(() => expect(draftOf(chat)).toBe('一和二'))
  expect(chat.snapshot().queuedEdits).toEqual([])
})

test('what was being changed in a message that another phone has deleted goes to the composer', async () => {
  const { ask, chat } = await open()
  const { rewriting } = chat
  for (const text of ['早', '甲']) {
    await say(chat, text)
    await idle(chat)
  }
  const { id, messages } = chat.snapshot()
  // Two messages with their replies make four entries, so index 2 is 甲, the second thing the user
  // said.
  rewriting.writeMessageEdit(messages[2]!.id, '甲和乙')
  const body = { text: long, model: 'jade-large-3' }
  hold()
  // The other phone rewrites the first message, which drops what followed it, 甲 included. The
  // rerun below then asks for a message that is gone: its new text lands in the composer, no error
  // is shown, and the held reply to the other phone's text is seen as running.
  await ask('PATCH', `/app/chat/sessions/${id}/messages/${messages[0]!.id}`, { body })
  await rewriting.rerunTopChatMessage(messages[2]!.id)
  expect(chat.snapshot()).toMatchObject({ messageEdits: [], error: undefined, isRunning: true })
  expect([draftOf(chat), linesOf(chat)]).toEqual(['甲和乙', [long]])
})

test('what is written anew outlives the app and a look at another chat, until it is sent', async () => {
  const { chat, restart } = await open()
  await say(chat, '早')
  await idle(chat)
  const [message] = chat.snapshot().messages
  chat.rewriting.writeMessageEdit(message!.id, '早上好')
  // The new chat starts from a copy of the storage as it is now, so the edit can only have come
  // from there.
  const again = restart()
  const { id = '' } = again.snapshot()
  again.newTopChat()
  expect(again.snapshot().messageEdits).toEqual([])
  await again.openTopChatSession(id)
  expect(again.snapshot()).toMatchObject({ messageEdits: [{ draft: '早上好' }] })
  await again.rewriting.rerunTopChatMessage(message!.id)
  await idle(again)
  expect(linesOf(again)[0]).toBe('早上好')
  // Leaving and opening the chat again shows that the edit is gone from the storage too, and not
  // just from the view.
  again.newTopChat()
  await again.openTopChatSession(id)
  expect(again.snapshot().messageEdits).toEqual([])
})

test('a chat that couldn’t be read comes by itself, and the trouble is forgotten', async () => {
  const { chat, restart } = await open()
  await say(chat, '早')
  await idle(chat)
  const hear = loseAnswers()
  const again = restart()
  await vi.waitFor(() => expect(again.snapshot().error).toMatch(/^网络异常：/))
  // From here nobody taps anything: the chat has to try again on its own and drop its error when
  // it succeeds.
  hear()
  await vi.waitFor(() => expect(linesOf(again)).toHaveLength(2))
  expect(again.snapshot().error).toBeUndefined()
})

/** Browsers repeat even a POST whose line broke before its answer. */
function repeatLikeBrowsers() {
  const { fetch } = globalThis
  const ask = (...request: Parameters<typeof fetch>) => fetch(...request)
  // Repeats once, with the very same arguments, so the relay gets two requests that are alike to
  // the last byte of the body. The chat itself notices nothing of the first failure.
  vi.stubGlobal('fetch', (...request: Parameters<typeof fetch>) =>
    ask(...request).catch(() => ask(...request)),
  )
  leave.push(() => vi.stubGlobal('fetch', fetch))
}

test.each([
  ['a message', false, false],
  ['a message that the browser repeats', false, true],
  ['a waiting message', true, false],
  ['a waiting message that the browser repeats', true, true],
])('%s whose answer got lost is there once', async (_, isSecond, isRepeated) => {
  const { chat, hinder, stored } = await open()
  const goOn = hold()
  // The relay is held, so the reply to `long` can't end and 你好 has to wait in the queue. In the
  // other cases it is the message that opens the chat.
  if (isSecond) await say(chat, long)
  if (isRepeated) repeatLikeBrowsers()
  hinder('POST */:id/messages')
  await say(chat, '你好')
  expect([draftOf(chat), chat.snapshot().error]).toEqual(['', undefined])
  // Checked while the relay is held and again when it is done, because a double could also appear
  // as the queue is worked off.
  expect(await stored(chat.snapshot().id)).toEqual(isSecond ? [long, '你好'] : ['你好'])
  goOn()
  await idle(chat)
  expect(await stored(chat.snapshot().id)).toEqual(isSecond ? [long, '你好'] : ['你好'])
})

test('as long as nobody can tell, the text is back, and is never sent a second time', async () => {
  const { chat, comeBack, stored } = await open()
  await say(chat, '早')
  await idle(chat)
  let hear = loseAnswers()
  // Each request loses its answer now, also the one that would look whether the message arrived.
  // The chat can't tell, so it gives the text back, though the relay has it.
  await say(chat, '你好')
  expect([draftOf(chat), linesOf(chat).at(-1)]).toEqual(['你好', '你说的是「早」。'])
  expect(chat.snapshot().error).toMatch(/^网络异常：/)
  hear()
  // The user tries again.
  await chat.sendTopChatMessage()
  expect(await stored(chat.snapshot().id)).toEqual(['早', '你好'])
  await idle(chat)
  hear = loseAnswers()
  await say(chat, '再见')
  expect(draftOf(chat)).toBe('再见')
  hear()
  // This time the user doesn't send again. Coming back to the app is enough for the chat to find
  // 再见 at the relay and to take it out of the composer.
  comeBack()
  await vi.waitFor(() => expect(draftOf(chat)).toBe(''))
  await idle(chat)
  expect(chat.snapshot().error).toBeUndefined()
  expect(await stored(chat.snapshot().id)).toEqual(['早', '你好', '再见'])
})

test.each(['looks again', 'sends the rest'])(
  'of two messages that came back together only the one that never arrived is sent again: the user %s',
  async (next) => {
    const { chat, comeBack, stored } = await open()
    await say(chat, '早')
    await idle(chat)
    const hear = loseAnswers()
    const picture = { type: 'image', mediaType: 'image/png', dataBase64: 'AAAA' } as const
    chat.snapshot().composer.attach(picture)
    const rest: Promise<unknown>[] = []
    // `onceSent` waits for the first message only. The promise of the second is kept here, so that
    // both have failed before the draft is looked at.
    await onceSent(chat, '订一张票', () => rest.push(say(chat, '再订两张')))
    await Promise.all(rest)
    expect(draftOf(chat)).toBe('订一张票\n再订两张')
    // The first picture went with the message that arrived, this one is added afterwards. When the
    // chat takes back what the relay has, AAAA must go and BBBB must stay.
    chat.snapshot().composer.attach({ ...picture, dataBase64: 'BBBB' })
    hear()
    if (next === 'looks again') {
      comeBack()
      await vi.waitFor(() => expect(draftOf(chat)).toBe('再订两张'))
      expect(chat.snapshot().composer.snapshot().attachments).toMatchObject([
        { image: { dataBase64: 'BBBB' } },
      ])
    }
    await chat.sendTopChatMessage()
    await idle(chat)
    expect(await stored(chat.snapshot().id)).toEqual(['早', '订一张票', '再订两张'])
  },
)

test.each([
  ['has arrived stays sent', true, '你好', ''],
  ['has arrived with a password stays sent', true, 'a@b.cn 授权码 abcd1234efgh', ''],
  ['never left is in the composer', false, '你好', '你好'],
])('a message that was on its way when the app ended and %s', async (_, hasArrived, words, left) => {
  const { chat, hinder, restart, storage, stored } = await open()
  await say(chat, '早')
  await idle(chat)
  hinder('POST */:id/messages', { ms: 60_000 })
  const { fetch } = globalThis
  // A request that neither succeeds nor fails, like one whose app is ended while it is on the way.
  // A rejected one would let the first chat put the text back into the composer by itself.
  const never = vi.fn(() => new Promise(() => {}))
  if (!hasArrived) vi.stubGlobal('fetch', never)
  // Not awaited: the app is to end while this is still going on.
  void say(chat, words)
  if (hasArrived) await vi.waitFor(async () => expect(await stored(chat.snapshot().id)).toContain(words))
  else await vi.waitFor(() => expect(never).toHaveBeenCalled())
  const line = words.slice(0, 8)
  expect(linesOf(chat)).toContain(line)
  // The password may be in no stored value, not even while its message is on the way and might
  // have to be given back.
  expect(storage.keys().filter((key) => storage.get(key)?.includes('abcd1234'))).toEqual([])
  vi.stubGlobal('fetch', fetch)
  const again = restart()
  await vi.waitFor(() => expect(again.snapshot().sessions).toHaveLength(1))
  await idle(again)
  // Exactly one if it arrived, so it is neither lost nor doubled; none if it never left, because
  // then it is found in the composer.
  expect(linesOf(again).filter((other) => other === line)).toHaveLength(hasArrived ? 1 : 0)
  expect(draftOf(again)).toBe(left)
})

test('a first message with a picture that arrived while the app ended is in no composer', async () => {
  const { chat, hinder, restart, storage, stored } = await open()
  chat.snapshot().composer.attach({ type: 'image', mediaType: 'image/png', dataBase64: 'AAAA' })
  // The picture is stored some time after it was attached. Without this wait the copy for the
  // restart might never have held it, and the test would prove nothing.
  await vi.waitFor(() =>
    expect(
      storage
        .keys()
        .map((key) => storage.get(key))
        .join(),
    ).toContain('AAAA'),
  )
  hinder('POST */:id/messages', { ms: 60_000 })
  void say(chat, '看')
  await vi.waitFor(() => expect(chat.snapshot().id).toBeDefined())
  await vi.waitFor(async () => expect(await stored(chat.snapshot().id)).toEqual(['看']))
  const again = restart()
  await vi.waitFor(() => expect(linesOf(again)[0]).toBe('看'))
  await idle(again)
  expect(again.snapshot().composer.isEmpty).toBe(true)
  // The picture was attached before the chat had an id, so the composer of a new chat is looked at
  // as well.
  again.newTopChat()
  expect(again.snapshot().composer.isEmpty).toBe(true)
})

test('a picture that was still being made smaller at the tap is sent without a word beside it', async () => {
  const { ask, chat } = await open()
  const { composer } = chat.snapshot()
  let isReady = (_: boolean) => {}
  // The promise runs its function at once, so `isReady` is already the real one when it is called
  // below.
  composer.expectPictures(new Promise((resolve) => (isReady = resolve)))
  // Tapped while the composer is still empty. The sending has to wait for the expected picture
  // instead of ending because there is nothing to send.
  const sending = chat.sendTopChatMessage()
  composer.attach({ type: 'image', mediaType: 'image/png', dataBase64: 'AAAA' })
  isReady(true)
  await sending
  const { ok } = (await ask('GET', `/app/chat/sessions/${chat.snapshot().id}`))!
  // A list must match in length too, so an empty piece of text beside the picture would fail here.
  expect((ok!.session as TopChatSession).messages[0]).toMatchObject({ content: [{ type: 'image' }] })
})

test('a refusal gives the text back, with what was typed meanwhile, and joins the reply that goes on', async () => {
  const { ask, chat, order } = await open()
  await say(chat, '早')
  await idle(chat)
  const goOn = hold()
  // Another phone is faster.
  const body = { text: long, model: 'jade-large-3' }
  await ask('POST', `/app/chat/sessions/${chat.snapshot().id}/messages`, { body })
  order('refuseChat')
  // 还有 is typed after 你好 has left the composer. The refused text comes back in front of it, on a
  // line of its own.
  await onceSent(chat, '你好', () => write(chat, '还有'))
  expect(draftOf(chat)).toBe('你好\n还有')
  expect(chat.snapshot()).toMatchObject({
    error: undefined,
    banner: expect.stringContaining('上一轮还在生成'),
  })
  goOn()
  // Waiting for words in the live text shows that the other phone's reply is followed as it is
  // written, and not just fetched when complete.
  await writing(chat).then((end) => end())
  await idle(chat)
  expect(linesOf(chat)).toEqual(['早', '你说的是「早」。', long, '好，慢慢讲。湖是'])
})

/** The next chat that the relay tells has left it, but arrives only once the result is called. */
const delayNextChat = () =>
  new Promise<() => void>((left) => {
    const { fetch } = globalThis
    const restore = () => vi.stubGlobal('fetch', fetch)
    vi.stubGlobal('fetch', async (...request: Parameters<typeof fetch>) => {
      const answer = await fetch(...request)
      // Fits the address of a single chat, but neither the list of chats nor the messages within
      // one.
      if (/sessions\/[^/]+$/.test(String(request[0]))) {
        // Put back before the wait, so just this one answer is late and later requests overtake
        // it. Its content was fixed earlier, when the relay gave it.
        restore()
        await new Promise<void>((arrive) => left(arrive))
      }
      return answer
    })
    leave.push(restore)
  })

test.each([
  ['has arrived', true, ''],
  ['has arrived, and the second says more', true, '\n再订两张'],
  ['never arrived', false, ''],
])('what is typed after a second try stays in the composer if the first %s', async (_, hasArrived, more) => {
  const { chat, stored } = await open()
  await say(chat, '早')
  await idle(chat)
  const hear = loseAnswers(hasArrived)
  await say(chat, '订一张票')
  hear()
  write(chat, draftOf(chat) + more)
  const delayed = delayNextChat()
  const sending = chat.sendTopChatMessage()
  const arrive = await delayed
  // With the longer draft the composer now reads 订一张票, a new line and 再订两张，要. The second try
  // covers what stood there at the tap, so only ，要 may remain, whatever the late answer tells
  // about the first.
  write(chat, `${draftOf(chat)}，要`)
  arrive()
  await sending
  expect(draftOf(chat)).toBe('，要')
  await idle(chat)
  expect(await stored(chat.snapshot().id)).toEqual(['早', '订一张票', ...(more ? [more.trim()] : [])])
})

test.each([
  ['a reply that is being written', true, 3],
  ['one that is complete', false, 4],
])('an answer that was asked for earlier knows nothing of %s', async (_, isRunning, lines) => {
  const { chat, comeBack } = await open()
  await say(chat, '早')
  await idle(chat)
  const delayed = delayNextChat()
  comeBack()
  const arrive = await delayed
  // The late answer knows two lines. With 甲 and its reply held there are three, with the reply
  // complete four; neither number may fall back to two.
  if (isRunning) hold()
  await say(chat, '甲')
  if (!isRunning) await idle(chat)
  arrive()
  // The right outcome is that nothing changes, which can't be waited for. The pause gives the old
  // answer time to do its harm, if it could.
  await sleep(100)
  expect(chat.snapshot().isRunning).toBe(isRunning)
  expect(linesOf(chat)).toHaveLength(lines)
})

test('a message that fails while another chat is open waits in its own, with the reason', async () => {
  const { chat, hinder } = await open()
  await say(chat, '甲')
  await idle(chat)
  const first = chat.snapshot().id!
  hinder('POST */:id/messages', { error: '今天说得够多了' })
  // The user goes to a new chat while 你好 is on its way. Its failure must touch neither 丙 nor the
  // error shown there, and is found when the first chat is opened again.
  await onceSent(chat, '你好', () => {
    chat.newTopChat()
    write(chat, '丙')
  })
  expect([draftOf(chat), chat.snapshot().error]).toEqual(['丙', undefined])
  await chat.openTopChatSession(first)
  expect([draftOf(chat), chat.snapshot().error]).toEqual(['你好', '今天说得够多了'])
  expect(linesOf(chat)).not.toContain('你好')
})

test('a message is rewritten and asked anew; while a reply is written it can’t be', async () => {
  const { chat, hinder } = await open()
  const { rewriting } = chat
  await say(chat, long)
  await idle(chat)
  await say(chat, long)
  const goOn = await writing(chat)
  rewriting.editMessage(chat.snapshot().messages[0]!)
  expect(chat.snapshot()).toMatchObject({ messageEdits: [], banner: '正在运行,请先停止再编辑' })
  await chat.stopTopChatRun()
  goOn()
  await idle(chat)
  const { id } = chat.snapshot().messages[0]!
  rewriting.writeMessageEdit(id, '早')
  hinder('PATCH */:id/messages/:message', { error: '不行' })
  // A refused change leaves the messages as they were and keeps the edit open, so that the user
  // can try again with the same text.
  await rewriting.rerunTopChatMessage(id)
  expect(chat.snapshot()).toMatchObject({ error: '不行', isRunning: false, messageEdits: [{ draft: '早' }] })
  // Its answer gets lost.
  hinder('PATCH */:id/messages/:message')
  await rewriting.rerunTopChatMessage(id)
  await idle(chat)
  expect(linesOf(chat)).toEqual(['早', '你说的是「早」。'])
  expect(chat.snapshot()).toMatchObject({ error: undefined, messageEdits: [] })
})

test('a chat that is deleted while it is replied to makes room for the newest of the others', async () => {
  const { chat, hinder } = await open()
  await say(chat, '甲')
  await idle(chat)
  const other = chat.snapshot().id
  chat.newTopChat()
  await say(chat, long)
  // The release is not used: the relay stays held until the test is over, so the reply can't end
  // before its chat is deleted.
  await writing(chat)
  hinder('DELETE */:id')
  await chat.deleteTopChat(chat.snapshot().id!)
  await vi.waitFor(() => expect(linesOf(chat)[0]).toBe('甲'))
  expect(chat.snapshot()).toMatchObject({
    id: other,
    isRunning: false,
    liveText: '',
    sessions: [{ id: other }],
  })
  await chat.deleteTopChat(other!)
  expect(chat.snapshot()).toMatchObject({ id: undefined, messages: [], sessions: [], error: undefined })
})

test('a chat that is found missing before its deletion is confirmed was not deleted elsewhere', async () => {
  const { chat, comeBack } = await open()
  await say(chat, '甲')
  await idle(chat)
  chat.newTopChat()
  await say(chat, '乙')
  await idle(chat)
  const id = chat.snapshot().id!
  let isMissed = false
  const { fetch } = globalThis
  vi.stubGlobal('fetch', async (...request: Parameters<typeof fetch>) => {
    const answer = await fetch(...request)
    if (answer.status === 404) isMissed = true
    // The relay has already deleted the chat, but the answer is kept back until another look at it
    // has met a 404. The short sleep lets the chat deal with that 404 first, which is the order
    // this test is about.
    if (request[1]?.method === 'DELETE') {
      comeBack()
      await vi.waitFor(() => expect(isMissed).toBe(true))
      await sleep(20)
    }
    return answer
  })
  leave.push(() => vi.stubGlobal('fetch', fetch))
  await chat.deleteTopChat(id)
  await vi.waitFor(() => expect(linesOf(chat)[0]).toBe('甲'))
  expect(chat.snapshot().banner).toBeUndefined()
})

test('what was being written in a chat that somebody deleted elsewhere goes on as a new one', async () => {
  const { ask, chat, comeBack } = await open()
  await say(chat, '甲')
  await idle(chat)
  chat.rewriting.writeMessageEdit(chat.snapshot().messages[0]!.id, '甲乙')
  await ask('DELETE', `/app/chat/sessions/${chat.snapshot().id}`)
  await say(chat, '你好')
  // The open edit and the message that found no chat are joined in the composer, the edit first.
  // Without an id, the next sending makes a new chat.
  expect([draftOf(chat), chat.snapshot().id]).toEqual(['甲乙\n你好', undefined])
  await chat.sendTopChatMessage()
  comeBack()
  await idle(chat)
  expect(linesOf(chat)[0]).toBe('甲乙\n你好')
})

test('two messages on the way to a new chat end in one, and can be stopped before they arrive', async () => {
  const { ask, chat, hinder, stored } = await open()
  hinder('POST *', { ms: 2000 })
  const rest: Promise<unknown>[] = []
  // Both are called in one turn, while the request that makes the chat is still slowed down, so
  // neither has an id to work with yet. A second chat would show in the count below.
  await onceSent(chat, long, () => rest.push(say(chat, '二'), chat.stopTopChatRun()))
  await Promise.all(rest)
  await idle(chat)
  expect(await stored(chat.snapshot().id)).toEqual([long, '二'])
  expect(linesOf(chat)).not.toContain('好，慢慢讲。湖是')
  expect((await ask('GET', '/app/chat/sessions'))?.ok?.sessions).toHaveLength(1)
})

test('a message that is written anew can be stopped before it arrives', async () => {
  const { chat, hinder } = await open()
  const reply = () => textOfTopChat(chat.snapshot().messages.at(-1)!)
  await say(chat, long)
  await idle(chat)
  const whole = reply()
  const { id } = chat.snapshot().messages[0]!
  chat.rewriting.writeMessageEdit(id, long)
  hinder('PATCH */:id/messages/:message', { ms: 2000 })
  // The text is the same as before, so an unhindered reply would be as long as `whole`. A shorter
  // one shows that the stop was kept until the message had arrived.
  await Promise.all([chat.rewriting.rerunTopChatMessage(id), chat.stopTopChatRun()])
  await idle(chat)
  expect(reply().length).toBeLessThan(whole.length)
})

test('of a deleted account nothing stays on the phone', async () => {
  const { chat, signIn, storage } = await open()
  await say(chat, '早')
  write(chat, '没写完')
  await idle(chat)
  chat.rewriting.editMessage(chat.snapshot().messages[0]!)
  chat.newTopChat()
  write(chat, '也没写完')
  chat.chooseModel('lumen-4')
  // Makes sure that there is something to delete; an empty storage at the end would prove nothing
  // otherwise.
  expect(storage.keys().length).toBeGreaterThan(4)
  const { account, username } = signIn.ctl
  await forgetHostedChat({ account, username }, storage)
  expect(storage.keys()).toEqual([])
})

test('a memory goes with the second tap', async () => {
  const { chat, hinder, signIn } = await open()
  await say(chat, '记住，我喝咖啡不加糖')
  await idle(chat)
  const memories = new ChatMemories(new HostedChatApi(signIn), quick)
  leave.push(memories.subscribe(() => {}))
  await vi.waitFor(() => expect(memories.snapshot().memories).toMatchObject([{ content: '我喝咖啡不加糖' }]))
  const { id } = memories.snapshot().memories![0]!
  await memories.tapDelete(id)
  // The first tap only arms, and that wears off with time. The next tap therefore arms anew and
  // the memory is still there; only the one after it asks the relay.
  await vi.waitFor(() => expect(memories.snapshot().armed).toBeUndefined())
  await memories.tapDelete(id)
  expect(memories.snapshot()).toMatchObject({ armed: id, memories: [{ id }] })
  hinder('DELETE /app/chat/memories/:id', { error: '不行' })
  await memories.tapDelete(id)
  expect(memories.snapshot()).toMatchObject({ error: '不行', memories: [{ id }] })
  // After the refusal two more taps are made, one to arm and one to delete, and the old error is
  // gone with the memory.
  await memories.tapDelete(id)
  await memories.tapDelete(id)
  expect(memories.snapshot()).toMatchObject({ error: '', memories: [] })
})

test('of two looks at the memories the later one counts, whichever is answered first', async () => {
  const answers: ((memories: { id: string; content: string }[]) => void)[] = []
  const api = {
    memories: () => new Promise<{ id: string; content: string }[]>((resolve) => answers.push(resolve)),
    deleteMemory: async () => {},
  }
  const store = new ChatMemories(api, quick)
  // Both looks have to ask before they first wait, since `answers` is used right afterwards. It
  // keeps them in the order of asking: index 1 belongs to the later look, is answered first, and
  // must not be replaced by the older one.
  const looks = [store.load(), store.load()]
  answers[1]!([{ id: 'new', content: '喝茶' }])
  answers[0]!([{ id: 'old', content: '喝咖啡' }])
  await Promise.all(looks)
  expect(store.snapshot()).toMatchObject({ isLoading: false, memories: [{ id: 'new' }] })
})
