/*
 * Checks how pictures reach the composer's draft, with in-memory storage, a clock moved by hand
 * and an encoder that returns a blob's text as its image data, so a list of names shows what
 * arrived and in which order. The first tests drive one composer directly. The album tests open
 * the conversation several times over one storage: a start whose encoding never ends plays an app
 * that ended midway, and the next start has to go on from what was stored.
 */
import { describe, expect, test, vi } from 'vitest'
import { ConversationNotices } from '#agent/chat/ConversationNotices.ts'
import type { ImagePayload } from '#media/capture/imagePayload.ts'
import { type AlbumPick, pickedFromAlbum } from '#media/picker/handles/albumPick.ts'
import { createFileHandle } from '#media/picker/handles/FileHandle.ts'
import { exportOptionsFor } from '#media/picker/options/pickerOptions.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { ComposerDraft } from '../ComposerDraft.ts'
import { AwaitedPhotos } from './AwaitedPhotos.ts'
import { DraftPictures } from './DraftPictures.ts'
import { ImageDraftStore, imageDraftOriginals } from './ImageDraftStore.ts'
import { ImageDrafts } from './ImageDrafts.ts'

/** What the phone's album has lost, and what is chosen there next. */
const album = vi.hoisted(() => ({ lost: '', chosen: [] as string[] }))
// Vitest moves this call above the imports, so the factory may use `album` only because that comes
// from `vi.hoisted`.
vi.mock('#media/picker/handles/albumPick.ts', async (original) => ({
  ...(await original<object>()),
  pickedFromAlbum(pick: AlbumPick) {
    const file = new File([pick.id], 'photo')
    // Looks at `album.lost` when the photo is read, not when it is picked, so a test can lose a
    // photo after it was chosen.
    const readFile = async () => (pick.id === album.lost ? { ok: false, reason: 'gone' } : { ok: true, file })
    return Object.assign(createFileHandle(file), { album: pick, readFile })
  },
}))
vi.mock('#media/picker/openMediaPicker.ts', () => ({
  openMediaPicker: async () => {
    const exportOptions = exportOptionsFor(true, 'ios')
    const items = album.chosen.map((id) => pickedFromAlbum({ id, kind: 'image', exportOptions }))
    return { items, cancelled: false }
  },
}))

function composer(capabilities?: ConstructorParameters<typeof DraftPictures>[0]['capabilities']) {
  const draft = new ComposerDraft(memoryKeyValue(), 'draft', 'lin')
  const notices = new ConversationNotices(new ManualClock())
  const encode = async (file: Blob): Promise<ImagePayload | undefined> => {
    const dataBase64 = await file.text()
    // The content "broken" gives no image, the answer `DraftPictures` takes for a picture that
    // can't be decoded.
    return dataBase64 === 'broken' ? undefined : { mediaType: 'image/png', dataBase64 }
  }
  const state = { isWanted: true }
  const pictures = new DraftPictures({
    draft,
    notices,
    encode,
    auth: () => null,
    // Reads `state` at each call, so a test can change the answer while a picture is being
    // encoded.
    isWanted: () => state.isWanted,
    capabilities,
  })
  const names = () => draft.snapshot().attachments.map(({ image }) => image.dataBase64)
  return { draft, notices, pictures, names, state }
}

const files = (...contents: string[]) => contents.map((content) => new Blob([content]))

test('pictures come in their order; one that can’t be read is left out and told of', async () => {
  const { draft, notices, pictures, names } = composer()
  const [a, broken, b] = files('a', 'broken', 'b')
  const adding = pictures.add([a!, broken!, b!])
  // `add` runs up to its first encoding before it returns, so the notice is there without waiting.
  // It counts all three, the unreadable one too.
  expect(notices.snapshot().screen).toBe('正在处理 3 张图片…')
  await adding
  expect(names()).toEqual(['a', 'b'])
  // The last picture succeeds after the failure, yet the notice stays: a success doesn't clear an
  // earlier problem.
  expect(notices.snapshot().screen).toBe('图片无法解码或压缩到 2MiB，请换一张图片')
  // "broken" leaves no gap, so index 1 is "b", and its original blob is found by the attached
  // image object itself.
  expect(imageDraftOriginals.get(draft.snapshot().attachments[1]!.image)).toBe(b)
})

