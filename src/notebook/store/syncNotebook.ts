import { readRows } from '#shared/records.ts'
import type { NotebookNote } from '../notes/note.ts'
import { noteFromServer, readServerRow } from '../notes/serverNote.ts'
import type { NotebookCopy } from './NotebookCopy.ts'
import { isFinal, isSilence, type NotebookRequest, revisionConflict } from './notebookRequest.ts'
import { acceptPush, applyServerNote, beginPush, refusePush, yieldToServer } from './pushes.ts'

const path = '/app/notebook'
const pullLimit = 50
const revisionLimit = 30
/** So many requests without an answer in a row mean that there is no way to the relay. */
const mostSilences = 2

interface SyncRun {
  notebook: NotebookCopy
  request: NotebookRequest
  /** Changes that the relay won't take, with what it said. */
  refused: Map<string, unknown>
  /** A text of this device became a note of its own. */
  onConflict: () => void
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
  const { notebook, request, refused, onConflict } = run
  for (let isLast = false; !isLast; ) {
    const push = await notebook.change((edit) => beginPush(edit, id))
    if (!push) return
    const { version, mutation, content } = push
    isLast = !notebook.notes.get(id)?.unanswered
    try {
      const change = { id, baseRevision: version, mutationId: mutation, content }
      const reply = await request('POST', path, change)
      if (reply.error === revisionConflict) {
        const current = readServerRow(reply.current)
        if (await notebook.change((edit) => yieldToServer(edit, push, current))) onConflict()
        return
      }
      if (reply.id !== id || Number(reply.revision) !== version + 1) throw new Error('无效的笔记保存回执')
      await notebook.change((edit) => acceptPush(edit, push, version + 1))
    } catch (failure) {
      if (!isFinal(failure)) throw failure
      await notebook.change((edit) => refusePush(edit, push))
      if (!isLast) continue
      refused.set(mutation, failure)
      throw failure
    }
  }
}

async function pullAll({ notebook, request }: SyncRun) {
  for (let hasMore = true; hasMore; ) {
    const since = notebook.cursor
    const reply = await request('GET', `${path}?since=${since}&limit=${pullLimit}`)
    const next = Number(reply.sync_version)
    hasMore = Boolean(reply.hasMore)
    const isForward = Number.isSafeInteger(next) && next >= since && !(hasMore && next === since)
    if (!Array.isArray(reply.changes) || !isForward) throw new Error('无效的笔记同步游标')
    const rows = readRows(reply.changes, readServerRow)
    if (rows.length === 0 && next === since) return
    await notebook.change((edit) => {
      for (const row of rows) applyServerNote(edit, row)
      edit.cursor = Math.max(edit.cursor, next)
    })
  }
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
