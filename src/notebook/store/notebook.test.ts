/*
 * Checks how a notebook keeps, sends and merges notes, over an in-memory IndexedDB that this
 * import installs. Some tests run against the sandbox relay, where orders play the other device;
 * the rest hand the notebook a request function that answers as the relay would, and sometimes a
 * clock moved by hand. All tests share one database, one localStorage and one navigator, so
 * accounts are new for each test, and whoever sets onLine to false has to set it back. What is
 * subscribed goes into a shared list that is emptied after each test.
 */
import 'fake-indexeddb/auto'
import { openDB } from 'idb'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { randomId } from '#platform/randomId.ts'
import { onLineBack } from '#relay/onLineBack.ts'
import { testPhone } from '#relay/testPhone.ts'
import { Listeners } from '#shared/Listeners.ts'
import { startSandbox } from '../../../sandbox/server.ts'
import { type Change, Notes } from '../../../sandbox/services/notebook/notes.ts'
import { type NotebookPage, newNotebookPage, pageOf } from '../notes/note.ts'
import { resumeNotes } from '../resumeNotes.ts'
import { forgetNotebook } from './forgetNotebook.ts'
import { Notebook } from './Notebook.ts'
import { NotebookFailure, type NotebookRequest } from './notebookRequest.ts'
import { notebookOf } from './notebooks.ts'
import { unsentNotebooksKey } from './unsentNotebooks.ts'

const phone = testPhone(startSandbox, { speed: 20 })

beforeAll(() => {
  vi.stubGlobal('navigator', { onLine: true })
  // A bare EventTarget is enough for tests to dispatch "online" and "offline" by themselves.
  vi.stubGlobal('window', new EventTarget())
  vi.stubGlobal('document', new EventTarget())
  const kept = memoryKeyValue()
  vi.stubGlobal('localStorage', {
    // Browsers answer null for a missing key, and one test below waits for exactly that.
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: kept.set,
    removeItem: kept.remove,
    length: 0,
  })
})

/**
 * Ends the subscriptions of the running test. A test that wants nobody to look at its notebook
 * pops its own early.
 */
const open: (() => void)[] = []
afterEach(() => {
  // Splicing empties the list while it is walked, so the next test doesn't close these again.
  for (const close of open.splice(0)) close()
})

/**
 * A note as the sandbox relay hands it out: the page is flattened into a title and one body
 * string.
 */
interface Stored {
  id: string
  content: { title: string; body: string }
}

/** A phone with its notebook open, and the relay as another device of the account uses it. */
async function openNotebook(account = phone.newAccount()) {
  const notebook = notebookOf(await phone.signIn(account))!
  // The subscription makes this a notebook that somebody looks at, which is what lets news from
  // the relay come in without a call to syncNow.
  open.push(notebook.subscribe(() => {}))
  // Waiting for the first run keeps it from mixing with what the test does next: whatever is
  // ordered afterwards is news to this notebook.
  await vi.waitFor(() => expect(notebook.snapshot().sync.status).toBe('synced'))
  const order = (action: string, more: object = {}) =>
    phone.sandbox.control({ action, account: account.username, ...more })
  // The body can carry a line of page properties ahead of the markdown. Only that first line is
  // cut, so "properties\none" gives "one"; a body without a line break stays whole.
  const atRelay = () =>
    (order('notes') as { notes: Stored[] }).notes.map(({ content }) => [
      content.title,
      content.body.replace(/^.*\n/, ''),
    ])
  return { account, notebook, order, atRelay }
}

/** A notebook that nobody looks at, whose relay answers as the test says. */
const notebookAt = (request: NotebookRequest, account = randomId(), relay = 'wss://relay.example.org') =>
  new Notebook(JSON.stringify([account, relay]), {
    request,
    // Nothing tells this notebook of changes elsewhere, so tests call syncNow to fetch them; a
    // save still starts sending by itself. The account is random unless given, which keeps the
    // rows of different tests apart. A test passes its own to open the same notebook again, or the
    // same account under another relay.
    onChanged: () => () => {},
    isSignedIn: () => false,
  })

/**
 * What is given in more wins over the new page's own values. The history is empty, so a test about
 * earlier pages builds its document itself.
 */
const contentOf = (title: string, markdown: string, more: Partial<NotebookPage> = {}) => ({
  document: { page: { ...newNotebookPage(title), markdown, ...more }, history: [] },
})

/**
 * Counts on through the whole run, so no two notes get the same generated id.
 */
let ids = 0
/**
 * The base is whatever is stored at the moment of the call, so this is an edit without a conflict.
 * Tests about conflicts call save themselves with a base they took earlier.
 */
const write = (notebook: Notebook, title: string, markdown: string, id = `note-${++ids}`) =>
  notebook.save({ id, base: notebook.stored(id), content: contentOf(title, markdown) })

/**
 * Sorted, so that tests don't depend on the order in which the notebook lists its notes.
 */
const shown = (notebook: Notebook) =>
  notebook
    .snapshot()
    .notes.map((note) => [pageOf(note)?.title, pageOf(note)?.markdown])
    .sort()

/**
 * Compares the whole state and not only its status, so an error left beside "synced" fails as
 * well.
 */
const synced = (notebook: Notebook) =>
  vi.waitFor(() => expect(notebook.snapshot().sync).toEqual({ status: 'synced' }))

