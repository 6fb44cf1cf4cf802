/*
 * Plays the sending of two messages in a row on a simulated phone with its computer and assistant,
 * and checks what the assistant hears, in which order, and where the screen shows it. A `Sending`
 * holds one such story: it has to be opened before anything is sent, and time moves when a test
 * advances the phone's clock, through `pass` where the screen is to be watched as well. The first
 * test crosses the tables of events, kinds of message, moments and computers, and plays the same
 * ending after each event. The tests after it tell single stories that need their own order of
 * steps, such as two windows, slow uploads or a stop in mid-sending.
 */
import { expect, test } from 'vitest'
import type { VoiceDraft } from '#media/audio/recorder/VoiceRecorder.ts'
import { sleep } from '#platform/clock.ts'
import { settled } from '#platform/manualClock.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { kind, type Manners, plain } from '../testAssistant.ts'
import { said } from '../testComputer.ts'
import { TestPhoneInUse } from '../testPhoneInUse.ts'

/** Something that people send: how they do it, and what the assistant hears. Each holds the number 4711. */
interface Kind {
  /**
   * May return a promise: `Sending.send` awaits it before the second message is written, so what
   * has to be prepared first is ready by then.
   */
  send: (chat: ConversationCoordinator) => unknown
  /**
   * A photo shows as a plus sign behind the words, and a file as its name after them: words with
   * both are heard as "look 4711+ 4711.txt".
   */
  heard: string
}

/**
 * The promise of `send` is dropped on purpose. The clock stands still until the test advances it,
 * so awaiting anything that needs time would hang the test here.
 */
const write = (chat: ConversationCoordinator, text: string) => {
  chat.draft.write(text)
  void chat.send()
}

/**
 * Its length is what the assistant repeats, so 4711 ms gives the recording the number by which the
 * tests find it. The cast stands in for whatever else a draft of the recorder has.
 */
const recording = {
  blob: new Blob(['sound']),
  mediaType: 'audio/webm',
  extension: 'webm',
  durationMs: 4711,
  waveform: [],
} as unknown as VoiceDraft

const kinds: Record<string, Kind> = {
  words: { send: (chat) => write(chat, 'look 4711'), heard: 'look 4711' },
  'words with a photo': {
    send(chat) {
      chat.draft.attach({ type: 'image', mediaType: 'image/png', dataBase64: 'AAAA' })
      write(chat, 'look 4711')
    },
    heard: 'look 4711+',
  },
  'words with a file': {
    send(chat) {
      chat.draft.addFiles([new File(['x'], '4711.txt')])
      write(chat, 'look 4711')
    },
    heard: 'look 4711 4711.txt',
  },
  'a voice message': {
    async send(chat) {
      // The recording must have become the draft before `sendVoiceDraft` is called, so this step
      // is awaited while the sending itself is not.
      await chat.voice.take(recording)
      void chat.sendVoiceDraft()
    },
    heard: 'said in 4711 ms',
  },
}

/** One message and another right behind it, whatever happens to them. */
class Sending {
  readonly phone
  readonly computer
  window
  chat!: ConversationCoordinator
  /** Moments in which the screen didn't show the first message in exactly one place. */
  readonly troubles: string[] = []
  /**
   * Set once the conversation was cleared: a draft may then be left over at the end, which would
   * otherwise count as a message that never left.
   */
  isCleared = false
  /**
   * Set once the user had to send something by hand. The order of the two messages is then no
   * longer checked, but that both are heard once still is.
   */
  wasAside = false
  /**
   * When both messages had been sent, by the phone's clock. At 0 there is nothing to look for, and
   * `pass` just lets time go by.
   */
  #at = 0

  constructor(
    readonly kind: Kind,
    manners?: Manners,
  ) {
    this.phone = new TestPhoneInUse(manners)
    this.computer = this.phone.computer
    this.window = this.phone.start()
    // Gives the conversation a past, so that a message sent here isn't its first one unless a test
    // clears it beforehand.
    this.computer.write(said('m0', 'Hello', 'assistant'))
  }

