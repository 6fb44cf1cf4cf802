/*
 * Runs the app's sending against a sandbox relay: text, photos, recordings and messages to AI
 * colleagues, with restarts, slow uploads, refusals and a second window in between. Each test gets
 * a fresh account; a typical one signs in through `start`, writes into a composer, submits it and
 * compares what `shown` makes of the conversation's rows. A restart is `end` followed by `start`
 * with the same phone, so that only what the phone or the relay kept can come back. Consent to AI
 * is a mocked switch that is on unless a test turns it off.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { peopleNames } from '#people/contacts/names.ts'
import { testPhone } from '#relay/testPhone.ts'
import { setConsentController } from '#shared/account/aiConsent.ts'
import { picture } from '../../../../sandbox/computer/picture.ts'
import { startSandbox } from '../../../../sandbox/server.ts'
import type { Messaging } from '../Messaging.ts'
import { followRelay } from '../news/followRelay.ts'
import { imSendQueueKey } from '../outbox/KeptQueue.ts'
import { isWaitingForFiles, type SendQueueEntry } from '../outbox/queuedMessages.ts'
import { signInTo } from '../testSignIn.ts'
import { memoryPhone } from '../testSurroundings.ts'
import { resend, submitComposer } from './submitComposer.ts'

vi.stubGlobal('window', new EventTarget())
/**
 * The mock's factory runs before the file's own statements, so what it uses has to be hoisted with
 * it. `ensure` answers no unless a test gives it another answer for one call.
 */
const consent = vi.hoisted(() => ({ accepted: true, ensure: vi.fn(async () => false) }))
vi.mock('#shared/account/aiConsent.ts', async (load) => ({
  ...(await load<object>()),
  // Read through a function at each call, so a test can turn the switch in the middle of its run.
  aiConsentAccepted: () => consent.accepted,
  ensureAiConsent: consent.ensure,
}))

const phones = testPhone(startSandbox)
let account: Record<string, string>
const stops: (() => void)[] = []

beforeEach(() => {
  account = phones.newAccount()
  consent.accepted = true
  // What beforeEach returns runs after the test. `splice` empties the shared list while handing it
  // over, so no stop is run again after the next test.
  return () => {
    for (const stop of stops.splice(0)) stop()
  }
})

async function start(phone = memoryPhone(), findsRelayAfterMs = 0) {
  const it = await signInTo(phones, account, phone, { findsRelayAfterMs })
  // A test may call this itself to end the app, and the cleanup then calls it a second time, so
  // ending twice must do no harm.
  const end = () => {
    stopFollowing()
    it.close()
  }
  const stopFollowing = followRelay(it.messaging)
  stops.push(end)
  await vi.waitFor(() => expect(it.messaging.chats.snapshot().isLoaded).toBe(true))
  return { ...it, end }
}

const photo = (name: string) => new File([new Uint8Array(picture(30, 20))], name, { type: 'image/png' })

/** What a conversation shows: "a.png" for a file, and how what is on its way stands. */
const shown = ({ threads }: Messaging, conv: string) =>
  threads
    .of(conv)
    .snapshot()
    .rows.filter(({ agent, sender, type }) => !agent && type !== 'system' && sender === account.username)
    .map(
      ({ body, local, type }) =>
        `${type === 'file' ? JSON.parse(body).name : body}${local ? ` ${local}` : ''}`,
    )

const group = () => {
  const order = { action: 'group', account: account.username, title: '徒步', members: ['lin', 'yuan'] }
  return (phones.sandbox.control(order) as { conv: string }).conv
}

test('a message that is deleted the moment it shows is never sent', async () => {
  const conv = group()
  const { messaging } = await start()
  const { outbox, sending, threads } = messaging
  const thread = threads.of(conv)
  let deleting: Promise<void> | undefined
  // The thread notifies while sendChatMessage is still at work, so the deletion begins before the
  // sending is over.
  thread.subscribe(() => {
    const row = thread.snapshot().rows.find(({ local }) => local)
    // `??=` keeps it to one deletion, although the subscriber may see the same row several times.
    if (row) deleting ??= sending.discardLocalMessage(conv, row)
  })
  await sending.sendChatMessage(conv, { type: 'code', body: '{"code":"rm -r"}' })
  await deleting
  // Had no local row ever shown, the empty lists below would say nothing about deleting.
  expect(deleting).toBeDefined()
  expect([outbox.queue.items(), shown(messaging, conv)]).toEqual([[], []])
})

/** Changes what the network does; the answer, or the end of the test, puts it right again. */
function changeNetwork(
  answer: (address: string, ask: () => Promise<Response>, signal?: AbortSignal | null) => Promise<Response>,
) {
  // Taken before the spy is set, so that `ask` reaches the fetch that was there. Called through
  // the global it would reach the spy again, without end.
  const { fetch } = globalThis
  const network = vi
    .spyOn(globalThis, 'fetch')
    .mockImplementation((address, init) => answer(String(address), () => fetch(address, init), init?.signal))
  const restore = () => network.mockRestore()
  // The cleanup restores the network even when a test fails before it does so itself.
  stops.push(restore)
  return restore
}

/** The relay hears of no message until the test ends. */
function keepFromRelay() {
  phones.sandbox.control({ action: 'deafness', account: account.username, ms: 60_000 })
  // A promise that never settles gives neither an answer nor an error, so a message sent this way
  // stays under way instead of failing.
  changeNetwork((address, ask) => (address.endsWith('/app/im/send') ? new Promise(() => {}) : ask()))
}