test('a note is on the phone at once, at the relay soon, and on other devices without a question', async () => {
  const { notebook, account, atRelay, order } = await openNotebook()
  const first = await write(notebook, 'Plan', 'one')
  // Checked right after the save, before any wait for the relay: the note must not depend on an
  // answer.
  expect(shown(notebook)).toEqual([['Plan', 'one']])
  await synced(notebook)
  expect(atRelay()).toEqual([['Plan', 'one']])
  order('edit-note', { markdown: 'two' })
  // Nobody calls syncNow here; the relay's news alone has to bring the other text.
  await vi.waitFor(() => expect(shown(notebook)).toEqual([['Plan', 'two']]))
  const { content } = notebook.stored(first.note.id)!
  // The text that was replaced from elsewhere becomes an earlier page here, as it would after an
  // own edit.
  expect(content.document!.history.map(({ page }) => page.markdown)).toEqual(['one'])
  const { rows } = await notebook.revisions(notebook.stored(first.note.id)!)
  expect(rows.map((row) => pageOf(row)?.markdown)).toEqual(['one'])
  const again = await openNotebook(account)
  // Compares whole notes, so earlier pages have to match too and not only the current text.
  expect(again.notebook.snapshot().notes).toEqual(notebook.snapshot().notes)
})

test.each([
  [
    'edits',
    'edit-note',
    { markdown: 'theirs' },
    [
      ['Plan', 'mine'],
      ['Plan', 'theirs'],
    ],
  ],
  [
    'locks',
    'lock-note',
    {},
    [
      ['Plan', 'mine'],
      ['Locked note', ''],
    ],
  ],
  ['deletes', 'delete-note', {}, [['Plan', 'mine']]],
])('another device %s a note that somebody writes in: both have their way', async (_, action, more, both) => {
  const { notebook, atRelay, order } = await openNotebook()
  const told = vi.fn()
  notebook.onConflict(told)
  const { note } = await write(notebook, 'Plan', 'one')
  await synced(notebook)
  const base = notebook.stored(note.id)
  order(action, more)
  // The other change must have arrived before the save. The notebook then sees by itself that the
  // base is outdated and forks at once, without an answer from the relay.
  await vi.waitFor(() => expect(notebook.stored(note.id)?.updated).not.toBe(base!.updated))
  // Saves on the version from before the other change, as an editor does that has been open all
  // the while.
  const saved = await notebook.save({ id: note.id, base, content: contentOf('Plan', 'mine') })
  // The own text goes into a copy that names the note it came from; the original keeps what the
  // other device did.
  expect(saved).toMatchObject({ forked: true, note: { sourceId: note.id } })
  await synced(notebook)
  expect(atRelay().sort()).toEqual(both.sort())
  // Told exactly once, with true only if the note was locked elsewhere.
  expect(told.mock.calls).toEqual([[action === 'lock-note']])
})

test('a conflict that only the relay knows of makes one copy, and whoever types on goes on in it', async () => {
  const { notebook, atRelay, order } = await openNotebook()
  const { note } = await write(notebook, 'Plan', 'one')
  await synced(notebook)
  const base = notebook.stored(note.id)
  // The news of the other change comes too late.
  order('silence', { ms: 6000 })
  order('edit-note', { markdown: 'theirs' })
  // The phone still takes its base for the newest version, so this save can't fork. The copy is
  // made only when the relay answers with the conflict.
  const first = await notebook.save({ id: note.id, base, content: contentOf('Plan', 'mine') })
  expect(first.forked).toBe(false)
  await synced(notebook)
  // The editor still holds the note under its old id. The save has to be led to the copy that was
  // made meanwhile; otherwise a third note would stand at the relay, or "theirs" would be
  // overwritten.
  const next = await notebook.save({ id: note.id, base: first.note, content: contentOf('Plan', 'mine too') })
  expect(next.forked).toBe(true)
  await synced(notebook)
  expect(atRelay().sort()).toEqual([
    ['Plan', 'mine too'],
    ['Plan', 'theirs'],
  ])
})

/**
 * The id is fixed, so repeated calls change one and the same note, and tests can find it by "a".
 */
const inFolder = (notebook: Notebook, markdown: string) =>
  notebook.save({
    id: 'a',
    base: notebook.stored('a'),
    content: contentOf('Plan', markdown, { folder: 'f' }),
  })

test('of two notes that were one, that goes which is deleted, also once their folder has another name', async () => {
  const { notebook, atRelay, order } = await openNotebook()
  await inFolder(notebook, 'one')
  await synced(notebook)
  order('silence', { ms: 6000 })
  order('edit-note', { markdown: 'theirs' })
  // Still based on "one". The relay's conflict leaves "theirs" under "a" and puts "mine" into a
  // copy.
  await inFolder(notebook, 'mine')
  await synced(notebook)
  // Moves both notes. The tie between the copy and its original must not make the removal below
  // hit the wrong one.
  await notebook.renameFolder('f', 'g')
  // By now "a" holds the other device's text, so "mine" is what has to remain.
  await notebook.remove(notebook.stored('a')!)
  await synced(notebook)
  expect([atRelay(), shown(notebook)]).toEqual([[['Plan', 'mine']], [['Plan', 'mine']]])
})

