/*
 * Drives conversations on a simulated phone and computer to check what becomes of photos, files
 * and recordings when links break, pages reload, stores fail or the computer refuses. Time is a
 * manual clock: sends are mostly started without waiting, and the test then advances the clock to
 * a chosen moment to close, fail or write on. Closing a conversation and opening it again on the
 * same phone stands for a reload, since the phone's stores outlive it. What reached the computer
 * is read from its delivered messages, its runs and the requests it was asked.
 */
import { expect, test } from 'vitest'
import type { ConversationCoordinator } from '#agent/chat/ConversationCoordinator.ts'
import { TestAssistant } from '#agent/chat/testAssistant.ts'
import { type TestComputer, TestPhone } from '#agent/chat/testComputer.ts'
import { sleep } from '#platform/clock.ts'
import { settled } from '#platform/manualClock.ts'
import { HostReplyError, RelayLinkError } from '#relay/errors.ts'
import { ImageUploadExpiredError } from '#relay/transfer/imageUploadErrors.ts'
import type { ImagePart } from '#shared/transcript/sessionMessages.ts'
import { recording } from '../testRecording.ts'
import { imageDraftOriginals } from './ImageDraftStore.ts'

const photo: ImagePart = { type: 'image', mediaType: 'image/png', dataBase64: 'AAAA' }

/**
 * The promise of the send is dropped, so that the test can go on and move the clock while the
 * message is still on its way.
 */
const say = (chat: ConversationCoordinator, text: string, ...images: ImagePart[]) => {
  for (const image of images) chat.draft.attach(image)
  chat.draft.write(text)
  void chat.send()
}

type SlowUpload = Required<Parameters<ConversationCoordinator['binding']['ctl']['uploadImages']>>

/** A plus for each picture. */
const arrived = ({ delivered }: TestComputer) =>
  delivered.map(({ text, imageCount }) => text + '+'.repeat(imageCount))

/** Takes pictures as they were taken; the first uploads break off on the way. */
function modernPhone({ failures = 0, running = true } = {}) {
  const phone = new TestPhone()
  const { computer } = phone
  // With a run id the computer is in the middle of a turn, and a message goes into it; without one
  // there is no turn to join.
  if (running) computer.runId = 'r1'
  let left = failures
  // Without this version the phone takes the computer for an old one and puts photos within the
  // message.
  computer.answers['system.info'] = () => ({ imageAttachmentsVersion: 1 })
  computer.answers['image.upload'] = () => {
    // With failures = 3 the counter reads 3, 2 and 1 for three broken uploads, and the fourth gets
    // through. With the default 0 it never throws.
    if (left-- > 0) throw new RelayLinkError('连接已断开')
  }
  // Repeated attempts stay in the list: its length counts the attempts, and a Set of it counts the
  // uploads that were begun under a name of their own.
  const uploads = () => computer.asked('image.upload').map(({ requestId }) => requestId)
  return { phone, computer, clock: phone.clock, uploads }
}

test('a photo whose way breaks off again and again arrives once, before what was written later', async () => {
  const { phone, computer, clock, uploads } = modernPhone({ failures: 3 })
  const chat = await phone.open()
  say(chat, 'look', photo)
  // The photo's first attempt has to be under way before the second message is written; otherwise
  // the order of arrival would prove little.
  await clock.advance(100)
  say(chat, 'and then')
  await clock.advance(60_000)
  expect(chat.draft.isEmpty).toBe(true)
  expect(arrived(computer)).toEqual(['look+', 'and then'])
  // Three broken attempts and one good one make four requests, all under one id, so the computer
  // can tell that they are the same upload.
  expect([uploads().length, new Set(uploads()).size]).toEqual([4, 1])
})

test('photos that their computer has given up after hours begin anew by themselves, and go on from there', async () => {
  const { phone, computer, clock, uploads } = modernPhone()
  const expired = new Set<unknown>()
  let breaks = true
  computer.answers['image.upload'] = ({ requestId }) => {
    // Checked before the broken link, so the expired id stays refused even once the way is free
    // again. The error of the transfer is the cause, not the error itself.
    if (expired.has(requestId))
      throw new Error('失效', { cause: new ImageUploadExpiredError('upload expired') })
    if (breaks) throw new RelayLinkError('连接已断开')
  }
  const chat = await phone.open()
  say(chat, 'look', photo)
  await clock.advance(100)
  expired.add(uploads()[0])
  // The link is still broken here, so the upload that begins anew fails too and has to be taken up
  // again.
  await clock.advance(10_000)
  breaks = false
  await clock.advance(60_000)
  expect(arrived(computer)).toEqual(['look+'])
  // Two ids in all: the expired one and its successor. A third would mean that the new upload had
  // been started over instead of continued.
  expect(new Set(uploads()).size).toBe(2)
})

