/*
 * Drives a notebook desk against a sandbox relay and checks that typed text survives pauses,
 * failing stores, an ended page and changes from other devices, yet stays away once it is deleted.
 * `openDesk` sets the stage with a new account, a clock moved by hand, and views of the open
 * draft, the notebook's notes and the relay's. Tests replace `notebook.save` to make storing fail
 * or hang, play another device with `order`, and sign in to the same account again for the next
 * start. The stubbed localStorage outlives a single test; kept drafts lie in it under a key made
 * from the notebook's scope.
 */
import 'fake-indexeddb/auto'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { keyValue } from '#platform/keyValue.ts'
import { ManualClock, settled } from '#platform/manualClock.ts'
import { testPhone } from '#relay/testPhone.ts'
import { startSandbox } from '../../../sandbox/server.ts'
import { type NotebookNote, newNotebookPage, pageOf } from '../notes/note.ts'
import { resumeNotes } from '../resumeNotes.ts'
import { deviceUnlockKey } from '../store/deviceUnlock.ts'
import { keptDraftKey } from '../store/keptDraft.ts'
import { notebookOf } from '../store/notebooks.ts'
import { NotebookDesk } from './NotebookDesk.ts'
import { noteSnapshotIntervalMs } from './OpenNote.ts'
import { hasDeviceUnlock } from './passkey.ts'

const phone = testPhone(startSandbox, { speed: 20 })

// There is no browser here. `window` has to be a real EventTarget, because LastWords listens for
// `pagehide` on it and a test dispatches that event. Like the real one, this localStorage answers
// null for a key it doesn't have.
beforeAll(() => {
  vi.stubGlobal('navigator', { onLine: true })
  vi.stubGlobal('window', new EventTarget())
  vi.stubGlobal('document', new EventTarget())
  const kept = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => void kept.set(key, value),
    removeItem: (key: string) => void kept.delete(key),
    key: (at: number) => [...kept.keys()][at] ?? null,
    get length() {
      return kept.size
    },
  })
})

const ends: (() => void)[] = []
afterEach(() => {
  // `splice(0)` empties the list while handing it over, so nothing is ended a second time after
  // the next test.
  for (const end of ends.splice(0)) end()
})

async function openDesk() {
  const account = phone.newAccount()
  const notebook = notebookOf(await phone.signIn(account))!
  const clock = new ManualClock(Date.now())
  const said: string[] = []
  // Does nothing until the desk hands over its listener; from then on `leaveApp` calls that one.
  // Unsubscribing does nothing either, so the listener can still be called after `close`.
  let tellActive = (_: boolean) => {}
  const desk = new NotebookDesk(notebook, {
    clock,
    say: (text) => said.push(text),
    onAppActiveChange: (listener) => {
      tellActive = listener
      return () => {}
    },
  })
  const close = desk.attend()
  ends.push(
    close,
    notebook.subscribe(() => {}),
  )
  const order = (action: string, more: object = {}) =>
    phone.sandbox.control({ action, account: account.username, ...more })
  // Cuts the first line off each body and sorts the pairs, so that tests compare title and text
  // without depending on the relay's order. A body "x\none" under "Plan" counts as ['Plan',
  // 'one'].
  const atRelay = () =>
    (order('notes') as { notes: { content: { title: string; body: string } }[] }).notes
      .map(({ content }) => [content.title, content.body.replace(/^.*\n/, '')])
      .sort()
  const synced = () => vi.waitFor(() => expect(notebook.snapshot().sync).toEqual({ status: 'synced' }))
  const open = () => desk.pages.snapshot().open[0]!
  /** Has a new note open that is stored already. */
  const write = async (title: string, markdown: string) => {
    desk.newNote()
    // The note that was open may have to be stored before the new one takes its place. Until then
    // `open()` still gives the former one, which has something stored, and the wait goes on.
    await vi.waitFor(() => expect(open().snapshot().stored).toBeUndefined())
    const note = open()
    note.edit({ title, markdown })
    await note.store()
    await synced()
    return note
  }
  // A note whose page can't be read, such as a locked one, shows up as undefined and still counts.
  const stored = () => notebook.snapshot().notes.map((note) => pageOf(note)?.markdown)
  const leaveApp = () => tellActive(false)
  return {
    account,
    desk,
    notebook,
    clock,
    said,
    close,
    order,
    atRelay,
    synced,
    open,
    write,
    stored,
    leaveApp,
  }
}