test.each([
  ['locked', 'lock-note', [['Locked note', '']]],
  ['deleted', 'delete-note', []],
])('a note that another device has %s isn’t brought back by a folder’s new name', async (_, action, left) => {
  const { notebook, atRelay, order } = await openNotebook()
  await inFolder(notebook, 'secret')
  await synced(notebook)
  order('silence', { ms: 6000 })
  order(action)
  // The phone hasn't heard of the lock or the deletion, so it moves a note whose clear text it
  // still has. The relay's conflict must end in dropping that move and not in a copy with the
  // text.
  await notebook.renameFolder('f', 'g')
  // A change of another property on top of the move must not bring the note back either.
  await notebook.changePage('a', (page) => ({ ...page, pinned: true }))
  await synced(notebook)
  expect([atRelay(), notebook.snapshot().notes.length]).toEqual([left, left.length])
})

test('what another device writes in a note that is moved here meanwhile stands there alone, where it was put', async () => {
  const { notebook, atRelay, order } = await openNotebook()
  await inFolder(notebook, 'one')
  await synced(notebook)
  order('silence', { ms: 6000 })
  order('edit-note', { markdown: 'theirs' })
  // A new folder name changes only where the note lies. So the conflict is no reason for a copy:
  // the folder is taken from here and the text from there.
  await notebook.renameFolder('f', 'g')
  await synced(notebook)
  expect(atRelay()).toEqual([['Plan', 'theirs']])
  const { document } = notebook.stored('a')!.content
  // The text that was on the phone before is kept as an earlier page.
  expect(document).toMatchObject({ page: { folder: 'g' }, history: [{ page: { markdown: 'one' } }] })
})

test('what is written in a note that another device moves meanwhile stands there alone, where it was put', async () => {
  const sent: Change[] = []
  const notebook = notebookAt(async (method, _path, body) => {
    // No change is ever reported here, so the conflict below is the only way to learn of the other
    // device's move.
    if (method === 'GET') return { changes: [], sync_version: 0, hasMore: false }
    const change = body as Change
    sent.push(change)
    const { baseRevision, id } = change
    // Only the second change meets a conflict. The first stores "one", and the third has to be the
    // merged note.
    if (sent.length !== 2) return { id, revision: baseRevision + 1 }
    const [{ content }] = sent as [Change]
    // Page properties stand URL-encoded in the body, %22 being a quotation mark. Swapping "f" for
    // "g" there plays a device that moved the note without touching its text.
    const moved = { ...content, body: content!.body.replace('%22f%22', '%22g%22') }
    return { error: 'revision_conflict', current: { id, revision: 2, updatedAt: 1, content: moved } }
  })
  await inFolder(notebook, 'one')
  await notebook.syncNow()
  const base = notebook.stored('a')!
  const { document } = contentOf('Plan', 'mine', { folder: 'f' })
  // Records the page that this edit started from, so the text "one" is known as the former one.
  const history = [{ at: base.updated, page: pageOf(base)! }]
  await notebook.save({ id: 'a', base, content: { document: { ...document, history } } })
  await notebook.syncNow()
  // One note and not two: only this side changed the text, only the other changed the folder.
  expect(shown(notebook)).toEqual([['Plan', 'mine']])
  expect(pageOf(notebook.stored('a')!)?.folder).toBe('g')
  // The merged note is sent on top of revision 2, the one that the conflict named, and not on the
  // revision that the phone knew before.
  expect(sent[2]).toMatchObject({ id: 'a', baseRevision: 2 })
})

test('a note that is pinned here while another device moves it is pinned, and where it was put', async () => {
  const sent: Change[] = []
  const notebook = notebookAt(async (method, _path, body) => {
    if (method === 'GET') return { changes: [], sync_version: 0, hasMore: false }
    const change = body as Change
    sent.push(change)
    const { baseRevision, id } = change
    if (sent.length !== 2) return { id, revision: baseRevision + 1 }
    const [{ content }] = sent as [Change]
    // The same move as in the test before, but here it meets a change of properties alone.
    const moved = { ...content, body: content!.body.replace('%22f%22', '%22g%22') }
    return { error: 'revision_conflict', current: { id, revision: 2, updatedAt: 1, content: moved } }
  })
  await inFolder(notebook, 'one')
  await notebook.syncNow()
  await notebook.changePage('a', (page) => ({ ...page, pinned: true }))
  await notebook.syncNow()
  // Both changes survive, as they concern different properties of the page.
  expect(pageOf(notebook.stored('a')!)).toMatchObject({ folder: 'g', pinned: true })
})

test.each([
  ['goes on writing', false],
  ['starts the app anew and goes on writing', true],
])('after a lost answer somebody %s: still one note', async (_, restarts) => {
  const { notebook, account, atRelay, order } = await openNotebook()
  // Once for the note, and once more since the relay told of it.
  order('hinder', { request: 'POST /app/notebook', times: 2 })
  const { note } = await write(notebook, 'Plan', 'one')
  // Offline means that the tries have failed, although the relay may hold the note by now.
  await vi.waitFor(() => expect(notebook.snapshot().sync.status).toBe('offline'))
  const next = restarts ? notebookOf(await phone.signIn(account))! : notebook
  // The base is a version that was never acknowledged. Finding "one" at the relay must count as
  // the own earlier text and not as somebody else's, or a copy would appear.
  await next.save({ id: note.id, base: note, content: contentOf('Plan', 'two') })
  await synced(next)
  expect([atRelay(), shown(next)]).toEqual([[['Plan', 'two']], [['Plan', 'two']]])
})