// Each row delays one store by a second and leaves the other at 0, so that waiting for only one of
// the two would fail a row.
test.each([
  ['photo', 1000, 0],
  ['file', 0, 1000],
])('what is sent before the phone has read its %s takes that along', async (_, photoMs, fileMs) => {
  const phone = new TestPhone()
  const { clock, imageDrafts, keptFiles } = phone
  const assistant = new TestAssistant(phone.computer)
  const first = await phone.open()
  first.draft.attach(photo)
  first.draft.addFiles([new File(['1'], 'list.txt')])
  first.draft.write('look')
  // Gives the draft time to be stored before its conversation is closed.
  await clock.advance(5000)
  first.close()

  const next = phone.create(undefined, {
    imageDrafts: {
      load: (...given) => sleep(photoMs, clock).then(() => imageDrafts.load(...given)),
      save: (...given) => imageDrafts.save(...given),
    },
    keptFiles: { ...keptFiles, load: (draft) => sleep(fileMs, clock).then(() => keptFiles.load(draft)) },
  })
  next.start()
  // Sent directly after the start, when neither the photo nor the file can have been read back
  // yet.
  void next.send()
  await clock.advance(10_000)
  expect(assistant.heard).toEqual(['look+ list.txt'])
  expect(next.draft.isEmpty).toBe(true)
})

test.each([
  ['into a turn', true],
  ['as the beginning of one', false],
])('a photo that is sent %s survives a reload in mid-upload', async (_, running) => {
  const { phone, computer, clock, uploads } = modernPhone({ running })
  const chat = await phone.open()
  // The first upload takes 5000 ms, so closing at 100 ms falls into the middle of it.
  computer.answers['image.upload'] = () => (uploads().length > 1 ? undefined : sleep(5000, clock))
  say(chat, 'look', photo)
  await clock.advance(100)
  expect(uploads()).toHaveLength(1)
  chat.close()
  const next = await phone.open()
  await clock.advance(60_000)
  // Prompts of runs are listed as they are, without a plus for pictures. A single "look+"
  // therefore says that the message was delivered with its photo, and that no run began beside it.
  expect([...arrived(computer), ...computer.runs.map(({ params }) => params.prompt)]).toEqual(['look+'])
  expect(next.draft.snapshot().attachments).toEqual([])
  // The reloaded page has to go on under the stored id; a fresh one would make the computer take
  // the photo for another upload.
  expect(new Set(uploads()).size).toBe(1)
})

test('the upload of large photos goes on when their conversation is left, and ends when the user stops it', async () => {
  const { phone, computer, clock } = modernPhone({ running: false })
  // Taken out before the method is replaced below; otherwise the slow version would call itself
  // without end.
  const { uploadImages } = computer.ctl
  const signals: (AbortSignal | undefined)[] = []
  const uploadSlowly = async (...[files, target, options, host]: SlowUpload) => {
    signals.push(options.signal)
    // Eight steps of a second each, with progress told after each sleep: "0 of 8" at 1000 ms, "4
    // of 8" at 5000 ms. A stop is noticed at the end of the running step.
    for (let completed = 0; completed < 8; completed++) {
      await sleep(1000, clock)
      options.onProgress?.({ phase: 'uploading', completed, total: 8, uploadedBytes: 0, totalBytes: 0 })
      options.signal?.throwIfAborted()
    }
    return uploadImages([...files], target, options, host)
  }
  Object.assign(computer.ctl, { uploadImages: uploadSlowly })
  const first = await phone.open()
  say(first, 'look', photo)
  await clock.advance(1500)
  first.close()
  await clock.advance(1000)
  const chat = await phone.open()
  await clock.advance(2500)
  // 1500 + 1000 + 2500 ms have passed since the send, which is the moment of "4 of 8". Had
  // reopening begun the upload anew, the count would be lower.
  expect(chat.notices.snapshot().progress).toBe('正在上传图片 (4/8)…')
  await clock.advance(10_000)
  expect(arrived(computer)).toEqual(['look+'])

  say(chat, 'and this', photo)
  await clock.advance(1500)
  void chat.stop()
  await clock.advance(10_000)
  // One signal for each upload: leaving the conversation didn't abort the first, and stopping
  // aborted the second.
  expect(signals.map((signal) => signal?.aborted)).toEqual([false, true])
})

