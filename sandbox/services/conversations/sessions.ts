/*
 * Serves conversations as lists, windows of messages and archive pages, and makes changes to a
 * conversation as a whole, such as its title, its pin or its removal. Reads take sessions from the
 * assistant and shape them with `rowOf` for a list or `describe` for a single one, while helpers
 * from the assistant cut the messages. Changes to title, pin and topic are made on the session
 * object first and then announced with `changed`. Most methods refuse an unknown id through
 * `sessionOf`, but `sessions.get` answers null and `sessions.delete` does nothing.
 */
import { assistantOf } from '../../assistant/assistantOf.ts'
import { listChanges } from '../../assistant/listSync.ts'
import { lastText, turnsOf } from '../../assistant/outline.ts'
import { mainSessionId, type Session } from '../../assistant/session.ts'
import { suggestionContext } from '../../assistant/suggestionContext.ts'
import { type Cursor, changesSince, deliberationsOf, pageBefore, tailOf } from '../../assistant/window.ts'
import type { Computer } from '../../computer/computer.ts'
import { filesOf } from '../../computer/files.ts'
import { type Methods, Refusal, world } from '../../computer/method.ts'
import {
  count,
  flag,
  listOf,
  object,
  oneOf,
  optional,
  params,
  type Reader,
  record,
  ShapeError,
  text,
} from '../../core/shape.ts'
import { colleaguesOf } from '../colleagues/state.ts'
import { projectOf } from './projects.ts'

const pageSize = 200
const longestTitle = 60
/**
 * Exactly eleven digits or lower-case letters.
 */
const hash = /^[0-9a-z]{11}$/

const pair: Reader<[id: string, hash: string]> = (value, name) => {
  // Missing entries become empty strings, so a list that is too short fails the hash test below.
  // Entries after the second are ignored.
  const [id = '', known = ''] = listOf(text)(value, name)
  if (!hash.test(known)) throw new ShapeError(`${name} must be an id and its hash`)
  return [id, known]
}

/**
 * All five fields are required: `cursor` lets only a wholly empty object pass, and a half-filled
 * one throws.
 */
const fullCursor = object({ g: text, r: count, n: count, last: text, recent: text })

/** Where the phone stands; an empty object asks for everything. */
const cursor: Reader<Cursor | undefined> = (value, name) =>
  Object.keys(record(value, name)).length > 0 ? fullCursor(value, name) : undefined

const windowParams = {
  id: text,
  tail: optional(count),
  before: optional(count),
  limit: optional(count),
  ifRevision: optional(count),
  outline: optional(oneOf(true)),
  world,
}