test('photos arrive in their order and before the text, and what is typed meanwhile stays', async () => {
  const conv = group()
  const { messaging } = await start()
  const composer = messaging.sending.composers.of(conv)
  composer.addToAttachmentTray([photo('a.png'), photo('b.png')])
  composer.write('在山顶拍的')
  const sending = submitComposer(messaging, conv)
  // A second tap while the first is still at work. The three rows expected below show that nothing
  // goes twice.
  void submitComposer(messaging, conv)
  // Typed after the tap, so it belongs to the next message and must outlive the clearing of the
  // field.
  composer.write('还有')
  await sending
  expect(composer.snapshot()).toMatchObject({ text: '还有', files: [] })
  // Submitting is over before the uploads are: all three rows already show as on their way.
  expect(shown(messaging, conv)).toEqual(['a.png sending', 'b.png sending', '在山顶拍的 sending'])
  await vi.waitFor(() => expect(shown(messaging, conv)).toEqual(['a.png', 'b.png', '在山顶拍的']))
  const bodies = messaging.threads
    .of(conv)
    .snapshot()
    .rows.map(({ body }) => body)
  // The photos of one tap share a batch and differ in their place `i` alone, which is 1 for the
  // second.
  expect(JSON.parse(bodies[1]!).batch).toEqual({ ...JSON.parse(bodies[0]!).batch, i: 1 })
  // Once the photos have arrived the phone keeps no copies of them.
  expect(await messaging.surroundings.keptFiles.keys()).toEqual([])
})

test('whoever writes on at once writes the next message, and gets back what the phone couldn’t keep', async () => {
  const conv = group()
  const { messaging, phone } = await start()
  const composer = messaging.sending.composers.of(conv)
  const write = (text: string) => {
    composer.write(composer.snapshot().text + text)
    return submitComposer(messaging, conv)
  }
  // The promise's executor runs at once and replaces this, so `choose` later settles the choice.
  let choose = (_: string) => {}
  const choice = new Promise<string>((resolve) => {
    choose = resolve
  })
  // Until this choice is made, messages to the group show as sending but don't leave.
  messaging.sending.trackGroupModelSave(conv, choice)
  const first = write('八点走')
  await vi.waitFor(() => expect(shown(messaging, conv)).toEqual(['八点走 sending']))
  expect(composer.snapshot().text).toBe('')
  const second = write('带伞')
  await vi.waitFor(() => expect(shown(messaging, conv)).toEqual(['八点走 sending', '带伞 sending']))
  // Read while the choice is still open: both texts must already be on the phone, in their order,
  // or an app that ends now would lose them.
  expect(JSON.stringify(phone.keyValue.keys().map(phone.keyValue.get))).toMatch(/八点走.*带伞/)
  choose('model')
  await Promise.all([first, second])
  await vi.waitFor(() => expect(shown(messaging, conv)).toEqual(['八点走', '带伞']))

  // Refuses only after 200 ms, which leaves time to type on before the failure is known.
  const full = () => new Promise<void>((_, refuse) => setTimeout(refuse, 200))
  vi.spyOn(phone.outbox, 'change').mockImplementationOnce(full)
  const { set } = phone.keyValue
  // The queue's keys in the key-value store are dropped too, so neither place keeps this message.
  // Other keys are written as before, through the `set` taken before the spy.
  const keeps = (key: string, value: string) => !key.includes('sendq') && set(key, value)
  vi.spyOn(phone.keyValue, 'set').mockImplementation(keeps)
  const refused = write('还有雨衣')
  await vi.waitFor(() => expect(composer.snapshot().text).toBe(''))
  composer.write('和帽子')
  await refused
  // The refused text goes back in front of what was typed since, with a line break between them.
  expect(composer.snapshot().text).toBe('还有雨衣\n和帽子')
})

test('what is deleted while it waits for a choice is never sent', async () => {
  const conv = group()
  const { messaging } = await start()
  const { outbox, sending, threads } = messaging
  let choose = (_: string) => {}
  const choice = new Promise<string>((resolve) => {
    choose = resolve
  })
  sending.trackGroupModelSave(conv, choice)
  sending.composers.of(conv).write('算了')
  const submitted = submitComposer(messaging, conv)
  await vi.waitFor(() => expect(shown(messaging, conv)).toEqual(['算了 sending']))
  // Deleted before the choice is made, so the waiting submission must notice afterwards that its
  // message is gone.
  await sending.discardLocalMessage(conv, threads.of(conv).snapshot().rows.at(-1)!)
  choose('model')
  await submitted
  expect([shown(messaging, conv), outbox.queue.items()]).toEqual([[], []])
  // A text that the user deleted doesn't come back into the field, unlike one that the phone
  // couldn't keep.
  expect(sending.composers.of(conv).snapshot().text).toBe('')
})

test('the first photos to somebody new both arrive, and the draft goes along to the chat', async () => {
  const { messaging } = await start()
  const { openChat, sending } = messaging
  openChat.loadOpenedThread('new:yuan')
  const composer = sending.composers.of('new:yuan')
  composer.addToAttachmentTray([photo('a.png'), photo('b.png')])
  await submitComposer(messaging, 'new:yuan')
  composer.write('你好')
  // The chat is open under `new:yuan` until the first message has made a real one, whose id begins
  // with `d:`.
  await vi.waitFor(() => expect(openChat.snapshot().conv).toMatch(/^d:/))
  const conv = openChat.snapshot().conv!
  await vi.waitFor(() => expect(shown(messaging, conv)).toEqual(['a.png', 'b.png']))
  // The very same object, so whoever holds the composer from before goes on writing into the right
  // chat.
  expect(sending.composers.of(conv)).toBe(composer)
  expect(composer.snapshot().text).toBe('你好')
})