test('what is written and asked while a photo is made smaller has nothing to do with its message', async () => {
  const { phone, computer, clock } = modernPhone()
  const chat = await phone.open()
  const ask = (questionId: string) =>
    computer.subscriptions[0]!.emit({ type: 'question-ask', questionId, question: '?', options: ['a'] })
  ask('q1')
  // The picture is promised for 1000 ms later, so the send has to wait while the composer remains
  // open to the user.
  chat.draft.expectPictures(sleep(1000, clock).then(() => true))
  chat.draft.write('look')
  void chat.send()
  await clock.advance(100)
  // The question that was open at the tap is settled elsewhere and another takes its place. The
  // waiting message must not become the answer to the new one.
  computer.subscriptions[0]!.emit({ type: 'ask-answered', questionId: 'q1' })
  ask('q2')
  chat.draft.write('look, and then')
  chat.quote({ role: 'assistant', text: 'the plan' })
  await clock.advance(1000)
  expect(arrived(computer)).toEqual(['look'])
  // The composer held "look, and then" and the message took "look", so ", and then" stays, along
  // with the quote that was added after the tap.
  expect(chat.draft.snapshot()).toMatchObject({ text: ', and then', quote: { text: 'the plan' } })
  expect(computer.asked('agent.answer').map(({ questionId }) => questionId)).not.toContain('q2')
  expect(chat.run.snapshot().asks.question).toMatchObject({ questionId: 'q2' })
})

test('a photo that few programs can read is sent as a JPEG, and the user hears of it', async () => {
  const { phone, clock, uploads } = modernPhone()
  // A new object, because the original file is looked up by the image part itself: the part that
  // is attached must be the very one registered here, and the shared photo stays without an
  // original.
  const taken: ImagePart = { ...photo, mediaType: 'image/jpeg' }
  imageDraftOriginals.set(taken, new File(['\0\0\0\x18ftypheic'], 'IMG_1.HEIC'))
  const chat = await phone.open()
  say(chat, 'look', taken)
  await clock.advance(100)
  expect(uploads()).toHaveLength(1)
  expect(chat.notices.snapshot().screen).toBe('HEIC 原图已转成 JPEG 发给电脑')
})

test.each([
  ['an old computer', {}],
  ['one that refuses them as they were taken', { imageAttachmentsVersion: 1 }],
])('%s gets photos within the message', async (_, info) => {
  const { phone, computer, clock } = modernPhone()
  computer.answers['system.info'] = () => info
  // A reply that refuses, unlike a broken link, is no reason to try again. The photo has to take
  // the other way, within the message.
  computer.answers['image.upload'] = () => {
    throw new HostReplyError('不支持的图片')
  }
  const chat = await phone.open()
  say(chat, 'look', photo)
  await clock.advance(1000)
  expect(arrived(computer)).toEqual(['look+'])
})

test('a refused message whose photos only the computer has keeps them when it is taken back, and waits for a tap', async () => {
  const { phone, computer, clock } = modernPhone()
  computer.answers['agent.deliverUserMessage'] = () => {
    throw new HostReplyError('too long')
  }
  const first = await phone.open()
  say(first, 'look', photo)
  await clock.advance(1000)
  first.close()
  const chat = await phone.open()
  const [refused] = chat.pending.snapshot().items
  // The photo is uploaded by now, so the refused message holds a reference to it in place of the
  // picture.
  expect(refused).toMatchObject({ state: 'rejected', imageRefs: [{}] })
  chat.takeBack(refused!.id)
  expect(chat.localQueue.snapshot().entries).toMatchObject([{ text: 'look', imageRefs: [{}] }])
  const begun = () => computer.runs.map(({ params }) => params.prompt)
  computer.runId = undefined
  // The list is copied first, so that the loop isn't disturbed if ending a subscription changes
  // it.
  for (const { end } of [...computer.subscriptions]) end()
  await clock.advance(1000)
  // Another message begins a turn and ends it normally. The end of a turn is when the queue could
  // move on, and the message that was taken back must still stay put.
  say(chat, 'and this')
  await clock.advance(1000)
  computer.runs[0]!.emit({ type: 'message-start', messageId: 'a1' }, { type: 'done' })
  computer.runs[0]!.end()
  await clock.advance(1000)
  // A run that has ended is no longer listed, so "and this" is gone, and an empty list means that
  // nothing followed it.
  expect(begun()).toEqual([])
  void chat.runQueuedNow(refused!.id)
  await clock.advance(1000)
  expect(begun()).toEqual(['look'])
})