  async open() {
    this.chat = await this.window.show()
  }

  /**
   * The second message is written after pending promises have settled but before the clock moves,
   * so it comes while the first has had no time to arrive. `#at` is set last, for from then on
   * both messages have to be in sight.
   */
  async send() {
    await this.kind.send(this.chat)
    await settled()
    write(this.chat, 'and then 4712')
    await settled()
    this.#at = this.phone.clock.now()
  }

  async pass(ms: number) {
    // Long waits are looked at about fifty times, short ones every 250 ms. `pass(30_000)` goes in
    // steps of 600 ms, `pass(1100)` in four of 250 and a last one of 100, which `Math.min` cuts
    // short so that the total is exact.
    const step = Math.max(250, ms / 50)
    for (let left = ms; left > 0; left -= step) {
      for (const words of this.#at ? ['4711', '4712'] : []) {
        // An empty list is trouble as much as two places: the message has vanished. Where the
        // window gives no list at all, nothing is judged. Each look comes before its step, so the
        // state after the last step is seen by the next call.
        const places = this.window.placesOf(words)
        if (places && places.length !== 1)
          this.troubles.push(`${words} after ${this.phone.clock.now() - this.#at} ms: ${places.join(', ')}`)
      }
      await this.phone.clock.advance(Math.min(left, step))
    }
  }

  /** What was heard before is out of sight from now on, and what was just beginning is for the user to send again. */
  clear() {
    // Ends the watch on the screen, since messages may rightly disappear with the conversation.
    this.#at = 0
    this.isCleared = true
    this.phone.assistant.clear()
  }

  /** The user sends again what the phone no longer sends by itself, unless they know that it was heard. */
  async sendWhatWaits() {
    // Goes through the queue as it was at the start, so cancelling or sending an entry doesn't
    // disturb the loop.
    for (const { id, text, isAside } of this.chat.localQueue.snapshot().entries) {
      if (!isAside) continue
      // Whatever doesn't name 4712 counts as the first message, so an entry whose text lacks its
      // number, as a recording's may, is still compared with the right one.
      const number = text.includes('4712') ? '4712' : '4711'
      if (this.phone.assistant.heard.some((words) => words.includes(number))) this.chat.cancelLocalQueued(id)
      else {
        this.wasAside = true
        void this.chat.runQueuedNow(id)
      }
      // Gives each message time to be heard before the next entry is compared with what was heard.
      await this.pass(10_000)
    }
  }

  /**
   * Belongs before `send`: `#at` is still 0 then, so the half second passes without a search for
   * messages that don't exist yet.
   */
  async beBusy() {
    this.phone.assistant.beBusy()
    await this.pass(500)
  }

  /** The app is killed and started again. */
  async restart() {
    // The old window goes before the new one starts, so the two never live side by side. The
    // phone, its clock and the computer stay the same, and `open` replaces `chat`, which belonged
    // to the dead window.
    this.window.kill()
    this.window = this.phone.start()
    await this.open()
  }

  /** The window sleeps while the user looks at another one, and goes on much later. */
  async sleep(other: typeof this.window) {
    const { clock, assistant } = this.phone
    const { window } = this
    window.fallAsleep()
    // From here on `pass` watches the other window, since the sleeping one can't keep its screen
    // up to date. The first 12 seconds go by the bare clock, because the other needn't show both
    // messages yet.
    this.window = other
    // Until that is noticed.
    await clock.advance(12_000)
    await this.pass(30_000)
    // Checked before the first window wakes: the messages have to arrive without its help. That it
    // doesn't send them again afterwards is left to the end of the test.
    expect(assistant.heard).toHaveLength(2)
    window.wakeUp()
    await this.pass(30_000)
    // `placesOf` is handed over without its window, so it has to work unbound. It is asked of the
    // window that slept, while the looks in `pass` went to the other one.
    expect(['4711', '4712'].map(window.placesOf)).toEqual([['message'], ['message']])
  }