test('a pause stores what was typed, as it was typed; whoever leaves needs no pause', async () => {
  const { desk, clock, open, stored, notebook, leaveApp } = await openDesk()
  desk.newNote()
  const note = open()
  // A title of nothing but a space isn't worth a note: even five seconds later there is none.
  note.edit({ title: ' ' })
  await clock.advance(5000)
  expect(stored()).toEqual([])

  note.edit({ title: 'Meeting ', markdown: 'a' })
  await clock.advance(600)
  // The second letter starts the wait anew. 1200 ms after the first edit, but 600 ms after the
  // last, nothing is stored; 50 ms later it is. A pause counted from the first edit would have
  // stored too early.
  note.edit({ markdown: 'ab' })
  await clock.advance(600)
  expect(stored()).toEqual([])
  await clock.advance(50)
  await vi.waitFor(() => expect(stored()).toEqual(['ab']))
  expect(pageOf(notebook.snapshot().notes[0]!)?.title).toBe('Meeting')
  // The title is trimmed in what is stored, but not in the draft, or the space would vanish under
  // somebody who is about to type the next word.
  expect(note.snapshot()).toMatchObject({ isDirty: false, draft: { title: 'Meeting ' } })

  // A letter that is taken back while it is being stored.
  const save = notebook.save.bind(notebook) as (edit: never) => Promise<never>
  // Takes the letter back after the real save is through, but before the note hears of it. The
  // store now holds "abc" and the draft "ab", which is what was stored before. The note has to
  // compare with what it has just stored, or it would take itself for stored and "ab" would be
  // lost.
  vi.spyOn(notebook, 'save').mockImplementationOnce(async (edit) => {
    const saved = await save(edit as never)
    note.edit({ markdown: 'ab' })
    return saved
  })
  note.edit({ markdown: 'abc' })
  await note.store()
  expect(stored()).toEqual(['abc'])
  await clock.advance(650)
  await vi.waitFor(() => expect(stored()).toEqual(['ab']))

  note.edit({ markdown: 'abc' })
  // The clock isn't moved from here on: leaving the app, and then opening another note, must store
  // without waiting for the pause.
  leaveApp()
  await vi.waitFor(() => expect(stored()).toEqual(['abc']))
  note.edit({ markdown: 'abcd' })
  desk.newNote()
  await vi.waitFor(() => expect(open()).not.toBe(note))
  expect(stored()).toEqual(['abcd'])
})

test('a note whose screen is taken away is stored nevertheless, after a failure too', async () => {
  const { clock, write, close, notebook, stored } = await openDesk()
  const note = await write('Plan', 'one')
  note.edit({ markdown: 'two' })
  // Only the first attempt fails. The note has no screen any more when it tries again, so the
  // retry has to come from the note itself, within the five seconds the clock is moved by.
  vi.spyOn(notebook, 'save').mockRejectedValueOnce(new Error('full'))
  close()
  await settled()
  expect(stored()).toEqual(['one'])
  await clock.advance(5000)
  await vi.waitFor(() => expect(stored()).toEqual(['two']))
})

test('what was typed right before the page ended is stored and sent by the next one', async () => {
  const { account, write, notebook, stored, leaveApp, atRelay } = await openDesk()
  const note = await write('Plan', 'one')
  // A save that never settles is what a page sees that ends in the middle of storing. The words
  // then exist nowhere but in the draft that LastWords kept before it called `store`.
  const save = vi.spyOn(notebook, 'save').mockReturnValue(new Promise(() => {}))
  note.edit({ markdown: 'one two' })
  leaveApp()
  await settled()
  save.mockRestore()
  expect(stored()).toEqual(['one'])
  // Signing in again gives a notebook that knows nothing of the open note; it has to find the kept
  // draft by itself.
  await resumeNotes(await phone.signIn(account))
  await vi.waitFor(() => expect(atRelay()).toEqual([['Plan', 'one two']]))
  // A further start must not store the same draft once more as a second note.
  await resumeNotes(await phone.signIn(account))
  expect(atRelay()).toHaveLength(1)
})