test('a picture that is ready only after somebody else has signed in is dropped', async () => {
  const { pictures, names, state } = composer()
  const adding = pictures.add(files('a'))
  // The encoder is still pending here. The question whether the picture is wanted comes after it,
  // before anything is attached.
  state.isWanted = false
  await adding
  expect(names()).toEqual([])
})

test('a message takes five', async () => {
  const { notices, pictures, names } = composer()
  await pictures.add(files('1', '2', '3', '4', '5', '6'))
  expect(names()).toHaveLength(5)
  expect(notices.snapshot().screen).toBe('一条消息最多 5 张图片,请分批发送')
  // A single image shows no notice of its own; the refusal comes back as the answer, with the same
  // text that `add` put on the screen.
  const refusal = await pictures.addDraftImage({ mediaType: 'image/png', dataBase64: 'a' })
  expect(refusal).toBe(notices.snapshot().screen)
})

test('none is refused before the computer has told how many it takes', async () => {
  const capabilities = {
    takesOriginals: undefined as boolean | undefined,
    imageLimit: () => 40,
    async checkImageSupport() {
      await Promise.resolve()
      capabilities.takesOriginals = true
      return true
    },
  }
  const { notices, pictures, names } = composer(capabilities)
  // Otherwise `add` would ask the computer at the outset. This way the sixth picture is refused at
  // first, which makes `addDraftImage` ask, wait and then count again with a limit of 40.
  pictures.expect = () => {}
  await pictures.add(files('1', '2', '3', '4', '5', '6'))
  expect(names()).toHaveLength(6)
  expect(notices.snapshot().screen).toBeUndefined()
})

test.each([
  ['a', true],
  ['broken', false],
])('a message waits for its pictures: "%s"', async (content, isSent) => {
  const { draft, pictures } = composer()
  const adding = pictures.add(files(content))
  // The draft must know of the picture as soon as `add` returns, or a message sent at once would
  // leave without it.
  expect(draft.isPreparing).toBe(true)
  expect(await draft.picturesArrive()).toBe(isSent)
  await adding
  expect(draft.isPreparing).toBe(false)
})