  /** Nothing begins by itself after that, until the user lets it. */
  async stop() {
    void this.chat.stop()
    await this.pass(10_000)
    expect(this.computer.runId).toBeUndefined()
    // A stop may give the message back to the composer or leave it in the queue. The composer goes
    // first, and the queue is resumed just when the composer is empty. What is set aside even then
    // is sent entry by entry.
    if (!this.chat.draft.isEmpty) void this.chat.send()
    else if (this.chat.localQueue.snapshot().entries.length > 0) void this.chat.resumeQueue()
    await this.pass(10_000)
    await this.sendWhatWaits()
  }

  /**
   * May follow a cut that an event made before the tap. The line then simply stays down for `ms`
   * more before it comes back.
   */
  async cut(ms: number) {
    this.computer.cutLink()
    await this.pass(ms)
    this.computer.restoreLink()
  }
}

/** What can happen to it. Each may be given for a moment after the tap. */
const events: Record<string, (sending: Sending, ms: number) => Promise<unknown>> = {
  'nothing else happens': (sending) => sending.send(),
  async 'the assistant is busy'(sending) {
    await sending.beBusy()
    await sending.send()
  },
  async 'the line is down'(sending) {
    sending.computer.cutLink()
    await sending.send()
    await sending.cut(5000)
  },
  async 'the line is down for minutes, and the conversation is left'(sending) {
    sending.computer.cutLink()
    await sending.send()
    await sending.pass(500)
    sending.window.leave()
    await sending.cut(300_000)
    await sending.pass(20_000)
    // Lists show the last words of the phone's copy.
    const copy = await sending.phone.mirror.readSession('s1')
    // The copy has to end with the assistant's words, not the user's: the answer must have reached
    // it though the conversation was left before the line came back.
    expect(copy?.messages?.at(-1)?.role).toBe('assistant')
  },
  async 'the conversation is left'(sending, ms) {
    await sending.send()
    await sending.pass(ms)
    sending.window.leave()
  },
  async 'the line breaks'(sending, ms) {
    await sending.send()
    await sending.pass(ms)
    await sending.cut(5000)
  },
  async 'the phone is put away for minutes'(sending, ms) {
    await sending.send()
    await sending.pass(ms)
    sending.phone.appActive.tell(false)
    // The line is down for the whole time away and is back just before the app is active again, so
    // the return finds a computer within reach.
    await sending.cut(300_000)
    sending.phone.appActive.tell(true)
  },
  async 'the app is killed in the very moment'(sending) {
    await sending.send()
    // No time passes between the tap and the kill. Only work that needs no clock has been done, so
    // the messages must have been kept by then.
    await sending.restart()
  },
  async 'the app is killed'(sending, ms) {
    await sending.send()
    await sending.pass(ms)
    await sending.restart()
  },
  async 'the app is killed, and nobody opens the conversation'(sending, ms) {
    await sending.send()
    await sending.pass(ms)
    sending.window.kill()
    // The new window is started but shows no conversation until the end of the test, so what was
    // under way has to be finished without one.
    sending.window = sending.phone.start()
  },
  async 'the sign-in is renewed'(sending) {
    await sending.send()
    await sending.pass(500)
    sending.computer.renewToken()
  },
  async 'the conversation is cleared elsewhere'(sending, ms) {
    await sending.send()
    await sending.pass(ms)
    sending.clear()
  },
  async 'the app is killed, and the conversation cleared elsewhere'(sending, ms) {
    await sending.send()
    await sending.pass(ms)
    sending.window.kill()
    // Cleared while no window lives, so none can notice it happening. The next one has to find it
    // out by itself before it sends anything on.
    sending.clear()
    sending.window = sending.phone.start()
    await sending.pass(10_000)
    await sending.open()
    await sending.sendWhatWaits()
  },
  async 'its window is closed, and an older one shows the conversation'(sending, ms) {
    // Older by when it showed the conversation, not by when it was started: the first window
    // leaves and opens it again, which also makes `chat` the one of the first window.
    const older = sending.phone.start()
    const { window } = sending
    sending.chat = await older.show()
    window.leave()
    await sending.open()
    // Offline from before the tap until the window is dead, so neither message can have left with
    // the window that wrote it. The older one has to send them.
    sending.computer.setOnline(false)
    await sending.send()
    await sending.pass(ms)
    sending.window = older
    window.kill()
    await sending.phone.clock.advance(10)
    sending.computer.setOnline(true)
  },
  async 'its window falls asleep, and an older one shows the conversation'(sending, ms) {
    const older = sending.phone.start()
    await older.show()
    await sending.send()
    await sending.pass(ms)
    await sending.sleep(older)
  },
  async 'its window falls asleep, and another shows the conversation'(sending) {
    await sending.send()
    await sending.pass(300)
    const other = sending.phone.start()
    // Begun but not awaited: up to its first wait `sleep` runs at once, so the first window is
    // already asleep when the other opens the conversation. Awaiting it here would move the clock
    // first.
    const hasSlept = sending.sleep(other)
    await other.show()
    await hasSlept
  },
  async 'the assistant is busy, its window asleep, and an older one shows the conversation'(sending) {
    const older = sending.phone.start()
    await older.show()
    await sending.beBusy()
    await sending.send()
    await sending.pass(1100)
    await sending.sleep(older)
  },
  async 'another window opens the conversation'(sending) {
    await sending.send()
    await sending.pass(300)
    const other = sending.phone.start()
    await other.show()
    // The first window is still the one that is watched here. The other is asked once at the end,
    // where a message shown both as sent and as waiting would give two places.
    await sending.pass(30_000)
    expect(other.placesOf('4711')).toEqual(['message'])
  },
  async 'the user stops what goes on'(sending, ms) {
    await sending.send()
    await sending.pass(ms)
    await sending.stop()
  },
  async 'the user stops what went on before'(sending, ms) {
    await sending.beBusy()
    await sending.send()
    await sending.pass(ms)
    await sending.stop()
  },
}