test('a note that is deleted while it is on its way stays away', async () => {
  const { notebook, order, atRelay } = await openNotebook()
  order('hinder', { request: 'POST /app/notebook', ms: 2000 })
  const { note } = await write(notebook, 'Plan', 'one')
  // From here on the relay has the note while the phone still waits for the answer, and the
  // removal falls in between.
  await vi.waitFor(() => expect(atRelay()).toHaveLength(1))
  await notebook.remove(note)
  expect(shown(notebook)).toEqual([])
  // The late answer must not restore the note, and the deletion still has to follow it to the
  // relay.
  await synced(notebook)
  expect([atRelay(), shown(notebook)]).toEqual([[], []])
})

test('a note that another device wrote in since somebody saw it comes back when it is deleted', async () => {
  const { notebook, order, atRelay } = await openNotebook()
  await write(notebook, 'Plan', 'one')
  await synced(notebook)
  // Holds on to the note as it was on the screen, before the other device wrote in it.
  const [seen] = notebook.snapshot().notes
  order('edit-note', { markdown: 'theirs' })
  await vi.waitFor(() => expect(shown(notebook)).toEqual([['Plan', 'theirs']]))
  // Deletes a version that is no longer the newest. Somebody who never saw "theirs" can't have
  // meant to delete it, so it stays.
  await notebook.remove(seen!)
  await synced(notebook)
  expect([atRelay(), shown(notebook)]).toEqual([[['Plan', 'theirs']], [['Plan', 'theirs']]])
  // The same call with the current version does delete it, on both sides.
  await notebook.remove(notebook.snapshot().notes[0]!)
  await synced(notebook)
  expect([atRelay(), shown(notebook)]).toEqual([[], []])
})

test('a note that the relay refuses holds up no other, and its reason can be read until it is changed', async () => {
  const { notebook, order, atRelay } = await openNotebook()
  order('refuse-note', { title: 'Long' })
  const { note } = await write(notebook, 'Long', 'one')
  await write(notebook, 'Plan', 'two')
  // A note from elsewhere, to show that the refusal stops receiving as little as sending.
  order('write-note', { title: 'Theirs', markdown: '' })
  await vi.waitFor(() => expect(shown(notebook)).toHaveLength(3))
  // "Plan" and "Theirs" are there; "Long" is missing.
  await vi.waitFor(() => expect(atRelay()).toHaveLength(2))
  // Pending and not offline, since the relay did answer. The text of the error may change, but it
  // can't be blank.
  expect(notebook.snapshot().sync).toEqual({ status: 'pending', error: expect.stringMatching(/\S/) })
  // The same note under a title that isn't refused: the change has to lift the block and clear the
  // error.
  await write(notebook, 'Short', 'one', note.id)
  await synced(notebook)
  expect(atRelay()).toHaveLength(3)
})

test('what another device stored in the very same moment is told from the own text', async () => {
  const changes: object[] = []
  const notebook = notebookAt(async (method, _path, body) => {
    if (method === 'GET') return { changes, sync_version: changes.length, hasMore: false }
    const { id, baseRevision } = body as { id: string; baseRevision: number }
    return { id, revision: baseRevision + 1 }
  })
  await write(notebook, 'Plan', 'one', 'a')
  await notebook.syncNow()
  const base = notebook.stored('a')!
  // This body has no line of properties, so all of it is read as markdown.
  const content = { title: 'Plan', body: 'theirs', attachments: [] }
  // Carries the very time of the base. Whoever compared only times would take this text for the
  // own one and overwrite it; the revision is what tells them apart.
  changes.push({ id: 'a', revision: 2, updatedAt: base.updated, content })
  await notebook.syncNow()
  await notebook.save({ id: 'a', base, content: contentOf('Plan', 'mine') })
  expect(shown(notebook)).toEqual([
    ['Plan', 'mine'],
    ['Plan', 'theirs'],
  ])
})

test('a long text is read again as it was last written, with its earlier pages', async () => {
  const { notebook, account } = await openNotebook()
  // 21 characters a hundred times, so 2100 in all, and both the page and its earlier page hold
  // them.
  const long = 'As long as it takes. '.repeat(100)
  const { note } = await write(notebook, 'Plan', long)
  const page = { ...newNotebookPage('Plan'), markdown: `${long}The end.` }
  const history = [{ at: 1, page: pageOf(note)! }]
  await notebook.save({
    id: note.id,
    base: notebook.stored(note.id),
    content: { document: { page, history } },
  })
  await synced(notebook)
  const again = await openNotebook(account)
  // Text and history have to come back exactly, with no piece of the repeated text lost or mixed
  // up between the two pages.
  expect(again.notebook.stored(note.id)?.content.document).toEqual({ page, history })
})

test('a note that never gets an answer holds up no other', async () => {
  const arrived: string[] = []
  const notebook = notebookAt(async (_method, _path, body) => {
    const { id, baseRevision } = (body ?? {}) as { id?: string; baseRevision?: number }
    if (!id) return { changes: [], sync_version: 0, hasMore: false }
    // A failure without a status means that no answer came, unlike a refusal by the relay.
    if (id === 'huge') throw new NotebookFailure('请求超时')
    arrived.push(id)
    return { id, revision: baseRevision! + 1 }
  })
  // "huge" is written first, so it would block the others if changes had to leave strictly one
  // after another.
  for (const id of ['huge', 'a', 'b']) await write(notebook, id, '', id)
  await notebook.syncNow()
  expect(arrived).toEqual(['a', 'b'])
  // The run counts as offline because of the one that failed, even though two notes got through.
  expect(notebook.snapshot().sync).toEqual({ status: 'offline', error: '请求超时' })
})

