import { expect, test } from 'vitest'
import type { VoiceDraft } from '#media/audio/recorder/VoiceRecorder.ts'
import { settled } from '#platform/manualClock.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { said } from '../testComputer.ts'
import { TestPhoneInUse } from '../testPhoneInUse.ts'

/** Something that people send: how they do it, and what the assistant hears. Each holds the number 4711. */
interface Kind {
  send: (chat: ConversationCoordinator) => unknown
  heard: string
}

const write = (chat: ConversationCoordinator, text: string) => {
  chat.draft.write(text)
  void chat.send()
}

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
      chat.draft.addFiles([new File(['x'], 'a.txt')])
      write(chat, 'look 4711')
    },
    heard: 'look 4711 a.txt',
  },
  'a voice message': {
    async send(chat) {
      await chat.voice.take(recording)
      void chat.sendVoiceDraft()
    },
    heard: 'said in 4711 ms',
  },
}

/** One message and another right behind it, whatever happens to them. */
class Sending {
  readonly phone = new TestPhoneInUse()
  readonly computer = this.phone.computer
  window = this.phone.start()
  chat!: ConversationCoordinator
  /** Moments in which the screen didn't show the first message in exactly one place. */
  readonly troubles: string[] = []
  #at = 0

  constructor(readonly kind: Kind) {
    this.computer.write(said('m0', 'Hello', 'assistant'))
  }

  async open() {
    this.chat = await this.window.show()
  }

  async send() {
    await this.kind.send(this.chat)
    await settled()
    write(this.chat, 'and then 4712')
    await settled()
    this.#at = this.phone.clock.now()
  }

  async pass(ms: number) {
    const step = Math.max(250, ms / 50)
    for (let left = ms; left > 0; left -= step) {
      for (const words of this.#at ? ['4711', '4712'] : []) {
        const places = this.window.placesOf(words)
        if (places && places.length !== 1)
          this.troubles.push(`${words} after ${this.phone.clock.now() - this.#at} ms: ${places.join(', ')}`)
      }
      await this.phone.clock.advance(Math.min(left, step))
    }
  }

  async cut(ms: number) {
    this.computer.cutLink()
    await this.pass(ms)
    this.computer.restoreLink()
  }
}

const events: Record<string, (sending: Sending) => Promise<unknown>> = {
  'nothing else happens': (sending) => sending.send(),
  async 'the conversation is left at once'(sending) {
    await sending.send()
    sending.window.leave()
  },
  async 'the assistant is busy'(sending) {
    sending.phone.assistant.beBusy()
    await sending.pass(500)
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
  },
  async 'the line breaks on the way'(sending) {
    await sending.send()
    await sending.pass(500)
    await sending.cut(5000)
  },
  async 'the line breaks as it arrives'(sending) {
    await sending.send()
    await sending.pass(2100)
    await sending.cut(5000)
  },
  async 'the line breaks after that'(sending) {
    await sending.send()
    await sending.pass(4000)
    await sending.cut(5000)
  },
  async 'the app is killed on the way'(sending) {
    await sending.send()
    await sending.pass(500)
    sending.window.kill()
    sending.window = sending.phone.start()
    await sending.open()
  },
  async 'the app is killed as it arrives'(sending) {
    await sending.send()
    await sending.pass(2100)
    sending.window.kill()
    sending.window = sending.phone.start()
  },
}

const cells = Object.entries(events).flatMap(([event, happen]) =>
  Object.entries(kinds).map(([name, kind]) => [event, name, happen, kind] as const),
)

test.each(cells)('%s: %s', async (_event, _name, happen, kind) => {
  const sending = new Sending(kind)
  await sending.open()
  await happen(sending)
  await sending.pass(30_000)
  expect(sending.phone.assistant.heard).toEqual([kind.heard, 'and then 4712'])
  expect(sending.troubles).toEqual([])
  sending.window.leave()
  const chat = await sending.window.show()
  expect([chat.draft.isEmpty, chat.run.running, chat.isUnfinished]).toEqual([true, false, false])
})