/** So long after the tap; `MOMENTS="0 250 500"` plays others. */
const moments = (process.env.MOMENTS ?? '100 1100 2100').split(' ').map(Number)

/**
 * The keys complete the title of the test. `kind` here means the imported manners of the
 * assistant, whereas in the cells below the same word is an entry of `kinds`.
 */
const computers = { 'tells what it does': kind, 'promises nothing': plain }

/**
 * The number of parameters that an event declares decides how often it is played: with `ms` at
 * each moment, without it once at 0. With the three usual moments, four kinds and two computers,
 * that makes 24 cells or 8, so a parameter added without need triples them.
 */
const cells = Object.entries(computers).flatMap(([computer, manners]) =>
  Object.entries(events).flatMap(([event, happen]) =>
    Object.entries(kinds).flatMap(([name, kind]) =>
      (happen.length > 1 ? moments : [0]).map(
        (ms) => [event, ms, name, computer, { happen, kind, manners }] as const,
      ),
    ),
  ),
)

test.each(cells)('%s after %i ms: %s, to a computer that %s', async (_event, ms, _name, _computer, cell) => {
  const { happen, kind, manners } = cell
  const sending = new Sending(kind, manners)
  await sending.open()
  await happen(sending, ms)
  await sending.pass(30_000)
  const { heard } = sending.phone.assistant
  // The user decides when what was set aside leaves.
  const inOrder = sending.wasAside ? heard.toSorted((one) => (one.includes('4712') ? 1 : -1)) : heard
  // Compares the whole list, so a message that was lost or heard twice fails here just like a
  // wrong order.
  expect(inOrder).toEqual([kind.heard, 'and then 4712'])
  expect(sending.troubles).toEqual([])
  sending.window.leave()
  const chat = await sending.window.show()
  // Once the conversation is opened anew, nothing may be left over: no words in the composer, no
  // turn that seems to run, none that seems unfinished.
  expect([chat.draft.isEmpty || sending.isCleared, chat.run.running, chat.isUnfinished]).toEqual([
    true,
    false,
    false,
  ])
})