// Each row says what happens after the failed store, and what the relay has in the end. The kept
// draft has to go as soon as the note is stored, locked or deleted, since its words would
// otherwise lie there in clear or return at the next start.
test.each([
  ['writes on', 'one two three', [['Plan', 'one two three']]],
  ['locks the note', 'lock', [['Locked note', '']]],
  ['deletes the note', 'delete', []],
])(
  'somebody whose last words could not be stored at first %s: they never come back',
  async (_, next, after) => {
    const { account, desk, write, notebook, leaveApp, synced, atRelay } = await openDesk()
    const note = await write('Plan', 'one')
    vi.spyOn(notebook, 'save').mockRejectedValueOnce(new Error('full'))
    note.edit({ markdown: 'one two' })
    leaveApp()
    await vi.waitFor(() => expect(note.snapshot().error).toBe('full'))
    const key = keptDraftKey(notebook.scope)
    const kept = localStorage.getItem(key)!
    expect(kept).toContain('one two')
    if (next === 'lock') await note.lockWith('open')
    else if (next === 'delete') await desk.remove(undefined)
    else {
      note.edit({ markdown: next })
      await note.store()
    }
    expect(localStorage.getItem(key)).toBeNull()
    await synced()
    // As if the page had ended before it was dropped.
    if (next === 'lock' || next === 'delete') localStorage.setItem(key, kept)
    // The draft that was put back still carries the `updated` of the note as it was before it was
    // locked or deleted. The next start has to notice that it is out of date and drop it, not
    // store it: the relay keeps the locked note or nothing, and the key is gone.
    const later = notebookOf(await phone.signIn(account))!
    await later.syncNow()
    expect([atRelay(), localStorage.getItem(key)]).toEqual([after, null])
  },
)

// The note is no longer theirs to write in when the app is left, so LastWords keeps the draft
// under a new id and without `updated`. The next start then stores it as a new note, and a locked
// one stays beside it untouched.
test.each([
  ['deletes', 'delete-note', []],
  ['locks', 'lock-note', [['Locked note', '']]],
])(
  'another device %s the note that somebody types in, and the app ends: their words are a note at its next start',
  async (_, action, theirs) => {
    const { account, write, order, notebook, leaveApp, atRelay } = await openDesk()
    const note = await write('Plan', 'one')
    const markdown = 'one two ![a](nb-att://a-1)'
    note.edit({ markdown })
    order(action)
    // True for both rows: a deleted note is gone altogether, a locked one has no `document`.
    // Leaving the app earlier would keep the draft under the old id and test something else.
    await vi.waitFor(() => expect(notebook.stored(note.id)?.content.document).toBeUndefined())
    vi.spyOn(notebook, 'save').mockReturnValue(new Promise(() => {}))
    leaveApp()
    await resumeNotes(await phone.signIn(account))
    await vi.waitFor(() => expect(atRelay()).toEqual([...theirs, ['Plan', markdown]]))
    const later = notebookOf(await phone.signIn(account))!
    await later.syncNow()
    // The picture's id comes from the link in the text, so the new note has to list it among its
    // attachments as well.
    expect(later.snapshot().notes.find((one) => pageOf(one))?.attachments).toEqual(['a-1'])
    expect(localStorage.getItem(keptDraftKey(notebook.scope))).toBeNull()
  },
)

test('last words that the next start can’t store either are stored later, once, in their note', async () => {
  const { account, write, notebook, leaveApp, atRelay } = await openDesk()
  const note = await write('Plan', 'one')
  vi.spyOn(notebook, 'save').mockReturnValue(new Promise(() => {}))
  note.edit({ markdown: 'one two' })
  leaveApp()
  const later = notebookOf(await phone.signIn(account))!
  // The second start reads the kept draft but fails to store it. That must neither keep the
  // notebook from loading nor cost the draft, for the next sync tries again and finds it.
  vi.spyOn(later, 'save').mockRejectedValueOnce(new Error('full'))
  await later.syncNow()
  expect([later.snapshot().loaded, atRelay()]).toEqual([true, [['Plan', 'one']]])
  await later.syncNow()
  await vi.waitFor(() => expect(atRelay()).toEqual([['Plan', 'one two']]))
})