export const sessionMethods: Methods = {
  'sessions.list': (call) => {
    const { computer } = call
    const request = params(call, {
      limit: optional(count),
      before: optional(count),
      query: optional(text),
      colleagues: optional(oneOf('only')),
      listSync: optional(object({ known: listOf(pair) })),
      world,
    })
    // `before` is exclusive: 5000 lets a session updated at 4999 through, but not one updated at
    // 5000. The default of infinity lets all pass.
    const { limit = pageSize, before = Number.POSITIVE_INFINITY, query, listSync } = request
    // Conversations with colleagues and the others never share a list: `colleagues: 'only'` gives
    // the first kind, leaving it out gives the second. Rows are built before the query is applied,
    // because it searches the row's `cwd`, which may come from a project.
    const rows = assistantOf(computer)
      .sessions.filter((session) => session.world === (request.world ?? 'code'))
      .filter(({ colleagueId }) => Boolean(colleagueId) === (request.colleagues === 'only'))
      .filter(({ updatedAt }) => updatedAt < before)
      .map((session) => rowOf(computer, session))
      .sort((a, b) => b.updatedAt - a.updatedAt)
    // Returns before `query` and `listSync` are looked at, so an old computer gives plain rows
    // whatever was asked.
    if (computer.old) return rows.slice(0, limit)
    // Filtered before the cut, so `limit` counts matches and not the rows searched.
    if (query) return { queryApplied: true, sessions: rows.filter(matches(query)).slice(0, limit) }
    const page = rows.slice(0, limit)
    return listSync ? { listSync: listChanges(page, listSync.known) } : page
  },

  'sessions.get': (call) => {
    const { computer } = call
    // The result is dropped: on an old computer the params must first pass the shape without
    // `lean` and `sync`.
    if (computer.old) params(call, windowParams)
    const request = params(call, { ...windowParams, lean: optional(oneOf(1)), sync: optional(cursor) })
    const session = assistantOf(computer).find(request.id)
    if (!session) return null

    const { revision, messages } = session
    // Stands before the revision test, so an outline is given in full even when the caller's
    // revision is current.
    if (request.outline && !computer.old) return { revision, turns: turnsOf(messages) }
    // A missing `ifRevision` is undefined and never equals a revision. On a match the work of
    // describing and cutting is saved.
    if (request.ifRevision === revision) return { unchanged: true, revision }
    const { tail = messages.length, before, limit = pageSize } = request
    const lean = request.lean === 1
    const about = describe(computer, session)
    // `before` wins over `sync` if both are sent.
    if (before !== undefined) return { ...about, ...pageBefore(session, before, limit, lean) }
    // Tested on the raw params, because an empty `sync` object is read as undefined and
    // `request.sync` couldn't be told from one that was not sent.
    if ('sync' in call.params) return { ...about, ...changesSince(session, request.sync, tail, lean) }
    return { ...about, ...tailOf(session, tail, lean), ...deliberationsOf(session) }
  },

  'sessions.block': (call) => {
    const { id, messageId, index } = params(call, { id: text, messageId: text, index: count, world })
    const message = sessionOf(call.computer, id).messages.find((candidate) => candidate.id === messageId)
    // An unknown message and an index past its last block both give undefined, hence one refusal
    // for both.
    const block = message?.content[index]
    if (!block) throw new Refusal('没有这一块内容')
    return { block }
  },

  'sessions.archive': (call) => {
    const request = params(call, {
      id: text,
      offset: optional(count),
      before: optional(count),
      limit: count,
      outline: optional(oneOf(true)),
      carried: oneOf(1),
      world,
    })
    const { archive } = sessionOf(call.computer, request.id)
    const total = archive.length
    const { offset = 0, before = total, limit } = request
    // Without an outline the page is cut by `offset`, and each item carries its place in the whole
    // archive: at offset 40, the third item has index 42.
    if (!request.outline)
      return {
        items: archive.slice(offset, offset + limit).map((item, i) => ({ ...item, index: offset + i })),
        total,
      }
    const earlier = turnsOf(archive.slice(0, before))
    const turns = earlier.slice(-limit)
    // The page holds the last turns before `before`. If ten turns are earlier and `limit` is 4, it
    // has turns seven to ten, `hasMore` is true, and `nextBefore` is where the seventh begins, to
    // be sent as the next `before`.
    return { turns, total, nextBefore: turns[0]?.i ?? 0, hasMore: earlier.length > turns.length }
  },

  'sessions.rename': (call) => {
    const { sessionId, title } = params(call, { sessionId: text, title: text, world })
    // Counts what a reader sees as one character, so an emoji made of several code points counts
    // once. Sixty pass, sixty-one don't.
    if ([...new Intl.Segmenter().segment(title)].length > longestTitle)
      throw new ShapeError(`params.title is longer than ${longestTitle} characters`)
    const session = sessionOf(call.computer, sessionId)
    session.title = title
    const revision = session.touch()
    assistantOf(call.computer).changed(session)
    return { title, revision }
  },

  'sessions.setPinned': (call) => {
    const { sessionId, pinned } = params(call, { sessionId: text, pinned: flag, world })
    const session = sessionOf(call.computer, sessionId)
    // The time doubles as the flag: undefined means not pinned, and `rowOf` then leaves the key
    // out.
    session.pinnedAt = pinned ? call.computer.clock.now() : undefined
    assistantOf(call.computer).changed(session)
  },

  'sessions.delete': async (call) => {
    const { id } = params(call, { id: text, world })
    const assistant = assistantOf(call.computer)
    const session = assistant.find(id)
    // The main conversation is never removed here; it starts a new chat instead.
    if (session?.id === mainSessionId) await assistant.startNewChat(session)
    else if (session) assistant.remove(session)
  },

  'sessions.newTopic': (call) => {
    const { sessionId } = params(call, { sessionId: text, world })
    const session = sessionOf(call.computer, sessionId)
    // A running turn is reported in the answer and not thrown, so the caller must look at `ok`.
    if (session.run) return { ok: false, error: '还有一轮在运行，停下来再开始新话题' }
    session.startTopic()
    assistantOf(call.computer).changed(session)
    return { ok: true }
  },

  'sessions.lastTexts': (call) => {
    const { ids } = params(call, { ids: listOf(text), world })
    const sessions = assistantOf(call.computer).sessions.filter(({ id }) => ids.includes(id))
    // Unknown ids are missing from the answer, whereas a known conversation without text has an
    // empty string.
    return Object.fromEntries(sessions.map((session) => [session.id, lastText(session) ?? '']))
  },

  'sessions.mediaZip': (call) => {
    const { sessionId, path } = params(call, { sessionId: text, path: text, world })
    // Called only for its refusal when the conversation is unknown.
    sessionOf(call.computer, sessionId)
    if (!path.endsWith('.zip')) throw new Refusal('只能下载打包好的素材')
    const files = filesOf(call.computer)
    const content = files.read(path)
    return { name: files.name(path), bytes: content.length, dataBase64: content.toString('base64') }
  },

  'sessions.suggestionContext': (call) => {
    const { id, turnId } = params(call, { id: text, turnId: text, world })
    return suggestionContext(sessionOf(call.computer, id), turnId)
  },
}