test.each([
  ['the first message of a conversation', true, 0, true],
  ['a message, where much is said afterwards', false, 100, true],
  ['a message, where the computer goes on with the same history,', false, 0, false],
])('%s isn’t sent a second time by itself when all was cleared', async (_, isFirst, later, isNewHistory) => {
  const sending = new Sending(kinds.words!)
  const { phone, computer } = sending
  // Removes the greeting that the constructor wrote, so that the message sent here is really the
  // first.
  if (isFirst) phone.assistant.clear()
  await sending.open()
  await sending.send()
  await sending.pass(100)
  sending.window.kill()
  // Remembered before the clearing and put back after it where the case wants that, so that the
  // cleared history can't be told from the old one by its generation.
  const { generation } = computer
  phone.assistant.clear()
  if (!isNewHistory) computer.generation = generation
  for (let n = 0; n < later; n++) computer.write(said(`later ${n}`, 'something', 'assistant'))
  sending.window = phone.start()
  await phone.clock.advance(10_000)
  await sending.open()
  await sending.pass(10_000)
  // The first message was heard in the 100 ms before the kill and must not be heard again. With
  // the history gone nothing shows that, so both messages have to wait in the queue for the user.
  expect(phone.assistant.heard).toEqual(['look 4711'])
  expect(sending.chat.localQueue.snapshot().entries.map(({ text }) => text)).toEqual([
    'look 4711',
    'and then 4712',
  ])
})

test.each([
  ['a voice message', false],
  ['a voice message', true],
  ['words with a photo', false],
  ['words with a photo', true],
])(
  '%s, stopped on its way, isn’t carried out after its correction (left meanwhile: %s)',
  async (name, isLeft) => {
    const sending = new Sending(kinds[name]!)
    const { heard } = sending.kind
    await sending.open()
    await sending.kind.send(sending.chat)
    await sending.pass(100)
    sending.chat.draft.write('rather 4712')
    // The correction is already in the composer when the stop comes, so the stopped message can't
    // go back there without spoiling it. It has to be set aside.
    void sending.chat.stop()
    await settled()
    if (isLeft) {
      sending.window.leave()
      await sending.open()
    }
    await sending.pass(100)
    void sending.chat.send()
    await sending.pass(30_000)
    expect(sending.phone.assistant.heard).toEqual(['rather 4712'])
    // The set-aside message doesn't name 4712, so it is looked up as 4711, found unheard and sent
    // now. The correction was heard before it and stays first.
    await sending.sendWhatWaits()
    expect(sending.phone.assistant.heard).toEqual(['rather 4712', heard])
  },
)

test('what is written and added while an earlier photo is answered outlives the end of that answer', async () => {
  const sending = new Sending(kinds['words with a photo']!)
  await sending.open()
  // Leaves the conversation and opens it again, so the draft it returns is one that has been
  // through storage and not the object written to before.
  const back = async () => {
    sending.window.leave()
    await sending.open()
    return sending.chat.draft
  }
  await sending.kind.send(sending.chat)
  await sending.pass(500)
  const draft = await back()
  draft.attach({ type: 'image', mediaType: 'image/png', dataBase64: 'BBBB' })
  draft.write('and this one')
  await sending.pass(10_000)
  // One picture exactly: the answered photo must not come back, and the end of its answer must not
  // take the new one along.
  expect((await back()).snapshot()).toMatchObject({ text: 'and this one', attachments: [{ kind: 'image' }] })
})