test('the first words to somebody new arrive once each, however fast they come, and so do the files', async () => {
  const { messaging } = await start()
  const { openChat, sending, threads } = messaging
  openChat.loadOpenedThread('new:yuan')
  const uploads = vi.spyOn(globalThis, 'fetch')
  const words = Array.from({ length: 12 }, (_, at) => `${at + 1}`)
  for (const word of words) {
    // The current id may change from one round to the next, while submitComposer is still given
    // the old one. Both have to lead to the same composer.
    const composer = sending.composers.of(threads.currentId('new:yuan'))
    // Some milliseconds after the tap before, the field must be empty, or this word would carry
    // the last one along.
    expect(composer.snapshot().text).toBe('')
    composer.write(word)
    if (word === '3') composer.addToAttachmentTray([photo('a.png'), photo('b.png')])
    void submitComposer(messaging, 'new:yuan')
    await new Promise((resolve) => setTimeout(resolve, 5))
  }
  // The third tap holds two photos and a word, and files go before the text: 1, 2, a.png, b.png, 3
  // and so on up to 12.
  const all = [...words.slice(0, 2), 'a.png', 'b.png', ...words.slice(2)]
  await vi.waitFor(() => expect(shown(messaging, openChat.snapshot().conv!)).toEqual(all))
  // One start of an upload for each photo: the move from `new:yuan` to the real chat must not
  // begin them again.
  expect(uploads.mock.calls.filter(([address]) => String(address).includes('/upload/init'))).toHaveLength(2)
  expect(sending.composers.of(openChat.snapshot().conv!).snapshot()).toMatchObject({ text: '', files: [] })
  uploads.mockRestore()
})

test('photos to somebody who writes meanwhile stay in their order', async () => {
  const { messaging } = await start()
  const { openChat, sending } = messaging
  let uploads = 0
  changeNetwork(async (address, ask) => {
    // Only addresses of this step are counted, and only the first is held for a second, so b.png
    // would have time to overtake a.png.
    if (address.includes('/upload/init') && uploads++ === 0)
      await new Promise((resolve) => setTimeout(resolve, 1000))
    return ask()
  })
  const send = (name: string) => {
    // Read at each call, since the open chat changes its id between the two photos.
    const { conv = '' } = openChat.snapshot()
    sending.composers.of(conv).addToAttachmentTray([photo(name)])
    return submitComposer(messaging, conv)
  }
  openChat.loadOpenedThread('new:yuan')
  await send('a.png')
  // Her message makes the real chat while a.png is still held, so the two photos are sent under
  // different ids.
  phones.sandbox.control({ action: 'message', account: account.username, from: 'yuan', text: '在吗' })
  await vi.waitFor(() => expect(openChat.snapshot().conv).toMatch(/^d:/))
  await send('b.png')
  await vi.waitFor(() => expect(shown(messaging, openChat.snapshot().conv!)).toEqual(['a.png', 'b.png']))
})

test('a chat that opens before the relay is known has its draft, and what is written there is sent', async () => {
  const conv = group()
  const { end, messaging, phone } = await start()
  messaging.sending.composers.of(conv).write('八点')
  end()
  // The relay is found only after 600 ms, so what is written next can't count on it.
  const { messaging: next } = await start(phone, 600)
  const composer = next.sending.composers.of(conv)
  next.openChat.loadOpenedThread(conv)
  composer.write('见')
  // Checked without any wait: what is typed must be on the phone before the relay is found.
  expect(JSON.stringify(phone.keyValue.keys().map(phone.keyValue.get))).toContain('见')
  // The kept draft comes first and the new text follows after a line break; neither replaces the
  // other.
  await vi.waitFor(() => expect(composer.snapshot().text).toBe('八点\n见'))
  expect([next.openChat.snapshot().conv, next.signIn.isCurrent()]).toEqual([conv, true])
  end()
})

test('after a restart photos go on their way, and the files that were chosen are still there', async () => {
  const conv = group()
  const { end, messaging, phone } = await start()
  const composer = messaging.sending.composers.of(conv)
  composer.addToAttachmentTray([photo('a.png'), photo('b.png')])
  // A search that never ends keeps both photos waiting in the queue until the app ends. The spies
  // sit on this run's objects alone, so the next start finds the files in the ordinary way.
  vi.spyOn(messaging.sending.files, 'find').mockReturnValue(new Promise(() => {}))
  vi.spyOn(messaging.sending.files, 'preview').mockResolvedValue()
  await submitComposer(messaging, conv)
  composer.addToAttachmentTray([photo('c.png')])
  // Adds nothing. The call for c.png isn't awaited, so this one gives the test something to wait
  // for before the app ends.
  await composer.addToAttachmentTray([])
  end()

  const { messaging: next } = await start(phone, 300)
  await vi.waitFor(() => expect(shown(next, conv)).toEqual(['a.png', 'b.png']))
  const { files } = next.sending.composers.of(conv).snapshot()
  await vi.waitFor(() =>
    expect(next.sending.composers.of(conv).snapshot().files).toMatchObject([{ file: { name: 'c.png' } }]),
  )
  expect(files).toBeDefined()
})

