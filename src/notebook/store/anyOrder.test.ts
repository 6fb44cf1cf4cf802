/*
 * Runs random mixes of writing, locking, deleting, restarting and syncing against a simulated
 * relay whose line loses and delays messages, then mends the line and checks where the notes
 * ended. One kind of play follows a single note on one phone, the other two phones that share a
 * relay. Seeded dice choose both the steps and the line's faults. The line logs what left the
 * phone and what the relay took, and the closing checks search these logs.
 */
import 'fake-indexeddb/auto'
import { openDB } from 'idb'
import { beforeAll, expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { randomId } from '#platform/randomId.ts'
import { Decline } from '../../../sandbox/core/endpoint.ts'
import { type Change, Notes } from '../../../sandbox/services/notebook/notes.ts'
import { type NotebookNote, type NoteContent, newNotebookPage, pageOf } from '../notes/note.ts'
import { isCopyOf } from './changes.ts'
import { Notebook } from './Notebook.ts'
import { NotebookFailure, type NotebookRequest } from './notebookRequest.ts'

beforeAll(() => {
  vi.stubGlobal('navigator', { onLine: true })
  vi.stubGlobal('window', new EventTarget())
  const kept = memoryKeyValue()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: kept.set,
    removeItem: kept.remove,
  })
})

/** The same numbers for the same seed. */
function dice(seed: number) {
  // Seed 0 starts with state 0, and only the added constant gets it moving: the next state is
  // 3266489917, shifted by 8 that is 12759726, so a first roll(6) gives 0.
  let state = seed * 2654435761
  return (sides: number) => {
    state = (Math.imul(state ^ (state >>> 15), 2246822519) + 3266489917) >>> 0
    return (state >>> 8) % sides
  }
}

/** A relay behind a line that loses requests and answers, and on which some arrive long after they were given up. */
class BadLine {
  /** What left the phone. */
  readonly sent: string[] = []
  /** What the relay has taken, from whichever device. */
  readonly taken: string[] = []
  isBad = true
  #late: Change[] = []

  constructor(
    private readonly roll: (sides: number) => number,
    readonly relay = new Notes(),
  ) {}

  ask: NotebookRequest = async (method, path, body, signal) => {
    // 0 loses the request, 1 loses it for now but keeps it for arriveLate, 2 delivers it and loses
    // the answer, 3 to 5 let it through. A GET fails at 0 alone. A mended line has 5, so none of
    // these faults occurs.
    const luck = this.isBad ? this.roll(6) : 5
    const silence = new NotebookFailure('请求超时')
    if (method === 'GET') {
      if (luck === 0) throw silence
      return this.relay.since(Number(/since=(\d+)/.exec(path)![1]), 50)
    }
    const change = body as Change
    this.sent.push(JSON.stringify(change))
    if (luck === 1) this.#late.push(change)
    if (luck < 2) throw silence
    // The wait of 0 to 5 ms lets other requests overtake this one, or the caller give up before
    // the relay takes it.
    if (this.isBad) await new Promise((resolve) => setTimeout(resolve, this.roll(6)))
    const reply = this.#deliver(change)
    if (luck === 2 || signal?.aborted) throw silence
    return reply
  }

  arriveLate() {
    for (const change of this.#late.splice(0)) this.#deliver(change)
  }

  #deliver(change: Change): Record<string, unknown> {
    try {
      const { receipt } = this.relay.change(change, Date.now())
      this.taken.push(JSON.stringify(change))
      return receipt
    } catch (failure) {
      // A refusal is an answer too and goes back as a record with its error. It isn't logged as
      // taken, since the throw comes before the push.
      if (!(failure instanceof Decline)) throw failure
      return { error: failure.message, ...failure.more }
    }
  }
}

const plain = (markdown: string): NoteContent => ({
  document: { page: { ...newNotebookPage('Diary', 'f'), markdown }, history: [] },
})
/**
 * Base64 has no hyphen, so a search for 'own-' finds plain text alone, and atob can still read the
 * text back.
 */
const sealed = (text: string): NoteContent => ({ cipher: { salt: 'salt', iv: 'iv', data: btoa(text) } })

/** An app whose notebook can be ended at any moment, with whatever is on its way. */
function startApp(scope: string, line: BadLine) {
  const app = { isOver: false, notebook: undefined as unknown as Notebook }
  app.notebook = new Notebook(scope, {
    request: (...question) => (app.isOver ? new Promise(() => {}) : line.ask(...question)),
    onChanged: () => () => {},
    // Without a signed-in user the notebook sets no timer for its next run, so only the steps of a
    // play start one.
    isSignedIn: () => false,
  })
  return app
}