test('whoever comes back to a note that could not be stored finds all of it, and deletes all of it', async () => {
  const { write, close, notebook, clock, stored, synced, atRelay } = await openDesk()
  const note = await write('Plan', 'one')
  note.edit({ markdown: 'two' })
  const save = vi.spyOn(notebook, 'save').mockRejectedValue(new Error('full'))
  close()
  await settled()
  // A second desk on the same notebook, as when somebody comes back to the screen. Notes that were
  // left unstored are remembered per notebook, so it finds "two" there although the notebook
  // itself still has "one".
  const desk = new NotebookDesk(notebook, { clock, say: () => {} })
  ends.push(desk.attend())
  const [seen] = notebook.snapshot().notes
  desk.openNote(seen!)
  expect(desk.pages.snapshot().open[0]!.snapshot().draft?.markdown).toBe('two')
  desk.pages.closeAll()
  await settled()
  save.mockRestore()
  await desk.remove(seen)
  // Enough time for a retry of the note that was left. Had `remove` deleted just the stored note,
  // that retry would bring "two" back.
  await clock.advance(10_000)
  await synced()
  expect([stored(), atRelay()]).toEqual([[], []])
})

test('a note stays open until its text is stored', async () => {
  const { desk, write, open, notebook, clock, stored } = await openDesk()
  const first = await write('First', 'one')
  const note = await write('Plan', 'two')
  note.edit({ markdown: 'three' })
  // Every save fails until `mockRestore`, so the desk can't go on to the other note and `leave`
  // answers false. After that the retry clears the error, and the same tap works.
  const save = vi.spyOn(notebook, 'save').mockRejectedValue(new Error('full'))
  desk.openNote(first.snapshot().stored!)
  await vi.waitFor(() => expect(note.snapshot().error).toBe('full'))
  expect(await desk.leave()).toBe(false)
  expect(open()).toBe(note)
  save.mockRestore()
  await clock.advance(5000)
  await vi.waitFor(() => expect(note.snapshot().error).toBeUndefined())
  desk.openNote(first.snapshot().stored!)
  await vi.waitFor(() => expect(open().id).toBe(first.id))
  expect(stored()).toEqual(['one', 'three'])
})

// The last column is what the relay keeps of the other device's doing, undefined for a deleted
// note. What is typed here goes into a copy with an id of its own, so neither side overwrites the
// other.
test.each([
  ['edits', 'edit-note', { markdown: 'theirs' }, ['Plan', 'theirs']],
  ['locks', 'lock-note', {}, ['Locked note', '']],
  ['deletes', 'delete-note', {}, undefined],
])(
  'another device %s the note that somebody types in: both have their way, and the text stays open',
  async (...[, action, more, theirs]) => {
    const { write, order, atRelay, synced, notebook } = await openDesk()
    const note = await write('Plan', 'one')
    const { id } = note
    const before = notebook.stored(id)
    note.edit({ markdown: 'mine' })
    order(action, more)
    await vi.waitFor(() => expect(notebook.stored(id)?.updated).not.toBe(before!.updated))
    // `loads` counts how often the text was replaced from outside. It has to stay 0 while somebody
    // types, or the editor would lose their words.
    expect(note.snapshot()).toMatchObject({ loads: 0, draft: { markdown: 'mine' } })
    await note.store()
    await synced()
    expect(atRelay()).toEqual([...(theirs ? [theirs] : []), ['Plan', 'mine']].sort())
    expect(note.id).not.toBe(id)
    // The open note has become the copy, so further typing is stored there. Were it still bound to
    // the old id, each store could make yet another copy.
    note.edit({ markdown: 'mine too' })
    await note.store()
    await synced()
    expect(atRelay()).toHaveLength(theirs ? 2 : 1)
  },
)