test('a file that the relay has doesn’t stay on the phone, though the app ended before its message was sent', async () => {
  const conv = group()
  const { end, messaging, phone } = await start()
  const { outbox, sending } = messaging
  // The first run can't remove the file itself, as though it had ended before it got to that.
  vi.spyOn(sending.files, 'drop').mockReturnValue()
  keepFromRelay()
  sending.composers.of(conv).addToAttachmentTray([photo('a.png')])
  await submitComposer(messaging, conv)
  // No entry waits for a file any longer, so the upload is over and just the message itself is
  // held back.
  await vi.waitFor(() => expect(outbox.queue.items().filter(isWaitingForFiles)).toEqual([]))
  end()
  // The copy is still there after the end, so its removal below can only be the next start's work.
  expect(await phone.keptFiles.keys()).toHaveLength(1)
  await start(phone)
  await vi.waitFor(async () => expect(await phone.keptFiles.keys()).toEqual([]))
})

test('what was sent never comes back into the field, whenever the app ends', async () => {
  const conv = group()
  const first = await start()
  const send = async ({ messaging }: typeof first, text: string) => {
    messaging.sending.composers.of(conv).write(text)
    await submitComposer(messaging, conv)
  }
  const written = ({ messaging }: typeof first) => messaging.sending.composers.of(conv).snapshot().text
  await send(first, '八点走')
  // Ends the first run after the message has left the queue, whereas the second run below ends
  // while one is still in it.
  await vi.waitFor(() => expect(first.messaging.outbox.queue.items()).toEqual([]))
  first.end()

  const second = await start(first.phone)
  expect(written(second)).toBe('')
  keepFromRelay()
  // The composer isn't told that its text was taken, as though the app had ended between queueing
  // the message and clearing the field. The next start must still show an empty one.
  vi.spyOn(second.messaging.sending.composers.of(conv), 'consumeSentText').mockReturnValue()
  await send(second, '带伞')
  second.end()
  const third = await start(first.phone)
  await vi.waitFor(() => expect(written(third)).toBe(''))
})

test('what waits for somebody new shows in the chat that they have begun meanwhile', async () => {
  const { end, messaging, phone } = await start()
  keepFromRelay()
  messaging.sending.composers.of('new:yuan').write('在')
  await submitComposer(messaging, 'new:yuan')
  end()
  const order = { action: 'message', account: account.username, from: 'yuan', text: '在吗' }
  // Yuan writes while the app is closed, so the queue still names `new:yuan` when the relay
  // already has a chat with its own id.
  const { conv } = phones.sandbox.control(order) as { conv: string }

  // The kept threads come 800 ms late, and the waiting message must show in the right chat all the
  // same. `read` is taken before the spy, which would otherwise call itself.
  const { read } = phone.keptThreads
  vi.spyOn(phone.keptThreads, 'read').mockImplementation(async (...which) => {
    await new Promise((resolve) => setTimeout(resolve, 800))
    return read(...which)
  })
  const { messaging: next } = await start(phone)
  await vi.waitFor(() => expect(shown(next, conv)).toEqual(['在 sending']))
})

test('first words to somebody that have arrived without an answer aren’t said to have failed a day later', async () => {
  const first = await start()
  const { outbox, sending } = first.messaging
  let sent: readonly SendQueueEntry[] = []
  outbox.queue.subscribe(() => {
    // Holds on to the first entry that the queue ever had: once `sent` has one, `slice` cuts off
    // whatever is added, also after the queue is empty again.
    sent = [...sent, ...outbox.queue.items()].slice(0, 1)
  })
  sending.composers.of('new:yuan').write('你好')
  await submitComposer(first.messaging, 'new:yuan')
  await vi.waitFor(() => expect(outbox.queue.items()).toEqual([]))
  first.end()

  const phone = memoryPhone()
  // Sets the entry back by 86,400,000 ms, which is 24 hours, and puts it on a new phone. The relay
  // already has the message, but this queue doesn't know it.
  const waiting = sent.map((entry) => ({ ...entry, pendingSince: entry.pendingSince - 86_400_000 }))
  await phone.outbox.set(imSendQueueKey(account.username!), JSON.stringify(waiting))
  const { messaging } = await start(phone)
  await vi.waitFor(() => expect(messaging.outbox.queue.items()).toEqual([]))
  // An old entry would otherwise count as failed, but the message has arrived, so nothing is said
  // to the user.
  expect(messaging.notice.snapshot().text).toBe('')
  // A single row: trying the entry again under the same id has not stored the message twice.
  await vi.waitFor(() => expect(shown(messaging, messaging.threads.currentId('new:yuan'))).toEqual(['你好']))
})

test('a recording of days ago leaves only when the user still wants it, a photo by itself', async () => {
  const conv = group()
  const { end, messaging, phone } = await start()
  const { composers, files, sendVoiceRecording } = messaging.sending
  // Neither the recording nor the photo gets its file in this run, so both are still queued when
  // it ends.
  vi.spyOn(files, 'find').mockReturnValue(new Promise(() => {}))
  vi.spyOn(files, 'preview').mockResolvedValue()
  await sendVoiceRecording(conv, { blob: new Blob(['sound'], { type: 'audio/mp4' }), durationMs: 2000 })
  composers.of(conv).addToAttachmentTray([photo('a.png')])
  await submitComposer(messaging, conv)
  const waiting = messaging.outbox.queue.items()
  end()
  // Three days back, 259,200,000 ms. Both entries are made equally old, so the different outcome
  // comes from their kind and not from their age.
  const old = waiting.map((entry) => ({ ...entry, pendingSince: entry.pendingSince - 3 * 86_400_000 }))
  await phone.outbox.set(imSendQueueKey(account.username!), JSON.stringify(old))

  const { messaging: next } = await start(phone)
  // The recording was queued first, yet it stands last, because a row that failed is shown behind
  // what has arrived.
  await vi.waitFor(() => expect(shown(next, conv)).toEqual(['a.png', expect.stringMatching(/\.m4a failed$/)]))
  const row = next.threads
    .of(conv)
    .snapshot()
    .rows.find(({ local }) => local)!
  // The last argument answers whether the old recording should still go; here the answer is yes.
  await resend(next, conv, row, async () => true)
  await vi.waitFor(() => expect(shown(next, conv)).toEqual(['a.png', expect.stringMatching(/\.m4a$/)]))
})