async function restart(app: ReturnType<typeof startApp>, line: BadLine) {
  app.isOver = true
  const next = startApp(app.notebook.scope, line)
  void next.notebook.syncNow()
  // The snapshot counts as loaded before the run asks the relay, so this wait doesn't depend on
  // the bad line.
  await vi.waitFor(() => expect(next.notebook.snapshot().loaded).toBe(true))
  return next
}

const newScope = () => JSON.stringify([randomId(), 'wss://relay.example.org'])

/** All that the phone's database holds of a notebook's notes. */
async function onPhone(scope: string) {
  const database = await openDB('tovra-personal-notebook', 1)
  // In IndexedDB arrays sort after numbers, so the range takes in each key [scope, number], but
  // not the head stored under the bare scope.
  const all = JSON.stringify(await database.getAll('accounts', IDBKeyRange.bound([scope], [scope, []])))
  database.close()
  return all
}

/** Somebody writes a diary, locks it or throws it away, while the line is bad and the app is ended again and again. */
async function play(seed: number, hasOthers: boolean) {
  const roll = dice(seed)
  const line = new BadLine(roll)
  const scope = newScope()
  let run = startApp(scope, line)
  let mine: NotebookNote | undefined
  let [last, texts, hidden] = ['', 0, 0]
  let state = 'plain' as 'deleted' | 'locked' | 'plain'

  // Prefers a live note that counts as a copy of the last saved one, as a conflict can move the
  // text to another id; otherwise takes the stored one, even if it is deleted.
  const note = () => {
    const { notebook } = run
    return notebook.snapshot().notes.find((other) => isCopyOf(other, mine)) ?? notebook.stored(mine!.id)
  }
  const write = async () => {
    const base = mine && note()
    if (base?.content.cipher) state = 'locked'
    last = `own-${++texts}.`
    const content = state === 'locked' ? sealed(last) : plain(last)
    mine = (await run.notebook.save({ id: base?.id ?? 'diary', base, content })).note
  }
  const actions = [
    write,
    write,
    async () => {
      state = 'locked'
      await write()
      // Marks the place in the log from which no own text may leave unlocked: with 3 entries so
      // far, the end checks from index 3 on.
      hidden = line.sent.length
      if (!hasOthers) expect(await onPhone(scope)).not.toContain('own-')
    },
    async () => {
      const seen = note()
      if (!seen || roll(2)) return
      await run.notebook.remove(seen)
      state = 'deleted'
      hidden = line.sent.length
    },
    async () => {
      run = await restart(run, line)
    },
    () => run.notebook.syncNow(),
    () => new Promise((resolve) => setTimeout(resolve, roll(10))),
    async () => line.arriveLate(),
    async () => {
      const [row] = line.relay.current()
      if (!hasOthers || !row) return
      // One time in three the other device deletes the note. Its change goes straight to the
      // relay, past the line, so neither log records it.
      const content = roll(3) ? { ...row.content!, title: 'Theirs', body: `theirs-${++texts}.` } : null
      line.relay.change(
        { id: row.id, baseRevision: row.revision, mutationId: randomId(), content },
        Date.now(),
      )
    },
  ]
  await write()
  for (let step = 0; step < 12; step++) {
    // After a deletion 4 + roll(4) gives 4 to 7: restart, sync, wait or late arrivals. No step
    // writes the note again, which the expected count of 0 relies on.
    if (state === 'deleted') await actions[4 + roll(4)]!()
    else await actions[roll(actions.length)]!()
  }
  line.isBad = false
  line.arriveLate()
  await vi.waitFor(async () => {
    await run.notebook.syncNow()
    expect(run.notebook.snapshot().sync).toEqual({ status: 'synced' })
  })
  const atRelay = line.relay.current().map(({ id, revision }) => [id, revision])
  const here = run.notebook.snapshot().notes.map(({ id, version }) => [id, version])
  expect(here.sort()).toEqual(atRelay.sort())
  if (state !== 'plain') expect(line.sent.slice(hidden).join()).not.toContain('own-')
  if (!hasOthers) expect(atRelay).toHaveLength(state === 'deleted' ? 0 : 1)
  // Sealed text is looked for as it is sent, URL-encoded: 'own-12.' becomes base64 that ends in
  // '==', which turns into '%3D%3D'. The log of taken changes is searched, not the final notes,
  // since another device may have overwritten the text.
  const expected = state === 'locked' ? encodeURIComponent(btoa(last)) : last
  if (state !== 'deleted') expect(line.taken.join()).toContain(expected)
}