test.each([
  ['words with a file', 'fs.writeChunk', 'an upload of an hour', 3_600_000],
  ['words with a file', 'fs.writeChunk', 'a phone’s sleep', 5000],
  ['words with a photo', 'image.upload', 'a phone’s sleep', 5000],
])('%s (%s) arrive after %s, though one went back', async (name, way, _, ms) => {
  const sending = new Sending(kinds[name]!)
  const { phone, computer, window, kind } = sending
  const upload = computer.answers[way]!
  // Each call of the upload takes `ms` longer and then does its usual work, so the delay changes
  // when things arrive but not what arrives.
  computer.answers[way] = async (params) => {
    await sleep(ms, phone.clock)
    return upload(params)
  }
  await sending.open()
  await kind.send(sending.chat)
  await sending.pass(200)
  window.leave()
  await phone.clock.advance(3000)
  // The sleep begins about 3.2 seconds after the tap, while an upload call of 5 seconds is still
  // open. In the case of an hour the window stays awake, and the clock then runs just past that
  // hour.
  if (ms === 5000) window.fallAsleep()
  await phone.clock.advance(3_600_000)
  window.wakeUp()
  await phone.clock.advance(20_000)
  expect(phone.assistant.heard).toEqual([kind.heard])
})

test('a photo that is still being made smaller goes with its message, though the conversation is left', async () => {
  const sending = new Sending(kinds.words!)
  await sending.open()
  const { draft } = sending.chat
  const arrival = sleep(2000, sending.phone.clock).then(() => {
    draft.attach({ type: 'image', mediaType: 'image/png', dataBase64: 'AAAA' })
    return true
  })
  // The composer is told of the picture before there is one: the message is sent at once, the
  // conversation left after 500 ms, and the photo ready at 2000. The plus sign in what is heard
  // proves that the message waited for it.
  draft.expectPictures(arrival)
  write(sending.chat, 'look 4711')
  await sending.pass(500)
  sending.window.leave()
  await sending.pass(10_000)
  expect(sending.phone.assistant.heard).toEqual(['look 4711+'])
  expect((await sending.window.show()).draft.isEmpty).toBe(true)
})

test('a message whose photo has just become small enough is left to its window', async () => {
  const sending = new Sending(kinds.words!)
  const { clock, assistant } = sending.phone
  await sending.open()
  await sending.phone.start().show()
  const { draft } = sending.chat
  draft.expectPictures(
    sleep(500, clock).then(() => {
      draft.attach({ type: 'image', mediaType: 'image/png', dataBase64: 'AAAA' })
      return true
    }),
  )
  write(sending.chat, 'look 4711')
  // Ten milliseconds after the photo is ready, when its message has barely begun to leave. The
  // second window, which shows the same conversation, must not take it for one left behind.
  await clock.advance(510)
  write(sending.chat, 'and then 4712')
  await clock.advance(10_000)
  expect(assistant.heard).toEqual(['look 4711+', 'and then 4712'])
})

test('what is sent and left at once arrives though a window that sleeps shows its conversation', async () => {
  const sending = new Sending(kinds.words!)
  const { clock, assistant } = sending.phone
  const older = sending.phone.start()
  await older.show()
  older.fallAsleep()
  await sending.open()
  sending.computer.setOnline(false)
  await sending.send()
  sending.window.leave()
  await clock.advance(1000)
  sending.computer.setOnline(true)
  await clock.advance(60_000)
  expect(assistant.heard).toEqual(['look 4711', 'and then 4712'])
  older.wakeUp()
  await clock.advance(60_000)
  // The sleeper wakes with an old picture of the conversation and must not send again what has
  // arrived meanwhile.
  expect(assistant.heard).toHaveLength(2)
})