test('a file that is gone after a restart is said to be, and can be deleted', async () => {
  const conv = group()
  const { end, messaging, phone } = await start()
  messaging.sending.composers.of(conv).addToAttachmentTray([photo('a.png')])
  vi.spyOn(messaging.sending.files, 'find').mockReturnValue(new Promise(() => {}))
  vi.spyOn(messaging.sending.files, 'preview').mockResolvedValue()
  await submitComposer(messaging, conv)
  end()
  // The queue still has its entry, but the file that it needs is gone from the phone.
  await phone.keptFiles.clear()

  const { messaging: next } = await start(phone)
  const { notice, sending, threads } = next
  await vi.waitFor(() => expect(shown(next, conv)).toEqual(['a.png failed']))
  // The start itself raises no notice; the row's state is all that shows. The reason is given when
  // the user tries again.
  expect(notice.snapshot().text).toBe('')
  const [row] = threads.of(conv).snapshot().rows
  await sending.retryFailedMessage(row!, async () => true)
  expect(notice.snapshot().text).toBe('原文件已不在,请重新选择发送')
  await sending.discardLocalMessage(conv, row!)
  expect([shown(next, conv), next.outbox.queue.items()]).toEqual([[], []])
})

test('an assistant gets text and photos as one message; a cancelled one can be sent again', async () => {
  const { messaging } = await start()
  const { chats, outbox, sending, signIn } = messaging
  const opened = await signIn.ask(
    'GET',
    '/app/im/colleague-private/messages?colleagueId=col-mia&after=0&open=1',
  )
  const conv = String(opened?.ok?.conv)
  // The destination of such a chat is taken from its row, so the list has to know the conversation
  // before anything is sent there.
  await chats.refreshConversations()
  const composer = sending.composers.of(conv)
  composer.addToAttachmentTray([photo('a.png'), photo('b.png')])
  composer.write('哪张好')
  composer.setQuoteDraft({ seq: 1, sender: 'agent:col-mia', excerpt: '发来看看' })
  phones.sandbox.control({ action: 'chunks', on: false })
  const stop = sending.uploads.subscribe(() => {
    const { index, isCancelling } = sending.uploads.snapshot().batches.get(conv) ?? {}
    // Cancels once the batch has come to index 2. Cancelling notifies this subscriber too, and
    // without the second condition it would cancel again.
    if (index === 2 && !isCancelling) sending.uploads.cancelPrivateBatch(conv)
  })
  await submitComposer(messaging, conv)
  // Text and photos are one message to an assistant, so one cancelled upload fails all three rows.
  await vi.waitFor(() =>
    expect(shown(messaging, conv)).toEqual(['哪张好 failed', 'a.png failed', 'b.png failed']),
  )
  stop()
  phones.sandbox.control({ action: 'chunks', on: true })
  // One row is enough: trying any part again brings back the whole message, as the three rows
  // below show.
  const retry = () =>
    sending.retryFailedMessage(messaging.threads.of(conv).snapshot().rows[2]!, async () => true)
  consent.accepted = false
  // Without consent the retry changes nothing, and the rows stay failed for a later try.
  await retry()
  expect(shown(messaging, conv)).toEqual(['哪张好 failed', 'a.png failed', 'b.png failed'])
  consent.accepted = true
  await retry()
  await vi.waitFor(() => expect(shown(messaging, conv)).toEqual(['哪张好', 'a.png', 'b.png']))
  expect(outbox.queue.items()).toEqual([])
  // An assistant takes no message of type code: the call gives false and tells the user why, and
  // nothing is queued.
  expect(await sending.sendChatMessage(conv, { type: 'code', body: '{"code":"1"}' })).toBe(false)
  expect(messaging.notice.snapshot().text).toBe('此消息类型暂不支持发送给 AI')

  // Whoever wants no AI sends it nothing, and loses nothing.
  consent.accepted = false
  // The second text is submitted before the first is refused, so two refusals have to return their
  // texts to the field in the order of writing.
  const submitted = ['那就第一张', '或者第二张'].map((text) => {
    composer.write(text)
    return submitComposer(messaging, conv)
  })
  await Promise.all(submitted)
  expect(await sending.sendChatMessage(conv, { type: 'file', fileId: 'f-1', sticker: { id: 's1' } })).toBe(
    false,
  )
  expect([composer.snapshot().text, ...shown(messaging, conv)]).toEqual([
    '那就第一张\n或者第二张',
    '哪张好',
    'a.png',
    'b.png',
  ])
})