test('photos that wait in a long queue come back with it', async () => {
  const { phone, computer, clock } = modernPhone()
  const large = { ...photo, dataBase64: 'A'.repeat(2_000_000) }
  const chat = await phone.open()
  chat.localQueue.add('a', { text: 'look', images: [large] })
  // Held, so that the entry waits in the queue instead of leaving while it is being examined.
  chat.localQueue.hold()
  await clock.advance(100)
  // The picture alone has two million characters, so an entry this short can't contain it: the
  // queue is stored without its photos.
  expect(phone.storage.get(chat.binding.queueKey)!.length).toBeLessThan(1000)
  chat.close()
  const next = await phone.open()
  expect(next.localQueue.snapshot().entries).toMatchObject([{ text: 'look', images: [large] }])
  computer.runId = undefined
  next.localQueue.remove('a')
  await clock.advance(100)
  // The photo has its own place in the outbox, named by queue and message. It must be cleared
  // together with the entry, or it would take up room for good.
  expect((await phone.outbox.get(`${chat.binding.queueKey}.a.demo`)) ?? '').toBe('')
})

test.each([
  ['in the composer', ''],
  ['among what waits, if somebody has written on', 'and then'],
])('a file that was uploaded for a message which the computer refuses is found %s', async (_, written) => {
  const { phone, computer, clock } = modernPhone({ running: false })
  computer.answers['fs.mkdir'] = () => null
  computer.answers['fs.writeChunk'] = async () => {
    await sleep(1000, clock)
    return { done: true, path: '/inbox/a.txt' }
  }
  const chat = await phone.open()
  chat.draft.addFiles([new File(['x'], 'a.txt')])
  say(chat, 'look')
  // The file is up after 1000 ms, so at 1500 ms the run has begun and can be refused.
  await clock.advance(1500)
  chat.draft.write(written)
  computer.runs[0]!.fail(new HostReplyError('busy'))
  await clock.advance(100)
  const { files } = chat.draft.snapshot()
  const { entries } = chat.localQueue.snapshot()
  // With new words in the composer the message goes back to the queue, naming the uploaded path.
  // With an empty composer the file returns there with its ref, so it needn't be uploaded again.
  if (written) expect(entries).toMatchObject([{ text: expect.stringContaining('/inbox/a.txt') }])
  else expect(files).toMatchObject([{ name: 'a.txt', ref: '/inbox/a.txt' }])
})

const large = { ...photo, dataBase64: 'A'.repeat(1_200_000) }

test('a photo that waits is still there when another message is cancelled before it was read', async () => {
  const { phone, clock } = modernPhone()
  const first = await phone.open()
  first.localQueue.add('a', { text: 'hello' })
  first.localQueue.add('b', { text: 'look', images: [large, large] })
  await clock.advance(100)
  first.close()
  // Created but not started, so the removal happens before the stored photos are read. Writing the
  // queue back at that point must not drop the pictures of "b".
  phone.create().localQueue.remove('a')
  const chat = await phone.open()
  expect(chat.localQueue.snapshot().entries).toMatchObject([{ id: 'b', images: [large, large] }])
})

test('a message whose photo the phone has lost leaves only when the user says so', async () => {
  const { phone, computer, clock } = modernPhone({ running: false })
  const first = await phone.open()
  first.localQueue.add('a', { text: 'look', images: [large, large] })
  first.localQueue.add('b', { text: 'and then' })
  await clock.advance(100)
  first.close()
  // Every read of the outbox now comes back empty, as if the phone had cleared the photos while
  // the queue itself survived.
  phone.outbox = { ...phone.outbox, get: async () => undefined }
  const chat = await phone.open()
  void chat.resumeQueue()
  await clock.advance(1000)
  // The queue passes over "a", though it comes first, and sends "b". The entry stays behind with
  // lost: 2, one for each missing photo.
  expect(computer.runs.map(({ params }) => params.prompt)).toEqual(['and then'])
  expect(chat.localQueue.snapshot().entries).toMatchObject([{ id: 'a', lost: 2 }])
  computer.runs[0]!.end()
  await clock.advance(1000)
  // The tap is the user's consent, and the message goes out with its words alone.
  void chat.runQueuedNow('a')
  await clock.advance(1000)
  expect(computer.runs.map(({ params }) => params.prompt)).toEqual(['look'])
})