const silence = new NotebookFailure('请求超时')
/**
 * Only the shape of a locked note: 16 bytes of salt, 12 of iv and some data that nothing here
 * tries to open.
 */
const sealed = { cipher: { salt: btoa('s'.repeat(16)), iv: btoa('i'.repeat(12)), data: btoa('data') } }

test('a text on its way is called back when it is locked', async () => {
  const sent: string[] = []
  const notebook = notebookAt(async (method, _path, body, signal) => {
    if (method === 'GET') return { changes: [], sync_version: 0, hasMore: false }
    const { content } = body as { content: { title: string } }
    sent.push(content.title)
    if (sent.length > 1) return { id: 'a', revision: 1 }
    // The first request ends only when its signal is aborted. If the save below didn't call it
    // back, it would hang and the locked version would never be sent.
    return new Promise((_, fail) => signal!.addEventListener('abort', () => fail(silence)))
  })
  const { note } = await write(notebook, 'Diary', 'one', 'a')
  await vi.waitFor(() => expect(sent).toEqual(['Diary']))
  await notebook.save({ id: 'a', base: note, content: sealed })
  await synced(notebook)
  // The clear title left once, before the lock, and wasn't tried again afterwards.
  expect(sent).toEqual(['Diary', 'Locked note'])
})

test('a locked note beside which an earlier app has left its text is nowhere in clear any more', async () => {
  const { account, notebook, order, atRelay } = await openNotebook()
  order('hinder', { request: 'POST /app/notebook' })
  const { note } = await write(notebook, 'Diary', 'secret')
  // The relay has stored the text, but its answer got lost, so the phone has to keep in mind what
  // it sent.
  await vi.waitFor(() => expect(atRelay()).toEqual([['Diary', 'secret']]))
  const [{ content }] = (order('notes') as { notes: [Stored] }).notes
  open.pop()?.()
  // Lets the run end before the database is changed underneath the notebook.
  await notebook.syncNow()
  const database = await openDB('tovra-personal-notebook', 1)
  // In IndexedDB arrays sort after numbers and strings, so this range holds each key [scope, x]
  // with such an x, but not the plain scope used below.
  const all = IDBKeyRange.bound([notebook.scope], [notebook.scope, []])
  for (const key of await database.getAllKeys('accounts', all)) await database.delete('accounts', key)
  // The form an earlier app left: the note is locked, yet the sent text lies beside it in clear.
  const left = {
    ...note,
    content: sealed,
    mutation: 'lock',
    unanswered: { mutation: note.mutation, content },
  }
  await database.put('accounts', { notes: [left], cursor: 0, folders: [], changes: 99 }, notebook.scope)

  // Without a network the next start can only put the phone's own records in order, which is what
  // is checked first.
  vi.stubGlobal('navigator', { onLine: false })
  const next = notebookOf(await phone.signIn(account))!
  await next.syncNow()
  // Looks in both places, the single record under the plain scope and the rows under array keys.
  const onPhone = [await database.get('accounts', notebook.scope), await database.getAll('accounts', all)]
  expect(JSON.stringify(onPhone)).not.toContain('secret')
  vi.stubGlobal('navigator', { onLine: true })
  database.close()
  // With the network back, the locked version must replace the text at the relay, without a copy.
  await next.syncNow()
  expect([atRelay(), next.snapshot().notes.length]).toEqual([[['Locked note', '']], 1])
})

test('another region that answers first has the same folders, and the earlier pages that the phone kept', async () => {
  // One set of notes behind all regions. Only the scope differs between them, so each notebook has
  // its own records on the phone.
  const relay = new Notes()
  const account = randomId()
  const at = async (region: string) => {
    const notebook = notebookAt(
      async (method, path, body) =>
        method === 'GET'
          ? relay.since(Number(/since=(\d+)/.exec(path)![1]), 50)
          : relay.change(body as Change, 1).receipt,
      account,
      region,
    )
    await notebook.syncNow()
    return notebook
  }
  const one = await at('wss://one.example.org')
  const { note: first } = await write(one, 'Plan', 'one')
  const former = { at: 5, page: { ...newNotebookPage('Plan'), markdown: 'one' } }
  const document = { page: { ...newNotebookPage('Plan'), markdown: 'two' }, history: [former] }
  await one.save({ id: first.id, base: one.stored(first.id), content: { document } })
  await one.createFolder('a/b')
  await one.syncNow()

  const other = await at('wss://other.example.org')
  // The second region has to arrive at the same content, earlier page included, and not just at
  // the current text.
  expect(other.stored(first.id)?.content).toEqual({ document })
  // Creating "a/b" has created "a" as well.
  expect(other.snapshot().folders).toEqual(['a', 'a/b'])
  await other.removeFolder('a/b')
  await other.createFolder('c')
  await one.syncNow()
  // Removing "a/b" leaves its parent in place, and the change made under one region shows up under
  // the other.
  expect(one.snapshot().folders).toEqual(['a', 'c'])
  expect((await at('wss://third.example.org')).snapshot().folders).toEqual(['a', 'c'])
})