function sessionOf(computer: Computer, id: string) {
  const session = assistantOf(computer).find(id)
  if (!session) throw new Refusal('没有这个会话')
  return session
}

/**
 * The folder of a saved project goes before the session's own.
 */
const folderOf = (computer: Computer, { id, cwd }: Session) => projectOf(computer, id)?.cwd ?? cwd

/** Everything about a conversation but its messages. */
function describe(computer: Computer, session: Session) {
  const { id, title, revision, storageGeneration, messages, updatedAt, todos, colleagueId } = session
  // The model has a revision of its own, renamed so that it doesn't clash with the conversation's.
  const { providerId, model, revision: modelRevision } = session.model
  // May find nobody, in which case `colleagueId` is still sent but `colleague` is not.
  const colleague = colleaguesOf(computer).find((candidate) => candidate.id === colleagueId)
  const carriedTotal = messages.filter(({ carried }) => carried).length
  return {
    id,
    title,
    revision,
    storageGeneration,
    msgTotal: messages.length,
    updatedAt,
    cwd: folderOf(computer, session),
    providerId,
    model,
    modelRevision,
    ...(carriedTotal > 0 && { carriedTotal }),
    ...(todos && { todos }),
    ...(colleagueId && { colleagueId }),
    ...(colleague && { colleague }),
  }
}

function rowOf(computer: Computer, session: Session) {
  const { id, title, messages, updatedAt, pinnedAt, revision, colleagueId } = session
  // Sent along as `projectWorkspace`, so a list shows a project's folders without a further call.
  const project = projectOf(computer, id)
  return {
    id,
    title,
    cwd: folderOf(computer, session),
    ...(project && { projectWorkspace: project.workspace }),
    messageCount: messages.length,
    updatedAt,
    ...(pinnedAt && { pinnedAt }),
    revision,
    ...(colleagueId && { colleagueId }),
  }
}

/**
 * Makes slashes, spacing and case irrelevant: `C:\My Docs` becomes `c:/mydocs`.
 */
const plain = (words: string) => words.replaceAll('\\', '/').replace(/\s/g, '').toLowerCase()

const matches =
  (query: string) =>
  ({ title, cwd }: { title: string; cwd: string }) =>
    plain(title).includes(plain(query)) || plain(cwd).includes(plain(query))