test('a photo arrives though its window is closed in mid-upload, after another was done with the conversation', async () => {
  const sending = new Sending(kinds['words with a photo']!)
  const { phone, computer } = sending
  const other = phone.start()
  const chat = await other.show()
  await sending.open()
  const upload = computer.answers['image.upload']!
  // Holds the photo for a minute, so it is still under way when its window is killed after some
  // ten seconds. The usual upload is put back before the next window starts, or the photo would be
  // held up again.
  computer.answers['image.upload'] = () => sleep(60_000, phone.clock)
  await sending.send()
  await sending.pass(300)
  write(chat, 'something else')
  await phone.clock.advance(10_000)
  expect(phone.assistant.heard).toEqual(['something else'])
  other.leave()
  await phone.clock.advance(10)
  sending.window.kill()
  computer.answers['image.upload'] = upload
  phone.start()
  await phone.clock.advance(30_000)
  expect(phone.assistant.heard).toEqual(['something else', 'look 4711+', 'and then 4712'])
})

test('a voice message that one window has sent doesn’t wait in another that slept while taking it over', async () => {
  const sending = new Sending(kinds['a voice message']!)
  const { window, phone } = sending
  const { clock, assistant } = phone
  const other = phone.start()
  await other.show()
  await sending.open()
  await sending.send()
  await clock.advance(0)
  window.fallAsleep()
  await clock.advance(10_020)
  // The two windows change places in mid-takeover: the sender wakes just as the other falls
  // asleep. Either could believe that the recording is its own to send, yet it must be heard once
  // and wait in neither.
  window.wakeUp()
  other.fallAsleep()
  await clock.advance(30_000)
  other.wakeUp()
  await clock.advance(30_000)
  expect(assistant.heard).toEqual(['said in 4711 ms', 'and then 4712'])
  for (const { placesOf } of [window, other])
    expect(['4711', '4712'].map(placesOf)).toEqual([['message'], ['message']])
})

test('what one window has sent no longer waits in the composer of another', async () => {
  const { phone } = new Sending(kinds.words!)
  const { clock, assistant } = phone
  const chat = await phone.start().show()
  chat.draft.attach({ type: 'image', mediaType: 'image/png', dataBase64: 'AAAA' })
  chat.draft.addFiles([new File(['x'], '4711.txt')])
  await chat.voice.take(recording)
  await clock.advance(2000)
  const other = await phone.start().show()
  await clock.advance(2000)
  const waiting = () => {
    const { attachments, files = [] } = other.draft.snapshot()
    return [attachments.length, files.length, other.voice.snapshot().draft?.durationMs]
  }
  // Makes sure that the second window did load the photo, the file and the recording. Without
  // that, finding them gone later would prove nothing.
  expect(waiting()).toEqual([1, 1, 4711])
  write(chat, 'look 4711')
  await settled()
  void chat.sendVoiceDraft()
  await clock.advance(20_000)
  expect(waiting()).toEqual([0, 0, undefined])
  write(other, 'and then 4712')
  await clock.advance(20_000)
  expect(assistant.heard).toEqual(['look 4711+ 4711.txt', 'said in 4711 ms', 'and then 4712'])
})

test('a recording keeps its place between words that were written without a line', async () => {
  const { phone } = new Sending(kinds.words!)
  const { clock, computer, assistant } = phone
  const chat = await phone.start().show()
  computer.cutLink()
  write(chat, 'look 4711')
  await settled()
  // Taken while the line is down, between two written messages. All three wait together, and a
  // recording must not be overtaken because it is kept or sent in another way than words.
  await kinds['a voice message']!.send(chat)
  await settled()
  write(chat, 'and then 4712')
  await clock.advance(1000)
  computer.restoreLink()
  await clock.advance(30_000)
  expect(assistant.heard).toEqual(['look 4711', 'said in 4711 ms', 'and then 4712'])
})