test('what another device wrote on top of a text whose answer was lost arrives as well', async () => {
  const relay = new Notes()
  const theirs = { title: 'Plan', body: 'theirs', attachments: [] }
  let isFirst = true
  const notebook = notebookAt(async (method, path, body) => {
    if (method === 'GET') return relay.since(Number(/since=(\d+)/.exec(path)![1]), 50)
    const { receipt } = relay.change(body as Change, 1)
    if (!isFirst) return receipt
    isFirst = false
    // Another device builds on revision 1 before the phone learns that revision 1 is its own text.
    relay.change({ id: 'a', baseRevision: 1, mutationId: 'theirs', content: theirs }, 2)
    // Thrown after both changes are stored: the request has worked, only its answer is lost.
    throw silence
  })
  await write(notebook, 'Plan', 'mine', 'a')
  await notebook.syncNow()
  await notebook.syncNow()
  // No copy of "mine": the other device had it in hand when it wrote, so there is no conflict.
  expect(shown(notebook)).toEqual([['Plan', 'theirs']])
})

test('a note that can’t be read holds up no other, and each start asks for it once more', async () => {
  const content = { title: 'Plan', body: 'one', attachments: null }
  // Numbers given as strings and attachments given as null are odd but still readable, so this
  // note must show.
  const odd = { id: 'odd', revision: '1', updatedAt: '5', content }
  // A title that is a number can't be read. It comes first in the list, so it would block the odd
  // one if a failure ended the run.
  const broken = { id: 'broken', revision: 1, updatedAt: 5, content: { ...content, title: 7 } }
  const changes: object[] = [broken, odd]
  const asked: (string | undefined)[] = []
  const account = randomId()
  const start = () =>
    notebookAt(async (_method, path) => {
      const since = /since=(\d+)/.exec(path)![1]
      asked.push(since)
      // The list is handed out only from the very beginning. A later run gets nothing, so the
      // broken note can't return by chance.
      return { changes: since === '0' ? changes : [], sync_version: 2, hasMore: false }
    }, account)
  const notebook = start()
  for (const _ of ['first run', 'second run']) {
    await notebook.syncNow()
    expect(shown(notebook)).toEqual([['Plan', 'one']])
    // The second run got no changes at all, yet the error has to stay as long as the note is
    // missing.
    expect(notebook.snapshot().sync).toEqual({ status: 'idle', error: '有一篇笔记读不出来' })
  }
  changes[0] = { ...broken, content: { ...content, title: 'Mended' } }
  const next = start()
  await next.syncNow()
  expect(next.snapshot()).toMatchObject({ notes: { length: 2 }, sync: { status: 'synced' } })
  await next.syncNow()
  // Each start asks from 0 because a note is still missing or because it can't know better; the
  // later run goes on from 2. Reading from 0 at each run would cost too much, and never doing so
  // would leave the mended note out.
  expect(asked).toEqual(['0', '2', '0', '2'])
})

test.each([
  ['lost request', silence],
  ['request to a relay that is being started', new NotebookFailure('HTTP 502', 502)],
])('after one %s the next try comes soon, after two it takes its time', async (_, failure) => {
  const clock = new ManualClock()
  let tries = 0
  const notebook = new Notebook(JSON.stringify([randomId(), 'wss://relay.example.org']), {
    request: async () => {
      tries++
      throw failure
    },
    onChanged: () => () => {},
    isSignedIn: () => true,
    clock,
  })
  open.push(notebook.subscribe(() => {}))
  await vi.waitFor(() => expect(notebook.snapshot().sync.error).toBe(failure.message))
  // After a single failure the next try has to fall within these three seconds.
  await clock.advance(3000)
  await vi.waitFor(() => expect(tries).toBe(2))
  await notebook.syncNow()
  await clock.advance(20_000)
  // At a pace of three seconds, 20 more would allow six further tries. The count of three shows
  // that the short wait isn't repeated.
  expect(tries).toBe(3)
})

test('a text that got no answer and is refused later holds up no newer one', async () => {
  // The first try gets no answer, the next ones are refused with 413, the HTTP status for content
  // that is too large.
  const statuses = [undefined, 413, 413, 413]
  const notebook = notebookAt(async (method, _path, body) => {
    if (method === 'GET') return { changes: [], sync_version: 0, hasMore: false }
    const { content } = body as { content: { body: string } }
    if (content.body.endsWith('one')) throw new NotebookFailure('内容太长', statuses.shift())
    return { id: 'a', revision: 1 }
  })
  await write(notebook, 'Plan', 'one', 'a')
  await vi.waitFor(() => expect(notebook.snapshot().sync.status).toBe('offline'))
  // The older text may have reached the relay, so the notebook can't simply forget it. Once that
  // is refused, the newer one still has to go out.
  await write(notebook, 'Plan', 'two', 'a')
  await synced(notebook)
})

test('without a network notes are kept, and those deleted again are never heard of', async () => {
  const { notebook, atRelay, account } = await openNotebook()
  vi.stubGlobal('navigator', { onLine: false })
  window.dispatchEvent(new Event('offline'))
  await vi.waitFor(() => expect(notebook.snapshot().sync.status).toBe('offline'))
  const { note } = await write(notebook, 'Gone', 'one')
  await write(notebook, 'Plan', 'two')
  // Deleted before it was ever sent, so nothing of it may reach the relay later.
  await notebook.remove(note)
  vi.stubGlobal('navigator', { onLine: true })
  const again = await openNotebook(account)
  expect([atRelay(), shown(again.notebook)]).toEqual([[['Plan', 'two']], [['Plan', 'two']]])
})