test('an order that was written behind what an AI colleague didn’t get waits for the user, and so do its photos', async () => {
  const { messaging } = await start()
  const { chats, sending, signIn, threads } = messaging
  const path = '/app/im/colleague-private/messages?colleagueId=col-mia&after=0&open=1'
  const conv = String((await signIn.ask('GET', path))?.ok?.conv)
  await chats.refreshConversations()
  let refuse = () => {}
  // Held open until the test calls `refuse`, so the second message can be written and prepared
  // before the first one fails.
  const refused = new Promise<Response>((resolve) => {
    refuse = () => resolve(new Response('{"error":"太快"}', { status: 403 }))
  })
  let endUpload = () => {}
  const restore = changeNetwork((address, ask, signal) => {
    if (address.endsWith('/colleague-private/send')) return refused
    if (!address.includes('/upload')) return ask()
    return new Promise((_, end) =>
      signal?.addEventListener('abort', () => {
        // An aborted upload doesn't end by itself here, only when the test says so. That leaves it
        // running while its message is already being sent again.
        endUpload = () => end(signal.reason)
      }),
    )
  })
  const composer = sending.composers.of(conv)
  composer.write('这是新的报价表')
  await submitComposer(messaging, conv)
  composer.addToAttachmentTray([photo('a.png')])
  composer.write('发给所有客户')
  await submitComposer(messaging, conv)
  const preparing = () => sending.uploads.snapshot().batches.size
  // Waits until the photo is being prepared, so that the refusal meets a message that is already
  // under way.
  await vi.waitFor(() => expect(preparing()).toBe(1))
  refuse()
  const all = ['这是新的报价表', '发给所有客户', 'a.png']
  // The relay refused only the first message. The second fails with it, since an order that refers
  // to the text before it must not go out alone.
  await vi.waitFor(() => expect(shown(messaging, conv)).toEqual(all.map((text) => `${text} failed`)))
  restore()
  // The first two rows are the two texts. The photo is a part of the second message and goes along
  // with it.
  for (const row of threads.of(conv).snapshot().rows.slice(0, 2))
    await resend(messaging, conv, row, async () => true)
  // Only now does the first upload end, with an error. That late error must not touch the new try,
  // which has to arrive.
  endUpload()
  await vi.waitFor(() => expect(shown(messaging, conv)).toEqual(all))
})

test('a text that is too long for a message travels as a file', async () => {
  const conv = group()
  const { messaging } = await start()
  const composer = messaging.sending.composers.of(conv)
  const write = async (text: string) => {
    composer.write(text)
    await submitComposer(messaging, conv)
  }
  // The edge of the limit: 20,000 of these characters still go as a text, and one more turns it
  // into a file.
  await write('山'.repeat(20_000))
  await write('山'.repeat(20_001))
  expect(messaging.notice.snapshot().text).toMatch(/^消息超长,已转成文件发送:长文本-\d{8}-\d{4}\.txt$/)
  await vi.waitFor(() =>
    expect(shown(messaging, conv)).toEqual(['山'.repeat(20_000), expect.stringMatching(/^长文本-.*\.txt$/)]),
  )
})

/**
 * Given to `ensure` for one call, it also turns the switch on, so that later checks agree with the
 * answer.
 */
const agree = async () => {
  consent.accepted = true
  return true
}

/** A group with an AI colleague, and somebody whom the user knows by another name. */
async function startInGroup() {
  const conv = group()
  const { messaging } = await start()
  await messaging.groups.of(conv).askToAddAgent('col-mia')
  // Only this user calls lin 小林. The group doesn't know that name, so a mention written with it
  // has to be translated before it leaves.
  const names = peopleNames({ bots: [], nicknames: new Map(), remarks: new Map([['lin', '小林']]) }, [])
  messaging.surroundings.peopleNames = () => names
  return { composer: messaging.sending.composers.of(conv), conv, messaging }
}

test('a group hears who is mentioned, by a name that it knows, also before its people are loaded; an AI colleague only once AI may be used', async () => {
  const { composer, conv, messaging } = await startInGroup()
  const overSocket = vi.spyOn(messaging.signIn.ctl, 'imSend')
  composer.write('@小林 七点见')
  await submitComposer(messaging, conv)
  await vi.waitFor(() => expect(shown(messaging, conv)).toEqual(['@lin 七点见']))
  expect(overSocket).toHaveBeenCalledWith(expect.objectContaining({ mentions: ['lin'] }))

  consent.accepted = false
  composer.write('@小满 写个提纲')
  const declined = submitComposer(messaging, conv)
  // Typed while the question about AI is still open. After the refusal the field holds the
  // returned text first and this behind it.
  composer.write('八点')
  await declined
  expect([composer.snapshot().text, shown(messaging, conv)]).toEqual([
    '@小满 写个提纲\n八点',
    ['@lin 七点见'],
  ])
  // Agrees for this one call; a later question would get a no again.
  consent.ensure.mockImplementationOnce(agree)
  await submitComposer(messaging, conv)
  await vi.waitFor(() => expect(shown(messaging, conv)).toEqual(['@lin 七点见', '@小满 写个提纲\n八点']))
})

test('a failed message to an AI colleague of a group isn’t sent again without the agreement to AI', async () => {
  const { composer, conv, messaging } = await startInGroup()
  // Refuses a single time, and `retryable: false` makes the row fail instead of being tried again
  // by itself. The next call reaches the real socket.
  vi.spyOn(messaging.signIn.ctl, 'imSend').mockResolvedValueOnce({
    kind: 'err',
    error: '太快',
    retryable: false,
  })
  composer.write('@小满 写个提纲')
  await submitComposer(messaging, conv)
  await vi.waitFor(() => expect(shown(messaging, conv)).toEqual(['@小满 写个提纲 failed']))
  const again = () =>
    resend(messaging, conv, messaging.threads.of(conv).snapshot().rows[0]!, async () => true)
  // A retry asks for consent just as a first send does, so it can't serve as a way past it.
  consent.accepted = false
  await again()
  expect(shown(messaging, conv)).toEqual(['@小满 写个提纲 failed'])
  consent.accepted = true
  await again()
  await vi.waitFor(() => expect(shown(messaging, conv)).toEqual(['@小满 写个提纲']))
})