test('a conflict that only the relay knows of leaves the text on the screen, in the copy', async () => {
  const { write, order, atRelay, synced } = await openDesk()
  const note = await write('Plan', 'one')
  // With the relay silent, the notebook doesn't hear of the other edit and stores "mine" as if
  // nothing had happened. The conflict comes up when it syncs, after the note believes itself
  // stored, and the open note still has to move over to the copy.
  order('silence', { ms: 1000 })
  order('edit-note', { markdown: 'theirs' })
  note.edit({ markdown: 'mine' })
  await note.store()
  await synced()
  expect(note.snapshot()).toMatchObject({ loads: 0, isDirty: false, draft: { markdown: 'mine' } })
  note.edit({ markdown: 'mine too' })
  await note.store()
  await synced()
  expect(atRelay()).toEqual([
    ['Plan', 'mine too'],
    ['Plan', 'theirs'],
  ])
})

// Without words of their own at stake, the screen follows the store: `loads` goes up with each
// change from outside, and locking takes the draft away.
test('a note that nobody types in shows what another device made of it', async () => {
  const { write, order } = await openDesk()
  const note = await write('Plan', 'one')
  order('edit-note', { markdown: 'theirs' })
  await vi.waitFor(() => expect(note.snapshot()).toMatchObject({ loads: 1, draft: { markdown: 'theirs' } }))
  order('lock-note')
  await vi.waitFor(() => expect(note.snapshot()).toMatchObject({ loads: 2, draft: undefined }))
})

test('a folder that gets another name takes along the note that somebody types in', async () => {
  const { desk, write, stored, notebook } = await openDesk()
  const note = await write('Plan', 'one')
  await desk.move(undefined, 'a')
  const renaming = desk.renameFolder('a', 'b')
  await settled()
  // Typed while the folder is being renamed, so the draft still says "a". As its folder is the one
  // the note had before, draftAfterMove takes "b" from the store and the text from the draft; a
  // draft stored as it stood would undo the renaming.
  note.edit({ markdown: 'two' })
  await renaming
  await note.store()
  expect(stored()).toEqual(['two'])
  expect(pageOf(notebook.snapshot().notes[0]!)?.folder).toBe('b')
})

test('earlier pages are kept now and then, and whenever somebody asks for it', async () => {
  const { write, clock } = await openDesk()
  const note = await write('Plan', '0')
  const kept = () => note.snapshot().history.map(({ page }) => page.markdown)
  const type = async (markdown: string, keepsFormer = false) => {
    note.edit({ markdown })
    await note.store({ keepsFormer })
  }
  // Storing "1" keeps "0". Storing "2" comes too soon after that, so "1" is not kept. Once the
  // interval is over, "3" keeps "2", and "4" keeps "3" because it was asked for. The store after
  // that changes nothing and adds nothing.
  await type('1')
  await type('2')
  expect(kept()).toEqual(['0'])
  await clock.advance(noteSnapshotIntervalMs)
  await type('3')
  await type('4', true)
  await note.store({ keepsFormer: true })
  expect(kept()).toEqual(['3', '2', '0'])
  // Restoring an earlier page keeps the one it replaces, so it can be taken back.
  await note.restore({ ...newNotebookPage('Plan'), markdown: '2' })
  expect(kept()).toEqual(['4', '3', '2', '0'])
  // Four pages are there already, and 40 more would make 44; the history stops at 40.
  for (let at = 0; at < 40; at++) await type(`more ${at}`, true)
  expect(kept()).toHaveLength(40)
})

test('a locked note is read and written with its password only', async () => {
  const { desk, write, atRelay, synced, notebook, open, leaveApp } = await openDesk()
  const note = await write('Plan', 'secret')
  await note.lockWith('open')
  expect(note.snapshot()).toMatchObject({ draft: undefined, isUnlocked: false })
  await synced()
  expect(atRelay()).toEqual([['Locked note', '']])

  expect(await note.unlock('wrong')).toBe(false)
  expect(note.snapshot()).toMatchObject({ draft: undefined, error: '密码不正确，或内容已损坏' })
  expect(await note.unlock('open')).toBe(true)
  expect(note.snapshot()).toMatchObject({ draft: { markdown: 'secret' }, error: undefined })
  note.edit({ markdown: 'secret too' })
  leaveApp()
  // LastWords leaves a draft alone that was unlocked with a password, since it would lie in
  // localStorage in clear.
  expect(localStorage.getItem(keptDraftKey(notebook.scope))).toBeNull()
  desk.newNote()
  await vi.waitFor(() => expect(open()).not.toBe(note))
  await synced()
  expect(atRelay()).toEqual([['Locked note', '']])

  desk.openNote(notebook.snapshot().notes[0]!)
  expect(open().snapshot().draft).toBeUndefined()
  await open().unlock('open')
  expect(open().snapshot().draft?.markdown).toBe('secret too')
})