test('what waits leaves with the first network, also when nobody looks at the notebook', async () => {
  const { notebook, atRelay } = await openNotebook()
  vi.stubGlobal('navigator', { onLine: false })
  await write(notebook, 'Plan', 'one')
  await vi.waitFor(() => expect(notebook.snapshot().sync.status).toBe('offline'))
  // Takes away the only subscription, so what follows can't rest on somebody looking.
  open.pop()?.()
  vi.stubGlobal('navigator', { onLine: true })
  // The flag alone tells nobody; this event is what starts the run.
  window.dispatchEvent(new Event('online'))
  await vi.waitFor(() => expect(atRelay()).toEqual([['Plan', 'one']]))
})

test('what had no answer twice leaves as soon as the link is back', async () => {
  const { notebook, order } = await openNotebook()
  order('hinder', { request: 'POST /app/notebook', times: 2 })
  await write(notebook, 'Plan', 'one')
  // Uses up the second lost answer, after which the quick try is spent and only a sign of the link
  // can help soon.
  await notebook.syncNow()
  expect(notebook.snapshot().sync.status).toBe('offline')
  order('cut')
  // Getting the link back can take longer than the second that waitFor grants by default.
  await vi.waitFor(() => expect(notebook.snapshot().sync).toEqual({ status: 'synced' }), 10_000)
})

test('a line that is back in the middle of a run, or needs a moment, leaves nothing waiting', async () => {
  const clock = new ManualClock()
  const line = new Listeners()
  // Holds the reject function of each request, in the order of asking, so the test decides when
  // one fails.
  const asked: ((silence: NotebookFailure) => void)[] = []
  const notebook = new Notebook(JSON.stringify([randomId(), 'wss://relay.example.org']), {
    request: () => new Promise((_, fail) => asked.push(fail)),
    onChanged: () => () => {},
    isSignedIn: () => true,
    clock,
    onLineBack: line.add,
  })
  // With a note waiting, each run asks twice: run 1 makes requests 1 and 2, run 2 makes 3 and 4.
  const failRun = async (run: number) => {
    // The change, then what others have written.
    for (const request of [2 * run - 1, 2 * run]) {
      await vi.waitFor(() => expect(asked).toHaveLength(request))
      asked.at(-1)!(new NotebookFailure('请求超时'))
    }
  }
  await write(notebook, 'Plan', 'one')
  await failRun(1)
  // The single timer is the next try. Advancing the clock before it is set would pass it by.
  await vi.waitFor(() => expect(clock.pending).toBe(1))
  await clock.advance(2000)
  await vi.waitFor(() => expect(asked).toHaveLength(3))
  // Falls into run 2, whose request 3 is still open. The signal can't start a run at once, but it
  // must not be lost.
  line.tell()
  await failRun(2)
  // Run 3 begins without any move of the clock: it is owed to the signal.
  await failRun(3)
  await vi.waitFor(() => expect(clock.pending).toBe(1))
  await clock.advance(2000)
  // Request 7 is the first of run 4. It comes after two seconds although several runs have failed,
  // since the signal makes the short wait available again.
  await vi.waitFor(() => expect(asked).toHaveLength(7))
})

test('a network that needs a moment is soon tried again for whoever looks, too', async () => {
  // With listeners of others behind it, Node also tells those that are added meanwhile; browsers don't.
  vi.stubGlobal('window', new EventTarget())
  const clock = new ManualClock()
  const request = vi.fn<NotebookRequest>(async () => {
    throw new NotebookFailure('请求超时')
  })
  const notebook = new Notebook(JSON.stringify([randomId(), 'wss://relay.example.org']), {
    request,
    onChanged: () => () => {},
    isSignedIn: () => true,
    clock,
    // Uses the real onLineBack with a link that never reports, so the window's "online" event is
    // the only signal left.
    onLineBack: (listener) => onLineBack({ onLinkRestored: () => () => {} }, listener),
  })
  open.push(notebook.subscribe(() => {}))
  const asked = async (times: number) => {
    await vi.waitFor(() => expect(request).toHaveBeenCalledTimes(times))
    // The timer has to exist before the clock is moved, as a run sets it only after its failure.
    // Nothing waits to be sent here, so each run makes just one request.
    await vi.waitFor(() => expect(clock.pending).toBe(1))
  }
  await asked(1)
  await clock.advance(2000)
  await asked(2)
  window.dispatchEvent(new Event('online'))
  // Asked at once, by the event and not by the clock.
  await asked(3)
  await clock.advance(2000)
  // The short wait holds again after the event, even though three tries have failed.
  await asked(4)
})

test('what was written while one region led is sent although another one leads at the next start', async () => {
  const account = phone.newAccount()
  // Offline, so the note stays behind in the notebook of the region that leads now.
  vi.stubGlobal('navigator', { onLine: false })
  const left = notebookOf(await phone.signIn(account))!
  await write(left, 'Plan', 'one')
  vi.stubGlobal('navigator', { onLine: true })
  const ctl = await phone.signIn(account)
  // Another leading region gives another scope, so the notebook opened below isn't the one that
  // holds the note.
  ctl.setPrimary('intl')
  // Sends what the former notebook still holds; the new one then learns of it from the relay.
  await resumeNotes(ctl)
  const notebook = notebookOf(ctl)!
  expect(notebook.scope).not.toBe(left.scope)
  expect(notebook.auth()).toEqual(ctl.httpAuth())
  open.push(notebook.subscribe(() => {}))
  await vi.waitFor(() => expect(shown(notebook)).toEqual([['Plan', 'one']]))
  // The entry for unsent notes has to go once nothing waits any more.
  await vi.waitFor(() => expect(localStorage.getItem(unsentNotebooksKey(account.username!))).toBeNull())
})

