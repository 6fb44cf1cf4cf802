import 'fake-indexeddb/auto'
import { openDB } from 'idb'
import { beforeAll, expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { randomId } from '#platform/randomId.ts'
import { Decline } from '../../../sandbox/core/endpoint.ts'
import { type Change, Notes } from '../../../sandbox/services/notebook/notes.ts'
import { type NotebookNote, type NoteContent, newNotebookPage } from '../notes/note.ts'
import { isCopyOf } from './changes.ts'
import { Notebook } from './Notebook.ts'
import { NotebookFailure, type NotebookRequest } from './notebookRequest.ts'

beforeAll(() => {
  vi.stubGlobal('navigator', { onLine: true })
  const kept = memoryKeyValue()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: kept.set,
    removeItem: kept.remove,
  })
})

/** The same numbers for the same seed. */
function dice(seed: number) {
  let state = seed * 2654435761
  return (sides: number) => {
    state = (Math.imul(state ^ (state >>> 15), 2246822519) + 3266489917) >>> 0
    return (state >>> 8) % sides
  }
}

/** A relay behind a line that loses requests and answers, and on which some arrive long after they were given up. */
class BadLine {
  readonly relay = new Notes()
  /** What left the phone. */
  readonly sent: string[] = []
  /** What the relay has taken, from whichever device. */
  readonly taken: string[] = []
  isBad = true
  #late: Change[] = []

  constructor(private readonly roll: (sides: number) => number) {}

  ask: NotebookRequest = async (method, path, body, signal) => {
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
      if (!(failure instanceof Decline)) throw failure
      return { error: failure.message, ...failure.more }
    }
  }
}

const plain = (markdown: string): NoteContent => ({
  document: { page: { ...newNotebookPage('Diary'), markdown }, history: [] },
})
const sealed = (text: string): NoteContent => ({ cipher: { salt: 'salt', iv: 'iv', data: btoa(text) } })

/** All that the phone's database holds of a notebook's notes. */
async function onPhone(scope: string) {
  const database = await openDB('tovra-personal-notebook', 1)
  const all = JSON.stringify(await database.getAll('accounts', IDBKeyRange.bound([scope], [scope, []])))
  database.close()
  return all
}

/** Somebody writes a diary, locks it or throws it away, while the line is bad and the app is ended again and again. */
async function play(seed: number, hasOthers: boolean) {
  const roll = dice(seed)
  const line = new BadLine(roll)
  const scope = JSON.stringify([randomId(), 'wss://relay.example.org'])
  const start = () => {
    const run = { isOver: false, notebook: undefined as unknown as Notebook }
    run.notebook = new Notebook(scope, {
      request: (...question) => (run.isOver ? new Promise(() => {}) : line.ask(...question)),
      onChanged: () => () => {},
      isSignedIn: () => false,
    })
    return run
  }
  let run = start()
  let mine: NotebookNote | undefined
  let [last, texts, hidden] = ['', 0, 0]
  let state = 'plain' as 'deleted' | 'locked' | 'plain'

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
      run.isOver = true
      run = start()
      void run.notebook.syncNow()
      await vi.waitFor(() => expect(run.notebook.snapshot().loaded).toBe(true), 5000)
    },
    () => run.notebook.syncNow(),
    () => new Promise((resolve) => setTimeout(resolve, roll(10))),
    async () => line.arriveLate(),
    async () => {
      const [row] = line.relay.current()
      if (!hasOthers || !row) return
      const content = roll(3) ? { ...row.content!, title: 'Theirs', body: `theirs-${++texts}.` } : null
      line.relay.change(
        { id: row.id, baseRevision: row.revision, mutationId: randomId(), content },
        Date.now(),
      )
    },
  ]
  await write()
  for (let step = 0; step < 12; step++) {
    if (state === 'deleted') await actions[4 + roll(4)]!()
    else await actions[roll(actions.length)]!()
  }
  line.isBad = false
  line.arriveLate()
  await vi.waitFor(async () => {
    await run.notebook.syncNow()
    expect(run.notebook.snapshot().sync).toEqual({ status: 'synced' })
  }, 5000)
  const atRelay = line.relay.current().map(({ id, revision }) => [id, revision])
  const here = run.notebook.snapshot().notes.map(({ id, version }) => [id, version])
  expect(here.sort()).toEqual(atRelay.sort())
  if (state !== 'plain') expect(line.sent.slice(hidden).join()).not.toContain('own-')
  if (!hasOthers) expect(atRelay).toHaveLength(state === 'deleted' ? 0 : 1)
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
  20_000,
)