test.each([
  ['alone', false],
  ['with another device', true],
])(
  'a diary on a bad line, %s: what is locked or deleted is never sent and never comes back, and no text is lost',
  async (_, hasOthers) => {
    const plays = Array.from({ length: 40 }, (_, seed) =>
      play(seed, hasOthers).catch((error: Error) => {
        error.message = `Play ${seed}: ${error.message}`
        throw error
      }),
    )
    await Promise.all(plays)
  },
)

const textOf = ({ content }: NotebookNote) =>
  content.cipher ? atob(content.cipher.data) : content.document!.page.markdown

/** Two phones of one person, on bad lines, write, move, lock and delete the same notes. */
async function playTwo(seed: number) {
  const roll = dice(seed)
  const relay = new Notes()
  const phones = ['a', 'b'].map((name) => {
    const line = new BadLine(roll, relay)
    return { name, line, app: startApp(newScope(), line), hidden: new Map<string, number>() }
  })
  /** What somebody wrote last, over what they saw. */
  const last = new Set<string>()
  const moved = new Set<string>()
  let texts = 0

  for (let step = 0; step < 30; step++) {
    const phone = phones[roll(2)]!
    const { line, hidden } = phone
    const { notebook } = phone.app
    const notes = notebook.snapshot().notes
    // The roll may hit one past the end: with 2 notes, 0 and 1 choose one and 2 gives undefined,
    // so saving makes a new note and removing does nothing.
    const base = notes[roll(notes.length + 1)]
    const hide = (note: NotebookNote) => {
      if (note.content.document && textOf(note)) hidden.set(textOf(note), line.sent.length)
    }
    const save = async (isLocked: boolean) => {
      const text = `${phone.name}-${++texts}.`
      const edit = { id: base?.id ?? randomId(), base, content: isLocked ? sealed(text) : plain(text) }
      // The edit is ready 0 to 3 ms after its turn comes, so a sync can change the note after base
      // was seen.
      await notebook.save(async () => {
        await new Promise((resolve) => setTimeout(resolve, roll(4)))
        return edit
      })
      // Only the text that was seen is replaced; what the other phone wrote unseen stays in the
      // set and must survive.
      if (base) last.delete(textOf(base))
      last.add(text)
    }
    const actions = [
      () => save(base?.content.cipher !== undefined),
      () => save(base?.content.cipher !== undefined),
      async () => {
        await save(true)
        if (base) hide(base)
      },
      async () => {
        if (!base) return
        await notebook.remove(base)
        last.delete(textOf(base))
        hide(base)
      },
      async () => {
        const [from, to] = roll(2) ? ['f', 'g'] : ['g', 'f']
        await notebook.renameFolder(from!, to!)
        // Renaming sends the notes' content anew, so texts in the target folder are exempt from
        // the checks for old or hidden text.
        for (const note of notebook.snapshot().notes) if (pageOf(note)?.folder === to) moved.add(textOf(note))
      },
      async () => {
        phone.app = await restart(phone.app, line)
      },
      () => notebook.syncNow(),
      () => new Promise((resolve) => setTimeout(resolve, roll(10))),
      async () => line.arriveLate(),
    ]
    await actions[roll(actions.length)]!()
  }
  for (const { line } of phones) {
    line.isBad = false
    line.arriveLate()
  }
  const all = () => phones.map(({ app }) => app.notebook)
  await vi.waitFor(async () => {
    // The first phone syncs before the second has sent its changes, so it may need another round
    // to hear of them.
    for (const notebook of all()) await notebook.syncNow()
    const [one, other] = all().map(({ snapshot }) =>
      snapshot()
        .notes.map((note) => `${note.id} ${note.version} ${textOf(note)}`)
        .sort(),
    )
    expect(one).toEqual(other)
    expect(one).toHaveLength(relay.current().length)
  })
  // Whoever moves a note sends what the other phone has written there meanwhile.
  for (const { line, name } of phones)
    for (const text of line.taken.join().match(/[ab]-\d+\./g) ?? [])
      if (!text.startsWith(name)) moved.add(text)
  const left = all()[0]!.snapshot().notes.map(textOf)
  expect(left).toEqual(expect.arrayContaining([...last]))
  expect(left.filter((text) => !last.has(text) && !moved.has(text))).toEqual([])
  for (const { line, hidden } of phones)
    for (const [text, since] of hidden)
      if (!moved.has(text)) expect(line.sent.slice(since).join()).not.toContain(text)
}

test('two phones on bad lines end with the same notes: the last words of both, and nothing that was locked or deleted', async () => {
  await Promise.all(
    Array.from({ length: 60 }, (_, seed) =>
      playTwo(seed).catch((error: Error) => {
        error.message = `Play ${seed}: ${error.message}`
        throw error
      }),
    ),
  )
})