/** Has a picture on its way to a note that was left; the answer lets it end there. */
async function leaveWithPicture({ desk, open }: Awaited<ReturnType<typeof openDesk>>, markdown: string) {
  const note = open()
  let arrive = () => {}
  const arriving = new Promise<void>((resolve) => {
    arrive = resolve
  })
  // The picture counts as being on its way until `arrive` is called. `addLate` gets a function
  // instead of a finished text, so the picture is added to whatever the note says by then.
  const added = note.whileAddingPicture(async () => {
    await arriving
    await note.addLate((before) => before + markdown)
  })
  desk.newNote()
  await vi.waitFor(() => expect(open()).not.toBe(note))
  return () => {
    arrive()
    return added
  }
}

test.each([
  ['ends before', false, 'one\n\n图片没有插入，请重新选择'],
  ['only rests until', true, 'one and a picture'],
])('a note whose app %s its picture is there says what it has', async (_, arrives, markdown) => {
  const opened = await openDesk()
  await opened.write('Plan', 'one')
  const arrive = await leaveWithPicture(opened, ' and a picture')
  // The text is stored, but a picture is on its way, so LastWords keeps the draft with a line that
  // says the picture wasn't inserted. If the picture does arrive, that kept draft is needless and
  // must not come back at the next start.
  window.dispatchEvent(new Event('pagehide'))
  if (arrives) await arrive()
  await resumeNotes(await phone.signIn(opened.account))
  await vi.waitFor(() => expect(opened.atRelay()).toEqual([['Plan', markdown]]))
})

test('a picture for a note that was left comes into what another device has made of it', async () => {
  const opened = await openDesk()
  const { id } = await opened.write('Plan', 'one')
  const arrive = await leaveWithPicture(opened, ' and a picture')
  opened.order('edit-note', { markdown: 'theirs' })
  const seen = () => opened.notebook.stored(id)!.content.document?.page.markdown
  await vi.waitFor(() => expect(seen()).toBe('theirs'))
  // The picture is added to "theirs". Had the note that was left held on to its own "one", the
  // other device's words would be overwritten.
  await arrive()
  await opened.synced()
  expect(opened.atRelay()).toEqual([['Plan', 'theirs and a picture']])
})

test('a picture on its way to a locked note needs no password, but whoever returns does', async () => {
  const opened = await openDesk()
  const { desk, notebook, open, synced, write } = opened
  const note = await write('Plan', 'one')
  await note.lockWith('open')
  await note.unlock('open')
  await (await leaveWithPicture(opened, ' two'))()
  desk.openNote(notebook.snapshot().notes[0]!)
  await open().unlock('open')
  expect(open().snapshot().draft?.markdown).toBe('one two')

  const arrive = await leaveWithPicture(opened, ' three')
  desk.openNote(notebook.snapshot().notes[0]!)
  // The note that was left is found again with its picture still on its way, but without a draft:
  // having been unlocked before doesn't spare whoever returns the password.
  expect(open().snapshot()).toMatchObject({ draft: undefined, isAddingPicture: true })
  await open().unlock('open')
  await arrive()
  await synced()
  // The late picture has to show up in the draft that is open now, and in the same note, not in a
  // copy.
  expect([open().snapshot().draft?.markdown, notebook.snapshot().notes.length]).toEqual(['one two three', 1])
})

test('the passkey of a locked note opens the copy that a conflict makes of it', async () => {
  const { notebook, order, synced, write } = await openDesk()
  const note = await write('Plan', 'one')
  await note.lockWith('open')
  await synced()
  const { id } = note
  // The entry lies under the first id. The conflict gives the note another id, and the passkey has
  // to be found under that one too.
  keyValue.set(deviceUnlockKey(notebook.scope, id), JSON.stringify({ id: 'passkey', salt: '', box: {} }))
  await note.unlock('open')
  note.edit({ markdown: 'two' })
  order('lock-note')
  await note.store()
  await vi.waitFor(() => expect(note.id).not.toBe(id))
  expect(hasDeviceUnlock(note)).toBe(true)
})