test('what is sent is what stood there at the tap, also after waiting for who is mentioned', async () => {
  const { composer, conv, messaging } = await startInGroup()
  let load = (_: boolean) => {}
  const loading = new Promise<boolean>((resolve) => {
    load = resolve
  })
  // Holds the first loading of the group's people, so the tap has to wait before it can know whom
  // the “@” names.
  vi.spyOn(messaging.groups.of(conv), 'loadRoster').mockReturnValueOnce(loading)
  // Without consent it matters whether the mention is an AI colleague. It names a person, so the
  // message goes out although nobody agrees.
  consent.accepted = false
  composer.write('@小林 八点见')
  const submitted = submitComposer(messaging, conv)
  composer.write('九点')
  // While the people are loading the row shows the text as it was written; the translated name
  // comes afterwards.
  await vi.waitFor(() => expect(shown(messaging, conv)).toEqual(['@小林 八点见 sending']))
  load(true)
  await submitted
  await vi.waitFor(() => expect(shown(messaging, conv)).toEqual(['@lin 八点见']))
  expect(composer.snapshot().text).toBe('九点')
})

test('whoever leaves the chat at the question about AI finds the text there unsent', async () => {
  const { composer, conv, messaging } = await startInGroup()
  const { groups, openChat } = messaging
  openChat.loadOpenedThread(conv)
  // Loaded beforehand, so the AI colleague is known at the tap and the question comes up then.
  await groups.of(conv).loadRoster()
  consent.accepted = false
  // The user moves to another chat while being asked and then agrees. The agreement alone must not
  // send the text from a chat that is no longer open.
  consent.ensure.mockImplementationOnce(() => {
    openChat.loadOpenedThread(`s:${account.username}`)
    return agree()
  })
  composer.write('@小满 写个提纲')
  await submitComposer(messaging, conv)
  expect(shown(messaging, conv)).toEqual([])
  expect(composer.snapshot().text).toBe('@小满 写个提纲')
})

const speak = ({ sending }: Messaging, conv: string) =>
  sending.sendVoiceRecording(conv, { blob: new Blob(['sound'], { type: 'audio/mp4' }), durationMs: 2000 })

test.each<[string, (messaging: Messaging, conv: string) => Promise<unknown>]>([
  ['a voice that wakes one', speak],
  [
    'an “@”',
    (messaging, conv) => {
      messaging.sending.composers.of(conv).write('@小满 写个提纲')
      return submitComposer(messaging, conv)
    },
  ],
])(
  'before a group is loaded %s is safe at once, and reaches no AI colleague without the agreement',
  async (_, send) => {
    const { conv, messaging } = await startInGroup()
    const { groups, notice, outbox, signIn, threads } = messaging
    // Has to come before the network is changed below: its address contains `/im/groups/` too and
    // would be held as well.
    await signIn.ask('POST', `/app/im/groups/${conv}/voice-auto-agent`, { body: { enabled: true } })
    let load = () => {}
    const loading = new Promise<void>((resolve) => {
      load = resolve
    })
    // Everything about groups waits for `load`, while other requests pass. After that call the
    // promise is settled and nothing is held any more.
    changeNetwork((address, ask) => (address.includes('/im/groups/') ? loading.then(ask) : ask()))
    consent.accepted = false
    // The mock is shared by all tests, so earlier calls are forgotten before the count below.
    consent.ensure.mockClear()
    await send(messaging, conv)
    // Already queued while the group is unknown, so an end of the app at this point would lose
    // nothing.
    expect(outbox.queue.items()).toMatchObject([{ convKey: conv }])
    load()
    // Only the loaded group shows that an AI colleague would be reached. The message then fails
    // with a notice instead of raising a question long after the tap.
    await vi.waitFor(() => expect(shown(messaging, conv)).toEqual([expect.stringMatching(/ failed$/)]))
    expect(notice.snapshot().text).toBe('这条消息会发给 AI，需要你先同意')
    expect(consent.ensure).not.toHaveBeenCalled()
    const again = () => resend(messaging, conv, threads.of(conv).snapshot().rows.at(-1)!, async () => true)
    // The user's own retry may ask, but `ensure` still says no, so the row stays as it was.
    await again()
    expect(shown(messaging, conv)).toEqual([expect.stringMatching(/ failed$/)])
    consent.ensure.mockImplementationOnce(agree)
    await again()
    await vi.waitFor(() => expect(outbox.queue.items()).toEqual([]))
    // One row, so the failed tries left no second message; one agent, so the group did have a
    // colleague to protect.
    expect([shown(messaging, conv).length, groups.of(conv).snapshot().info?.agents.length]).toEqual([1, 1])
  },
)

test('nor does one that has joined since the group was loaded', async () => {
  const conv = group()
  const { messaging } = await start()
  const { clock } = messaging.surroundings
  await messaging.groups.of(conv).loadRoster()
  // Joins after the people were loaded, so the list held here doesn't name the colleague.
  await messaging.groups.of(conv).askToAddAgent('col-mia')
  const { now } = clock
  // The clock runs six seconds ahead from here. `now` was taken before the spy, which would
  // otherwise call itself.
  const later = vi.spyOn(clock, 'now').mockImplementation(() => now() + 6000)
  stops.push(() => later.mockRestore())
  consent.accepted = false
  messaging.sending.composers.of(conv).write('@小满 写个提纲')
  await submitComposer(messaging, conv)
  // Fails although the list loaded first had no AI colleague, so the app doesn't rely on that list
  // alone.
  await vi.waitFor(() => expect(shown(messaging, conv)).toEqual(['@小满 写个提纲 failed']))
})