test('a photo whose message is still being put by is not in the composer as well', async () => {
  const { phone, computer, clock } = modernPhone()
  const { outbox } = phone
  // Storing takes a second but the conversation is closed after 100 ms, so the reload comes while
  // the photo is still on its way from the draft to the outbox.
  phone.outbox = { ...outbox, set: (...entry) => sleep(1000, clock).then(() => outbox.set(...entry)) }
  const first = await phone.open()
  say(first, 'look', large)
  await clock.advance(100)
  first.close()
  const chat = await phone.open()
  expect(chat.draft.isEmpty).toBe(true)
  await clock.advance(10_000)
  expect(arrived(computer)).toEqual(['look+'])
  chat.close()
  // Opened a third time, after delivery, in case the draft's stored copy comes back later.
  expect((await phone.open()).draft.isEmpty).toBe(true)
})

test('a photo whose message went into the queue leaves the draft', async () => {
  const { phone, computer, clock } = modernPhone({ running: false })
  phone.outbox.set = () => Promise.reject(new Error('full'))
  const first = await phone.open()
  say(first, 'look', large)
  await clock.advance(2000)
  // The composer is in use again, so the refused message can't return there and goes into the
  // queue, which is then held.
  first.draft.write('and then')
  computer.runs[0]!.fail(new HostReplyError('busy'))
  await clock.advance(1000)
  expect(first.localQueue.snapshot()).toMatchObject({ held: true, entries: [{ text: 'look' }] })
  const { imageDraftKey } = first.binding
  // Reads the draft's image store directly: the photo now belongs to the queue, and a copy left
  // here would show up in the composer at the next opening.
  const { images } = await phone.imageDrafts.load(`demo|${imageDraftKey}`, imageDraftKey)
  expect([images, first.draft.snapshot().text]).toEqual([[], 'and then'])
})

test('what was said while the computer was away is sent by itself, as words and sound, with the quote of the tap', async () => {
  const { phone, computer, clock } = modernPhone({ running: false })
  const chat = await phone.open()
  computer.setOnline(false)
  await chat.voice.take(recording)
  chat.quote({ role: 'assistant', text: 'the plan' })
  void chat.sendVoiceDraft()
  await settled()
  // Changed after the tap: the message must keep "the plan", and "the weather" must stay in the
  // composer for the next one.
  chat.quote({ role: 'assistant', text: 'the weather' })
  expect(chat.voice.snapshot().draft).toBeUndefined()
  computer.setOnline(true)
  await clock.advance(1000)
  expect(computer.runs.map(({ params }) => params)).toMatchObject([
    { prompt: expect.stringMatching(/the plan.*念出来的话/s), audio: { source: '/voice/1.webm' } },
  ])
  expect(chat.draft.snapshot().quote).toMatchObject({ text: 'the weather' })
})

test('a recording whose page went away while it left the composer is sent once, and not shown there again', async () => {
  const { phone, computer, clock } = modernPhone({ running: false })
  const { voiceDrafts } = phone
  const { save } = voiceDrafts
  const first = await phone.open()
  // Only the composer's own key can be written. The copy under the message's key never finishes,
  // so the recording still lies in the composer's place when the page goes.
  voiceDrafts.save = (key, draft) => (key === first.voice.key ? save(key, draft) : new Promise(() => {}))
  computer.answers['audio.upload'] = () => new Promise(() => {})
  await first.voice.take(recording)
  void first.sendVoiceDraft()
  await settled()
  first.close()
  delete computer.answers['audio.upload']
  // VoiceMessage remembers what has left by the identity of its store. A new object makes it
  // forget, as a reloaded page would, and save comes last to replace the hanging one.
  phone.voiceDrafts = { ...voiceDrafts, save }
  const chat = await phone.open()
  expect(chat.voice.snapshot().draft).toBeUndefined()
  await clock.advance(1000)
  expect(computer.runs.map(({ params }) => params)).toMatchObject([{ audio: { source: '/voice/1.webm' } }])
  // On opening, the recording is recognised as one of a sent message, moved to that message's key
  // and removed from the composer's.
  expect(await voiceDrafts.load(chat.voice.key)).toBeUndefined()
})

