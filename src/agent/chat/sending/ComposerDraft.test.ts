/*
 * Runs several composers over one in-memory store, each standing for a window or for the page
 * after a reload. What one composer writes reaches another only through that store: a new composer
 * reads it when it is built, an open one when `follow` names the changed key. The tests then
 * compare snapshots with the keys left over, so a sent message must leave nothing behind.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ComposerDraft } from './ComposerDraft.ts'
import { ImageDraftStore } from './enclosures/ImageDraftStore.ts'
import { ImageDrafts } from './enclosures/ImageDrafts.ts'

test('sending takes the quote along, and nothing of what another window is writing', () => {
  const storage = memoryKeyValue()
  const open = () => new ComposerDraft(storage, 'draft', 'lin')
  const [here, there] = [open(), open()]
  here.write('from here')
  here.quote({ role: 'user', text: 'earlier' })
  there.write('from there')
  expect(here.take()).toMatchObject({ text: 'from here', quote: { text: 'earlier' } })
  expect(here.snapshot()).toMatchObject({ text: '', quote: undefined })
  // Taking a message clears the stored text only while it equals what this window last stored. The
  // store holds 'from there' and `here` remembers 'from here', so the text stays until `there`
  // takes it.
  expect(open().snapshot().text).toBe('from there')
  there.take()
  expect(open().snapshot().text).toBe('')
})

test('two windows show every letter of one draft, and neither keeps what the other has sent', () => {
  const storage = memoryKeyValue()
  const [here, there] = [
    new ComposerDraft(storage, 'draft', 'lin'),
    new ComposerDraft(storage, 'draft', 'lin'),
  ]
  // Text, quote and place lie under keys of their own, so each has to be followed.
  const tell = (draft: ComposerDraft) => {
    for (const key of ['draft', 'draft.quote.lin', 'draft.place.lin']) draft.follow(key)
  }
  here.write('Shall we')
  here.quote({ role: 'user', text: 'earlier' })
  tell(there)
  there.write(`${there.snapshot().text} meet?`)
  there.point({ lat: 31.2, lng: 121.4, coordinateSystem: 'WGS-84' })
  tell(here)
  const { text, quote, place } = here.snapshot()
  expect([text, quote?.text, place?.lat]).toEqual(['Shall we meet?', 'earlier', 31.2])
  // `here` can clear the joined text because following made it the text that `here` remembers as
  // stored.
  here.letGo(here.take())
  tell(there)
  expect([there.isEmpty, there.snapshot().quote, storage.keys()]).toEqual([true, undefined, []])
})

test('the quote is there again after a reload, until it is sent or taken away', () => {
  const storage = memoryKeyValue()
  const open = () => new ComposerDraft(storage, 'draft', 'lin')
  const quote = { role: 'assistant', text: 'the second plan' } as const
  open().quote(quote)
  const draft = open()
  expect(draft.snapshot().quote).toEqual(quote)
  const sent = draft.take()
  expect(open().snapshot().quote).toBeUndefined()
  draft.restore(sent)
  expect(open().snapshot().quote).toEqual(quote)
  draft.quote()
  expect(storage.keys()).toEqual([])
})

test('a draft that the phone can’t keep says so, and leaves nothing old behind', () => {
  const storage = memoryKeyValue()
  const draft = new ComposerDraft(storage, 'draft', 'lin')
  draft.write('short')
  const { set } = storage
  storage.set = () => false
  draft.write('short, then longer')
  expect(draft.snapshot().isUnsafe).toBe(true)
  storage.set = set
  // The refused write left 'short' in the store and in the draft's memory of it. The two still
  // match, so taking the longer text removes the old one.
  draft.take()
  expect(draft.snapshot().isUnsafe).toBe(false)
  expect(storage.keys()).toEqual([])
})

test('pictures are there again, also those that a hasty message didn’t wait for', async () => {
  const storage = memoryKeyValue()
  const open = () => {
    const images = new ImageDrafts(new ImageDraftStore(storage, null), 'lin|images', 'images')
    return new ComposerDraft(storage, 'draft', 'lin', images)
  }
  const picture = (dataBase64: string) => ({ type: 'image', mediaType: 'image/png', dataBase64 }) as const
  const shown = (draft: ComposerDraft) => draft.snapshot().attachments.map(({ image }) => image.dataBase64)

  const first = open()
  await first.loadImages()
  first.attach(picture('a'))
  first.attach(picture('b'))
  // Attaching doesn't wait for the save, hence the poll; both pictures share one key.
  await expect.poll(() => storage.keys().length).toBe(1)

  const hasty = open()
  const loading = hasty.loadImages()
  hasty.attach(picture('c'))
  // Loading hasn't settled yet, so only 'c' leaves; 'a' and 'b' turn up afterwards.
  expect(hasty.take().attachments).toHaveLength(1)
  await loading
  expect(shown(hasty)).toEqual(['a', 'b'])
  const sent = hasty.take()
  expect(hasty.isEmpty).toBe(true)
  // `restore` runs before `shown`, and succeeds only because the composer is empty.
  expect([hasty.restore(sent), shown(hasty)]).toEqual([true, ['a', 'b']])
})