test('whoever has agreed to AI on another device isn’t refused here before that is known', async () => {
  const { composer, conv, messaging } = await startInGroup()
  const { username } = account
  // The account has accepted elsewhere, while the local switch below still says no. The message
  // must go by this answer and not by the switch.
  const state = { version: 'ai-2030-01-01', accepted: true, recorded: true, providers: [], services: [] }
  const get = async () => ({ kind: 'ok', state }) as const
  setConsentController({ account: () => username, lang: () => 'zh', transport: () => ({ get }) as never })
  // The controller is set for the whole module, so it has to be put back for the tests that
  // follow.
  stops.push(() =>
    setConsentController({ account: () => undefined, lang: () => 'zh', transport: () => undefined }),
  )
  consent.accepted = false
  composer.write('@小满 写个提纲')
  await submitComposer(messaging, conv)
  await vi.waitFor(() => expect(shown(messaging, conv)).toEqual(['@小满 写个提纲']))
})

test('a voice of whoever has agreed to AI doesn’t wait for the group', async () => {
  const { conv, messaging } = await startInGroup()
  // Consent is on here, so whether the group has an AI colleague makes no difference, and loading
  // it would just delay the recording.
  const load = vi.spyOn(messaging.groups.of(conv), 'loadRoster')
  await speak(messaging, conv)
  await vi.waitFor(() => expect(shown(messaging, conv)).toEqual([expect.stringMatching(/\.m4a$/)]))
  expect(load).not.toHaveBeenCalled()
})

test('a file that another window deletes is no longer uploaded', async () => {
  const conv = group()
  const { messaging, phone } = await start()
  // A second window over the same phone and account: it shares the queue, but the upload runs in
  // the first window.
  const { messaging: other } = await start(phone)
  // An upload ends here only when it is aborted. The running count can therefore fall to 0 only if
  // the deletion in the other window reaches this one.
  changeNetwork((address, ask, signal) =>
    address.includes('/upload')
      ? new Promise((_, refuse) => signal?.addEventListener('abort', () => refuse(signal.reason)))
      : ask(),
  )
  messaging.sending.composers.of(conv).addToAttachmentTray([photo('a.png')])
  await submitComposer(messaging, conv)
  const running = () => messaging.sending.transfers.snapshot().running.size
  // Both conditions are awaited together: the upload has begun here, and the other window already
  // shows the row that it is about to delete.
  await vi.waitFor(() => expect([running(), shown(other, conv)]).toEqual([1, ['a.png sending']]))
  await other.sending.discardLocalMessage(conv, other.threads.of(conv).snapshot().rows.at(-1)!)
  await vi.waitFor(() => expect([running(), shown(messaging, conv)]).toEqual([0, []]))
})

test('a recording takes the quote with it, a slip of the finger nothing', async () => {
  const conv = group()
  const { messaging } = await start()
  const { composers, sendVoiceRecording } = messaging.sending
  const quote = { seq: 1, sender: 'lin', excerpt: '到哪了' }
  composers.of(conv).setQuoteDraft(quote)
  const blob = new Blob(['sound'], { type: 'audio/mp4' })
  // Half a second is too short for a recording. The call gives false, and the quote stays in the
  // composer for the next message.
  expect(await sendVoiceRecording(conv, { blob, durationMs: 500 })).toBe(false)
  expect(composers.of(conv).snapshot().quoteDraft).toEqual(quote)
  // The length is rounded to whole milliseconds: 61,400.4 becomes 61,400 in the row.
  expect(await sendVoiceRecording(conv, { blob, durationMs: 61_400.4 })).toBe(true)
  await vi.waitFor(() => expect(shown(messaging, conv)).toEqual([expect.stringMatching(/^语音-\d+\.m4a$/)]))
  const [row] = messaging.threads.of(conv).snapshot().rows
  expect(row).toMatchObject({ quote })
  expect(JSON.parse(row!.body)).toMatchObject({ voice: true, durationMs: 61_400 })
})

test('a short recording waits for the long one before it, and neither for a photo', async () => {
  const conv = group()
  const { messaging } = await start()
  const { composers, sendVoiceRecording } = messaging.sending
  const letGo: (() => void)[] = []
  changeNetwork(async (address, ask) => {
    // Holds the first two upload requests and collects their releases: `letGo[0]` belongs to the
    // photo, `letGo[1]` to the long recording. A third request passes at once.
    if (address.includes('/upload') && letGo.length < 2) await new Promise<void>((go) => letGo.push(go))
    return ask()
  })
  composers.of(conv).addToAttachmentTray([photo('a.png')])
  await submitComposer(messaging, conv)
  await vi.waitFor(() => expect(letGo).toHaveLength(1))
  for (const durationMs of [50_000, 2000])
    await sendVoiceRecording(conv, { blob: new Blob(['sound'], { type: 'audio/mp4' }), durationMs })
  await vi.waitFor(() => expect(letGo).toHaveLength(2))
  // A positive `seq` marks what the relay has. A photo has no `durationMs` and adds undefined, so
  // it still counts in the length.
  const arrived = () =>
    messaging.threads
      .of(conv)
      .snapshot()
      .rows.flatMap(({ body, seq }) => (seq > 0 && body.startsWith('{') ? JSON.parse(body).durationMs : []))
  // Half a second in which the short recording, whose upload isn't held, could overtake the long
  // one.
  await new Promise((resolve) => setTimeout(resolve, 500))
  expect(arrived()).toEqual([])
  letGo[1]!()
  // Both recordings arrive while the photo, sent before them, is still held: they keep their order
  // among themselves but don't wait for it.
  await vi.waitFor(() => expect(arrived()).toEqual([50_000, 2000]))
  letGo[0]!()
  // Two recordings and the photo, which was released last.
  await vi.waitFor(() => expect(arrived()).toHaveLength(3))
})