test('as long as one region lacks a note, no other says that all is in step', async () => {
  const { account, notebook: left, order } = await openNotebook()
  order('refuse-note', { title: 'Plan' })
  const { note } = await write(left, 'Plan', 'one')
  await left.syncNow()
  const ctl = await phone.signIn(account)
  ctl.setPrimary('intl')
  const notebook = notebookOf(ctl)!
  await notebook.syncNow()
  // This notebook is empty and has nothing to send itself. It is pending only on account of the
  // note left in the other region.
  expect(notebook.snapshot()).toMatchObject({ notes: [], sync: { status: 'pending' } })
  // With the refused note gone, nothing is missing anywhere.
  await left.remove(note)
  await notebook.syncNow()
  expect(notebook.snapshot().sync).toEqual({ status: 'synced' })
})

test('an account that was deleted leaves no note behind', async () => {
  const { notebook, account } = await openNotebook()
  await write(notebook, 'Plan', 'one')
  const other = await openNotebook()
  await write(other.notebook, 'Plan', 'two')
  // Offline, so that the runs below can't fetch the deleted notes from the relay again.
  vi.stubGlobal('navigator', { onLine: false })
  await forgetNotebook({ account: '', username: account.username! })
  await Promise.all([notebook, other.notebook].map((notebook) => notebook.syncNow()))
  vi.stubGlobal('navigator', { onLine: true })
  // The second account is the counter-check: its note must still be there.
  expect([notebook, other.notebook].map((notebook) => notebook.snapshot().notes.length)).toEqual([0, 1])
})

test('folders take their notes along', async () => {
  const { notebook } = await openNotebook()
  const folders = () => notebook.snapshot().notes.map((note) => pageOf(note)?.folder)
  // "ab" begins with the same letter as "a" but doesn't lie in it, so it has to stay where it is.
  for (const folder of ['a', 'a/x', 'ab'])
    await notebook.save({ id: `in ${folder}`, base: undefined, content: contentOf(folder, '', { folder }) })
  await notebook.createFolder(' a / y')
  // "a/x" becomes "b/c/x" and "a/y" becomes "b/c/y": only the leading part is replaced.
  await notebook.renameFolder('a', 'b/c')
  expect([folders(), notebook.snapshot().folders]).toEqual([
    ['b/c', 'b/c/x', 'ab'],
    ['b/c', 'b/c/y'],
  ])
  // Nothing is left of this name once slashes and spaces are gone, so the call changes nothing.
  await notebook.renameFolder('b/c', ' / ')
  await notebook.removeFolder('b/c')
  // The notes of the removed folder and of its subfolder both move up to "b", the parent. "b"
  // itself was never created, so the list of folders is empty.
  expect([folders(), notebook.snapshot().folders]).toEqual([['b', 'b', 'ab'], []])
})

test('a note that the first app has sent without an answer can be deleted', async () => {
  const { notebook, account, atRelay } = await openNotebook()
  const { note } = await write(notebook, 'Old', 'one')
  await synced(notebook)
  open.pop()?.()
  const database = await openDB('tovra-personal-notebook', 1)
  await database.delete('accounts', IDBKeyRange.bound([notebook.scope], [notebook.scope, []]))
  // Puts back the note as save returned it, before the relay had answered. The phone thus takes it
  // for unsent, while the relay has it.
  await database.put('accounts', { notes: [note], cursor: 0, folders: [] }, notebook.scope)
  database.close()
  vi.stubGlobal('navigator', { onLine: false })
  const next = notebookOf(await phone.signIn(account))!
  await next.syncNow()
  // Removed as if it had never left, so merely forgetting it on the phone would let it come back
  // from the relay.
  await next.remove(next.stored(note.id)!)
  vi.stubGlobal('navigator', { onLine: true })
  // Runs again until both sides are empty, as one run needn't be enough.
  await vi.waitFor(async () => {
    await next.syncNow()
    expect([atRelay(), shown(next)]).toEqual([[], []])
  })
})

test('a notebook that an earlier app has left in one piece is read and goes on', async () => {
  const ctl = await phone.signIn()
  const notebook = notebookOf(ctl)!
  const note = { id: 'old', version: 0, updated: 5, mutation: 'm', content: contentOf('Old', 'one') }
  const database = await openDB('tovra-personal-notebook', 1, {
    // Run alone, this test comes before the notebook has created its store. After others the
    // database exists in this version, and idb doesn't call upgrade.
    upgrade: (database) => void database.createObjectStore('accounts'),
  })
  await database.put('accounts', { notes: [note], cursor: 0, folders: ['a'] }, notebook.scope)
  database.close()
  await notebook.syncNow()
  expect(notebook.snapshot()).toMatchObject({ folders: ['a'], sync: { status: 'synced' } })
  expect(shown(notebook)).toEqual([['Old', 'one']])
  // Writes on top of the note that was taken over, to show that it can be changed and sent like
  // any other.
  await write(notebook, 'Old', 'two', 'old')
  await synced(notebook)
  expect(shown(notebook)).toEqual([['Old', 'two']])
})