test('a recording keeps its place though the app is killed while the message before it is answered', async () => {
  const sending = new Sending(kinds['a voice message']!)
  const { clock, assistant } = sending.phone
  await sending.open()
  // 4710 is neither of the watched numbers, so this message isn't mistaken for one of the two that
  // follow.
  write(sending.chat, 'look 4710')
  await settled()
  await sending.send()
  await clock.advance(1500)
  await sending.restart()
  await clock.advance(30_000)
  expect(assistant.heard).toEqual(['look 4710', 'said in 4711 ms', 'and then 4712'])
})

test('a recording arrives though the app is killed while a photo without words waits on the computer', async () => {
  const sending = new Sending(kinds['a voice message']!)
  const { assistant } = sending.phone
  await sending.open()
  sending.chat.draft.attach({ type: 'image', mediaType: 'image/png', dataBase64: 'AAAA' })
  void sending.chat.send()
  await sending.pass(500)
  assistant.beBusy()
  await sending.pass(1500)
  void sending.chat.stop()
  await sending.pass(2000)
  // The story needs the photo to wait on the computer and not on the phone, so this is checked
  // before the recording is sent.
  expect(sending.chat.hostQueue.snapshot().items).toMatchObject([{ text: '', imageCount: 1 }])
  await sending.kind.send(sending.chat)
  await sending.pass(500)
  await sending.restart()
  await sending.pass(20_000)
  expect(assistant.heard).toEqual(['said in 4711 ms'])
})

test('a photo that a stop holds back isn’t sent by another window', async () => {
  const sending = new Sending(kinds['words with a photo']!)
  const { phone, kind } = sending
  await sending.open()
  write(sending.chat, 'look 4710')
  await sending.pass(500)
  // Opened before the photo is sent, so this window sees it coming and might take it over once the
  // first one stops.
  await phone.start().show()
  await kind.send(sending.chat)
  await sending.pass(300)
  void sending.chat.stop()
  await sending.pass(20_000)
  expect(phone.assistant.heard).toEqual(['look 4710'])
})

test.each([
  ['', false],
  [' and in another window, which has taken it over', true],
])('what is stopped on its way%s isn’t sent, nor what waits behind it', async (_, hasOther) => {
  const sending = new Sending(kinds['a voice message']!)
  const { phone, kind } = sending
  await sending.open()
  await kind.send(sending.chat)
  // Put straight into the queue, so it surely waits behind the recording instead of starting a
  // turn of its own.
  sending.chat.localQueue.add('q1', { text: 'and then 4712' })
  await phone.clock.advance(100)
  const other = hasOther ? await phone.start().show() : undefined
  await phone.clock.advance(1200)
  // Shows that the other window has really taken the turn over. Otherwise the stop in the first
  // window would be tested against nobody.
  if (other) expect(other.run.running).toBe(true)
  void sending.chat.stop()
  await phone.clock.advance(30_000)
  expect(phone.assistant.heard).toEqual([])
  await sending.sendWhatWaits()
  expect(phone.assistant.heard).toEqual([kind.heard, 'and then 4712'])
})

test('a message stays in sight during its turn, however often the app starts anew', async () => {
  // The assistant thinks for 20 seconds, and the three restarts are over after about ten. Each new
  // window therefore meets a turn that still runs, with a computer that promises nothing about the
  // message.
  const phone = new TestPhoneInUse({ ...plain, thinksMs: 20_000 })
  const { clock, assistant } = phone
  let window = phone.start()
  const chat = await window.show()
  chat.draft.write('hello')
  void chat.send()
  await clock.advance(1000)
  for (const _ of [1, 2, 3]) {
    window.kill()
    window = phone.start()
    await window.show()
    await clock.advance(3000)
    expect(window.placesOf('hello')).toEqual(['message'])
  }
  await clock.advance(60_000)
  expect([window.placesOf('hello'), assistant.heard]).toEqual([['message'], ['hello']])
})