test('a note that is deleted while somebody types in it stays away', async () => {
  const { desk, write, clock, stored, synced, atRelay } = await openDesk()
  const note = await write('Plan', 'one')
  note.edit({ markdown: 'two' })
  const storing = note.store()
  // There are two ways back for this note: the store that is under way, and the one that this edit
  // makes due. Deleting has to stop both, which is why the running store is awaited and the clock
  // moved on before looking.
  note.edit({ markdown: 'three' })
  expect(await desk.remove(undefined)).toBe(true)
  await storing
  await clock.advance(10_000)
  await synced()
  expect([stored(), atRelay(), desk.pages.snapshot().open]).toEqual([[], [], []])
})

test('a note that another device has deleted can be put away by whoever still sees it', async () => {
  const { desk, notebook, write, order, atRelay } = await openDesk()
  const note = await write('Plan', 'one')
  order('delete-note')
  await vi.waitFor(() => expect(notebook.stored(note.id)).toBeUndefined())
  // Nothing here is unstored and nothing is left to delete, so the page closes without a question.
  await desk.askToRemove(undefined)
  expect([desk.sheet.snapshot().now, desk.pages.snapshot().open, atRelay()]).toEqual([undefined, [], []])
})

test('a locked note that somebody only reads stays away once another device has deleted it', async () => {
  const { desk, notebook, write, order, synced, stored, atRelay } = await openDesk()
  const note = await write('Plan', 'one')
  await note.lockWith('open')
  await synced()
  await note.unlock('open')
  order('delete-note')
  await vi.waitFor(() => expect(notebook.stored(note.id)).toBeUndefined())
  // Unlocking alone makes no changes. If leaving stored the note anyway, the deleted one would
  // return as a new one.
  expect(await desk.leave()).toBe(true)
  await synced()
  expect([stored(), atRelay()]).toEqual([[], []])
})

test('a locked note that somebody only reads stays one though another device has written in it', async () => {
  const { desk, notebook, write, order, synced, atRelay } = await openDesk()
  const note = await write('Plan', 'one')
  await note.lockWith('open')
  await synced()
  await note.unlock('open')
  // The other device writes the locked note anew while it is open here. As nobody has typed,
  // leaving must not take that for a conflict and make a copy.
  order('lock-note')
  expect(await desk.leave()).toBe(true)
  await synced()
  expect([notebook.snapshot().notes.length, atRelay().length]).toEqual([1, 1])
})

test('whoever locks a note that another device has deleted keeps it', async () => {
  const { notebook, write, order, synced, atRelay } = await openDesk()
  const note = await write('Plan', 'one')
  order('delete-note')
  await vi.waitFor(() => expect(notebook.stored(note.id)).toBeUndefined())
  // Locking is a wish to keep the note, so it is stored again although nothing was typed.
  await note.lockWith('open')
  await synced()
  await note.unlock('open')
  expect([note.snapshot().draft?.markdown, atRelay()]).toEqual(['one', [['Locked note', '']]])
})

test('a new note that nobody has written in leaves nothing, wherever it was begun', async () => {
  const { desk, open, notebook } = await openDesk()
  desk.choose({ tag: 'work' })
  desk.newNote({ folder: 'a' })
  // The folder and the tag come from where the note was begun, not from somebody's typing, so they
  // don't make it dirty and leaving stores nothing. Moving it to a folder is a deliberate act, and
  // that makes it a note even without text.
  expect(open().snapshot()).toMatchObject({ isDirty: false, draft: { folder: 'a', tags: ['work'] } })
  expect(await desk.leave()).toBe(true)
  expect(notebook.snapshot().notes).toEqual([])
  await desk.move(undefined, 'b')
  expect(notebook.snapshot().notes).toHaveLength(1)
})