describe('photos of the album', () => {
  /** A phone on which the app is started, and ends. */
  class Phone {
    /**
     * Storage and the id counter belong to the phone and outlast a start; everything built in
     * `start` is new each time.
     */
    readonly #storage = memoryKeyValue()
    #ids = 0
    readonly #newId = () => `${++this.#ids}`

    /** Opens the conversation. What `stuck` names isn't ready before the app ends. */
    start(...stuck: readonly string[]) {
      const storage = this.#storage
      const awaited = new AwaitedPhotos({ storage, newId: this.#newId, key: 'awaited' }, new Set())
      const store = new ImageDraftStore(storage, null)
      const images = new ImageDrafts(store, 'lin|s1', 's1', (marks) => awaited.settle(marks))
      const draft = new ComposerDraft(storage, 'draft', 'lin', images)
      const notices = new ConversationNotices(new ManualClock())
      const notes: unknown[] = []
      // Collects every change, since the snapshot shows just the latest notice. An `undefined`
      // entry means that it was cleared.
      notices.subscribe(() => notes.push(notices.snapshot().screen))
      const encode = vi.fn(async (file: Blob): Promise<ImagePayload> => {
        const dataBase64 = await file.text()
        // Never settles, so whatever is prepared together with this photo stays unfinished as
        // well.
        if (stuck.includes(dataBase64)) await new Promise(() => {})
        return { mediaType: 'image/png', dataBase64 }
      })
      const outOfReach = {
        takesOriginals: undefined,
        imageLimit: () => 40,
        checkImageSupport: async () => undefined,
      }
      const auth = () => null
      const isWanted = () => true
      const parts = { draft, notices, encode, awaited, auth, isWanted, capabilities: outOfReach }
      const pictures = new DraftPictures(parts)
      const resume = () => pictures.resume(draft.loadImages())
      resume()
      return {
        draft,
        encode,
        resume,
        notes,
        names: () => draft.snapshot().attachments.map(({ image }) => image.dataBase64),
        /** Settles once their preparation has begun. */
        async choose(...names: string[]) {
          album.chosen = names
          // Not awaited, because with a stuck photo it would never end.
          void pictures.addImagesFromSource()
          await allStored()
        },
        take: (name: string) => pictures.addPicked(pickedFromAlbum({ ...recent, id: name })),
      }
    }
  }
  /** This phone keeps things at once. */
  const allStored = () => new Promise((resolve) => setTimeout(resolve))
  const recent = { kind: 'image', exportOptions: exportOptionsFor(true, 'ios') } as const

  test('are made ready again after the app has ended, behind those that were, and once', async () => {
    const phone = new Phone()
    const first = phone.start('b', 'd')
    await first.choose('a')
    await first.choose('b', 'c')
    void first.take('d')
    // The three are a, b and d: c is in the same batch as b and waits behind it.
    await expect.poll(() => first.encode.mock.calls.length).toBe(3)

    const second = phone.start()
    // A message that is sent at once waits for them.
    expect(second.draft.isPreparing).toBe(true)
    expect(await second.draft.picturesArrive()).toBe(true)
    expect(second.names()).toEqual(['a', 'b', 'c', 'd'])
    // Only b, c and d are prepared again, hence three; a comes from the store.
    expect(second.notes).toEqual(['正在处理 3 张图片…', undefined])
    await allStored()

    const third = phone.start()
    await expect.poll(third.names).toEqual(['a', 'b', 'c', 'd'])
    expect(third.encode).not.toHaveBeenCalled()
  })

  test.each(['removed', 'sent'])('that were %s stay away', async (fate) => {
    const phone = new Phone()
    const { choose, draft } = phone.start()
    await choose('a', 'b')
    const [first] = draft.snapshot().attachments
    if (fate === 'removed') draft.detach([first!.image])
    else draft.letGo(draft.take())
    const next = phone.start()
    await next.draft.picturesArrive()
    await expect.poll(next.names).toEqual(fate === 'removed' ? ['b'] : [])
    expect(next.encode).not.toHaveBeenCalled()
  })

  test('that are gone by then are told of once, and the others come', async () => {
    const phone = new Phone()
    const first = phone.start('a')
    await first.choose('a', 'b')
    album.lost = 'a'
    const second = phone.start()
    expect(await second.draft.picturesArrive()).toBe(false)
    expect([second.names(), second.notes.at(-1)]).toEqual([['b'], '有 1 张照片已经不在相册里了'])
    // The lost photo was dropped and b is stored, so nothing is left to resume and no notice
    // appears.
    const third = phone.start()
    expect(await third.draft.picturesArrive()).toBe(true)
    expect(third.notes).toEqual([])
    // `album` is shared by all tests here, and later ones choose "a" again.
    album.lost = ''
  })

  test('are made ready once, though the conversation is left and opened again meanwhile', async () => {
    const phone = new Phone()
    const first = phone.start('a')
    await first.choose('a')
    // Resuming in the same start must not take up a photo that is already being prepared.
    first.resume()
    const second = phone.start('a')
    second.resume()
    await allStored()
    expect([first, second].map(({ encode }) => encode.mock.calls.length)).toEqual([1, 1])
  })

  test('are all there though the computer can’t say how many it takes', async () => {
    const phone = new Phone()
    const names = ['1', '2', '3', '4', '5', '6', '7']
    const first = phone.start('1')
    await first.choose(...names)
    const second = phone.start()
    // All seven were held up by "1". When resumed, an unknown answer counts as a yes, so the limit
    // is 40 and not five.
    expect(await second.draft.picturesArrive()).toBe(true)
    expect(second.names()).toEqual(names)
  })

  test('that end the app each time are given up', async () => {
    const phone = new Phone()
    const first = phone.start('a')
    await first.choose('a')
    for (let start = 0; start < 3; start++) {
      const { encode } = phone.start('a')
      // The attempt has to have begun before the next start, or it wouldn't count as one that
      // ended the app.
      await expect.poll(() => encode.mock.calls.length).toBe(1)
    }
    const last = phone.start('a')
    expect(await last.draft.picturesArrive()).toBe(false)
    // After four unfinished attempts, the first and three more, the fifth start doesn't encode the
    // photo at all.
    expect([last.encode.mock.calls.length, last.notes.at(-1)]).toEqual([0, '有 1 张没读出来,换一张试试'])
  })
})
