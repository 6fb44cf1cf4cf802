import { isRecord, readRows } from '#shared/records.ts'
import type { NotebookNote } from '../notes/note.ts'
import { noteFromServer, readServerRow } from '../notes/serverNote.ts'
import { applyServerNote, yieldToServer } from './conflicts.ts'
import type { NotebookCopy } from './NotebookCopy.ts'
import { isFinal, isSilence, type NotebookRequest, revisionConflict } from './notebookRequest.ts'
import { acceptPush, beginPush, isWithdrawn, type Outcome, type Push, refusePush } from './pushes.ts'

const path = '/app/notebook'
const pullLimit = 50
const revisionLimit = 30
/** So many requests without an answer in a row mean that there is no way to the relay. */
const mostSilences = 2

/** What the runs of one start have read that the next start is to read again. */
export interface Pulled {
  /** How far they came. */
  cursor: number
  /** Rows that nobody can read, until another one takes their place. */
  unreadable: Set<string>
}

interface SyncRun {
  notebook: NotebookCopy
  request: NotebookRequest
  /** Changes that the relay won't take, with what it said. */
  refused: Map<string, unknown>
  pulled: Pulled
  /** A text of this device became a note of its own. */
  onConflict: (push: Push) => void
}

/** Sends each change and reads those of others. One note that can't be sent stops nothing else; the run fails at its end. */
export async function syncNotebook(run: SyncRun) {
  const failures = await pushAll(run)
  await pullAll(run).catch((failure: unknown) => failures.push(failure))
  if (failures.length > 0) throw failures[0]
}

async function pushAll(run: SyncRun) {
  const { notebook, refused } = run
  const failures: unknown[] = []
  const tried = new Set<string>()
  let silences = 0
  for (let note = nextPending(notebook, tried); note; note = nextPending(notebook, tried)) {
    tried.add(note.id)
    try {
      if (refused.has(note.mutation!)) throw refused.get(note.mutation!)
      await pushNote(run, note.id)
      silences = 0
    } catch (failure) {
      failures.push(failure)
      if (isSilence(failure) && ++silences === mostSilences) break
    }
  }
  return failures
}

/** Those that have had no answer yet come last, lest one that never gets any holds up the others. */
function nextPending({ notes }: NotebookCopy, tried: ReadonlySet<string>) {
  let unanswered: NotebookNote | undefined
  for (const note of notes.values()) {
    if (!note.mutation || tried.has(note.id)) continue
    if (!note.sent && !note.unanswered) return note
    unanswered ??= note
  }
  return unanswered
}

async function pushNote(run: SyncRun, id: string) {
  for (let outcome: Outcome = 'again'; outcome === 'again'; ) {
    const push = await run.notebook.change((edit) => beginPush(edit, id))
    if (!push) return
    outcome = await send(run, push)
    if (outcome === 'copied') run.onConflict(push)
  }
}

async function send({ notebook, request, refused }: SyncRun, push: Push): Promise<Outcome> {
  const { id, version, mutation, content } = push
  const withdrawal = new AbortController()
  const stopWatching = notebook.onChange(() => {
    if (isWithdrawn(push, notebook.notes.get(id))) withdrawal.abort()
  })
  try {
    const change = { id, baseRevision: version, mutationId: mutation, content }
    const reply = await request('POST', path, change, withdrawal.signal)
    if (reply.error === revisionConflict) {
      const current = readServerRow(reply.current)
      if (reply.current && !current) throw unreadableNote()
      return await notebook.change((edit) => yieldToServer(edit, push, current))
    }
    if (reply.id !== id || Number(reply.revision) !== version + 1) throw new Error('无效的笔记保存回执')
    return await notebook.change((edit) => acceptPush(edit, push, version + 1))
  } catch (failure) {
    if (withdrawal.signal.aborted && isSilence(failure)) return 'again'
    if (isFinal(failure)) {
      await notebook.change((edit) => refusePush(edit, push))
      refused.set(mutation, failure)
    }
    throw failure
  } finally {
    stopWatching()
  }
}

const unreadableNote = () => new Error('有一篇笔记读不出来')

/**
 * A row that can't be dealt with yet holds up no other, but the next run begins with it again; with one that can't be
 * read the next start does, for by then the app may know how.
 */
async function pullAll({ notebook, pulled, request }: SyncRun) {
  const { unreadable } = pulled
  let isComplete = true
  let since = unreadable.size > 0 ? Math.max(notebook.cursor, pulled.cursor) : notebook.cursor
  for (let hasMore = true; hasMore; ) {
    const reply = await request('GET', `${path}?since=${since}&limit=${pullLimit}`)
    const next = Number(reply.sync_version)
    hasMore = Boolean(reply.hasMore)
    const isForward = Number.isSafeInteger(next) && next >= since && !(hasMore && next === since)
    if (!Array.isArray(reply.changes) || !isForward) throw new Error('无效的笔记同步游标')
    const rows = readRows(reply.changes, readServerRow)
    for (const { id } of rows) unreadable.delete(id)
    for (const [at, row] of reply.changes.entries())
      if (!readServerRow(row)) unreadable.add(isRecord(row) ? String(row.id) : `${since} ${at}`)
    // A region that is in use for the first time has no earlier pages; the phone may have them from another one.
    const fresh = rows.flatMap(({ content, id }) => (content && !notebook.notes.has(id) ? id : []))
    const beside = fresh.length > 0 ? await notebook.beside(fresh) : new Map<string, NotebookNote>()
    if (rows.length > 0 || next !== since)
      isComplete = await notebook.change((edit) => {
        const isDone = rows.map((row) => applyServerNote(edit, row, beside.get(row.id))).every(Boolean)
        if (isComplete && isDone && unreadable.size === 0) edit.cursor = Math.max(edit.cursor, next)
        return isComplete && isDone
      })
    if (isComplete) pulled.cursor = next
    since = next
  }
  if (unreadable.size > 0) throw unreadableNote()
}

/** Earlier texts of a note as the relay has them, and the revision to go on from: 0 after the last. */
export async function loadNoteRevisions(
  request: NotebookRequest,
  { id, version }: Pick<NotebookNote, 'id' | 'version'>,
  before = version,
) {
  const reply = await request(
    'GET',
    `${path}/${encodeURIComponent(id)}/revisions?before=${before}&limit=${revisionLimit}`,
  )
  if (!Array.isArray(reply.revisions)) throw new Error('无效的笔记历史记录')
  const revisions = readRows(reply.revisions, readServerRow)
  const last = revisions.at(-1)?.revision ?? 0
  return {
    rows: revisions.flatMap((row) => noteFromServer(row) ?? []),
    next: reply.hasMore && last < before ? last : 0,
  }
}