test('what was typed in a note that another device has deleted goes only after a question', async () => {
  const { desk, notebook, write, order, stored } = await openDesk()
  const note = await write('Plan', 'one')
  order('delete-note')
  await vi.waitFor(() => expect(notebook.stored(note.id)).toBeUndefined())
  note.edit({ markdown: 'two' })
  // Asking stores the typed words first, so that they are there if the answer is no. That is why
  // "two" is in the notebook while the question is still open.
  await desk.askToRemove(undefined)
  expect([desk.sheet.snapshot().now?.what.kind, stored()]).toEqual(['delete', ['two']])
  expect(await desk.remove(undefined)).toBe(true)
  expect([desk.pages.snapshot().open, stored()]).toEqual([[], []])

  desk.newNote()
  await vi.waitFor(() => expect(desk.pages.snapshot().open).toHaveLength(1))
  desk.pages.snapshot().open[0]!.edit({ markdown: 'three' })
  vi.spyOn(notebook, 'save').mockRejectedValueOnce(new Error('full'))
  // When that store fails, the note stays open with its text and the error.
  await desk.askToRemove(undefined)
  expect(desk.pages.snapshot().open[0]?.snapshot()).toMatchObject({
    draft: { markdown: 'three' },
    error: 'full',
  })
})

test('a note that is tapped before all of it has been read opens whole', async () => {
  const { account, write } = await openDesk()
  const markdown = 'As long as it takes. '.repeat(100)
  const { id } = await write('Plan', markdown)
  const notebook = notebookOf(await phone.signIn(account))!
  const desk = new NotebookDesk(notebook, { say: () => {} })
  const seen: number[] = []
  // Taps once, at the first moment a note is listed while the notebook is still loading, and notes
  // how much of its text is there. The full text has 2100 characters and the listed one fewer;
  // opening that would show a cut text, and storing it could lose the rest.
  const tap = () => {
    const { loaded, notes } = notebook.snapshot()
    if (loaded || !notes[0] || seen.length > 0) return
    seen.push(pageOf(notes[0])!.markdown.length)
    desk.openNote(notes[0])
  }
  ends.push(desk.attend(), notebook.subscribe(tap))
  await vi.waitFor(() => expect(desk.pages.snapshot().open).toHaveLength(1))
  expect(seen[0]).toBeLessThan(markdown.length)
  expect(desk.pages.snapshot().open[0]).toMatchObject({ id })
  expect(desk.pages.snapshot().open[0]!.snapshot().draft!.markdown).toBe(markdown)
})

test.each([
  ['begins another one', (desk: NotebookDesk) => desk.newNote(), 1],
  ['taps another one', (desk: NotebookDesk, other: NotebookNote) => desk.openNote(other), 1],
  ['leaves the notebook', () => ends.pop()!(), 0],
])('whoever has tapped a note that isn’t read yet and then %s stays there', async (_, goElsewhere, open) => {
  const { account, write } = await openDesk()
  const { id } = await write('Plan', 'one')
  const other = await write('Other', 'two')
  const notebook = notebookOf(await phone.signIn(account))!
  const desk = new NotebookDesk(notebook, { say: () => {} })
  // The order matters: "leaves the notebook" pops the last entry, which has to be the desk's own
  // end and not the subscription.
  ends.push(
    notebook.subscribe(() => {}),
    desk.attend(),
  )
  const content = { document: { page: newNotebookPage(), history: [] } }
  const card = (id: string): NotebookNote => ({ id, version: 1, updated: 1, mutation: null, content })
  desk.openNote(card(id))
  goElsewhere(desk, card(other.id))
  await vi.waitFor(() => expect(notebook.snapshot().loaded).toBe(true))
  // The tapped note could still open once the notebook is loaded. Waiting until everything has
  // settled shows that the later choice stands.
  await settled()
  expect(desk.pages.snapshot().open).toHaveLength(open)
  expect(desk.pages.snapshot().open.map((note) => note.id)).not.toContain(id)
})

test('a link leads to the note of that title, to all that share it, or to a new one', async () => {
  const { desk, write, open } = await openDesk()
  const plan = await write('Plan', '')
  await write('Twin', '1')
  await write('Twin', '2')
  desk.visitTitle('Plan')
  expect(open().id).toBe(plan.id)
  // Two notes share this title, so the desk picks neither and searches the list for it.
  desk.visitTitle('Twin')
  expect(desk.snapshot().list.query).toBe('Twin')
  desk.visitTitle('New')
  expect(open().snapshot()).toMatchObject({ stored: undefined, draft: { title: 'New' } })
})