test('a recording is uploaded once, though its conversation is left meanwhile', async () => {
  const { phone, computer, clock } = modernPhone({ running: false })
  const first = await phone.open()
  await first.voice.take(recording)
  // Keeps the request from being answered until arrive is called, so that the conversation is left
  // and reopened during the upload.
  const arrive = computer.hold()
  void first.sendVoiceDraft()
  await settled()
  first.close()
  await phone.open()
  await arrive()
  await clock.advance(4000)
  // Both openings use the same store and therefore share its running uploads: the second waits for
  // the first one's promise instead of sending the sound again.
  expect(computer.asked('audio.upload')).toHaveLength(1)
  expect(computer.runs).toHaveLength(1)
})

test('words that the computer doesn’t find at once are asked for under one name, and the sound isn’t lost', async () => {
  const { phone, computer, clock } = modernPhone()
  const chat = await phone.open()
  computer.answers['audio.transcribe'] = () => {
    throw new HostReplyError('转写服务繁忙')
  }
  await chat.voice.take(recording)
  await chat.sendVoiceDraft()
  await clock.advance(1000)
  expect(chat.notices.snapshot().screen).toBe('转写服务繁忙')
  // The sound was uploaded before its words were asked for, so the entry already points to the
  // computer's copy.
  expect(chat.localQueue.snapshot().entries).toMatchObject([{ audio: { source: '/voice/1.webm' } }])

  const endRun = () => {
    computer.runId = undefined
    computer.subscriptions[0]?.end()
  }
  endRun()
  await clock.advance(1000)
  // The end of the turn alone doesn't send it: after the failure the queue waits for the user to
  // resume it.
  expect(chat.localQueue.snapshot()).toMatchObject({ held: true, entries: [{}] })
  delete computer.answers['audio.transcribe']
  await chat.resumeQueue()
  await clock.advance(1000)
  expect(computer.runs.map(({ params }) => params)).toMatchObject([{ audio: { source: '/voice/1.webm' } }])
  const names = computer.asked('audio.transcribe').map(({ requestId }) => requestId)
  // Three requests under one id, so that a repeated question can be recognised as the same.
  expect([names.length, new Set(names).size]).toEqual([3, 1])
})

test('on a full phone a second tap sends nothing again', async () => {
  const { phone, computer, clock } = modernPhone()
  const chat = await phone.open()
  await chat.voice.take(recording)
  // Broken only after the recording was taken: one store refuses at once, the other never answers,
  // and the first send is left hanging.
  phone.storage.set = () => false
  phone.outbox.set = () => new Promise(() => {})
  void chat.sendVoiceDraft()
  await clock.advance(500)
  void chat.sendVoiceDraft()
  await clock.advance(3000)
  // The message may wait in either list, so both are counted together: one in all, and nothing
  // delivered.
  const waiting = [...chat.pending.snapshot().items, ...chat.localQueue.snapshot().entries]
  expect([waiting.length, computer.delivered.length]).toEqual([1, 0])
})

test('what was said into a turn that ended meanwhile begins one of its own, with its sound', async () => {
  const { phone, computer, clock } = modernPhone()
  const chat = await phone.open()
  await chat.voice.take(recording)
  computer.answers['audio.transcribe'] = () => {
    // The link goes down while the words are being asked for, so the phone can't learn that the
    // turn ends meanwhile.
    computer.setOnline(false)
    throw new RelayLinkError('连接已断开')
  }
  await chat.sendVoiceDraft()
  await clock.advance(100)
  chat.close()
  delete computer.answers['audio.transcribe']
  computer.runId = undefined
  computer.setOnline(true)
  await phone.open()
  await clock.advance(4000)
  expect(computer.delivered).toEqual([])
  expect(computer.runs.map(({ params }) => params)).toMatchObject([{ audio: { source: '/voice/1.webm' } }])
})

test('a waiting photo that the computer has already isn’t uploaded again', async () => {
  const { phone, computer, clock, uploads } = modernPhone({ running: false })
  const chat = await phone.open()
  const hash = 'a'.repeat(64)
  const known = { id: `${hash}-0`, sha256: hash, size: 3, mediaType: 'image/png' } as const
  const imageRefs = [{ kind: 'image-ref', version: 1, ...known }] as const
  // The entry has both the picture and a reference to it; the reference has to win, and the spread
  // makes a mutable copy of the readonly list.
  chat.localQueue.add('a', { text: 'look', images: [photo], imageRefs: [...imageRefs] })
  await chat.runQueuedNow('a')
  await clock.advance(100)
  expect(uploads()).toEqual([])
  expect(computer.runs.map(({ params }) => params)).toMatchObject([{ prompt: 'look', imageRefs }])
})
