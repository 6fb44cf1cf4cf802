/*
 * Answers a phone's calls about the coding agent's sessions: it checks the parameters, finds the
 * sessions of the called computer and passes the work on to them. `claude.create` and `claude.run`
 * stay open for a whole turn and emit its events meanwhile. `claude.permission` and `claude.abort`
 * come in as calls of their own and reach that turn by its run id. Checks come before changes, so
 * a rejected call leaves no session or message behind.
 */
import { filesOf } from '../../computer/files.ts'
import { type Call, type Methods, Refusal } from '../../computer/method.ts'
import {
  anyText,
  flag,
  listOf,
  object,
  oneOf,
  optional,
  params,
  type Reader,
  ShapeError,
  text,
} from '../../core/shape.ts'
import { type ClaudeSession, claudeOf, hasClaude } from './ClaudeSessions.ts'
import type { ClaudeTurn } from './ClaudeTurn.ts'

const MiB = 1024 * 1024
const mostImages = 4
const imageBytes = 4 * MiB
/**
 * Tighter than four images of full size, which would be 16 MiB; three of them already fill it.
 */
const messageBytes = 12 * MiB

const base64: Reader<string> = (value, name) => {
  const given = text(value, name)
  // Buffer skips characters that aren't base64 instead of failing, so the text is encoded again
  // and compared. "YQ" comes back as "YQ==" and is rejected for its missing padding.
  if (Buffer.from(given, 'base64').toString('base64') !== given)
    throw new ShapeError(`${name} must be base64`)
  return given
}

const image = object({
  mediaType: oneOf('image/jpeg', 'image/png', 'image/gif', 'image/webp'),
  dataBase64: base64,
})

/**
 * Shared by `claude.create` and `claude.run`, which add fields of their own and pass the rest on
 * as the prompt.
 */
const turnParams = {
  cwd: text,
  prompt: anyText,
  images: listOf(image),
  runId: text,
  permissionMode: oneOf('bypassPermissions'),
}

/** Only Macs with the desktop app have the agent; a phone asks no other computer. */
function claudeFor({ computer }: Call) {
  // Has to come before `claudeOf`, which itself doesn't ask whether the computer has the agent.
  if (!hasClaude(computer)) throw new ShapeError(`${computer.device} has no native sessions`)
  return claudeOf(computer)
}

function checkPrompt({ prompt, images }: { prompt: string; images: { dataBase64: string }[] }) {
  // A prompt of blanks fails here. An empty one passes as long as an image comes with it.
  if (prompt !== prompt.trim()) throw new ShapeError('params.prompt must be trimmed')
  if (!prompt && images.length === 0) throw new ShapeError('params has nothing to say')
  // The limits are for decoded bytes; the base64 text is about a third longer.
  const sizes = images.map(({ dataBase64 }) => Buffer.from(dataBase64, 'base64').length)
  const total = sizes.reduce((sum, size) => sum + size, 0)
  if (sizes.length > mostImages || sizes.some((size) => size > imageBytes) || total > messageBytes)
    throw new ShapeError('params.images is more than a message may bring')
}

function folderOf({ computer }: Call, cwd: string) {
  if (!filesOf(computer).isFolder(cwd)) throw new Refusal(`没有这个文件夹: ${cwd}`)
  return cwd
}

const sessionOf = (call: Call, id: string) => {
  const session = claudeFor(call).find(id)
  if (!session) throw new Refusal('没有这个会话')
  return session
}

/** Tells the turn's events, and ends with it. */
async function follow(call: Call, { turn, done }: { turn: ClaudeTurn; done: Promise<void> }) {
  // Following comes first, so that no event is missed. The promise it returns is ignored because
  // `done` also carries the failure.
  void turn.follow(call.emit)
  await done
}

/** What both the list and a single session tell. */
const described = (call: Call, session: ClaudeSession) => {
  // The running turn is a live object and must not go into a reply. Messages are left out because
  // the list gives just their number.
  const { messages, turn, ...shown } = session
  return { ...shown, resumable: claudeFor(call).isResumable(session) }
}

export const claudeMethods: Methods = {
  'claude.sessions.list': (call) => {
    params(call, {})
    return claudeFor(call).list.map((session) => ({
      ...described(call, session),
      messageCount: session.messages.length,
      // The agent's own sandbox writes its dates as text.
      ...(session.source && { updatedAt: new Date(session.updatedAt).toISOString() }),
    }))
  },

  'claude.sessions.get': (call) => {
    const session = sessionOf(call, params(call, { id: text }).id)
    // The time stays out of a single session's reply; the list is what tells it.
    const { updatedAt, ...shown } = described(call, session)
    return { ...shown, messages: session.messages }
  },

  'claude.models.list': (call) => {
    params(call, {})
    return claudeFor(call).models
  },

  'claude.workspace.trust.get': (call) => {
    const { cwd } = params(call, { cwd: text })
    // The folder is checked first, so a missing one is refused instead of reported as untrusted.
    return { trusted: claudeFor(call).trusted.has(folderOf(call, cwd)) }
  },

  'claude.workspace.trust.set': (call) => {
    const { cwd } = params(call, { cwd: text })
    // Trust goes by the exact path; a folder inside a trusted one needs its own.
    claudeFor(call).trusted.add(folderOf(call, cwd))
  },

  'claude.create': async (call) => {
    const claude = claudeFor(call)
    const { cwd, model, effort, ultracode, ...prompt } = params(call, {
      ...turnParams,
      model: optional(oneOf(...claude.models.map(({ id }) => id))),
      effort: optional(oneOf('low', 'medium', 'high', 'xhigh', 'max')),
      ultracode: flag,
    })
    checkPrompt(prompt)
    // Checked before `open`, or a refused request would leave an empty session in the list.
    if (!claude.trusted.has(folderOf(call, cwd))) throw new ShapeError(`nobody trusts ${cwd}`)
    const session = claude.open({ cwd, model, effort, ultracode }, prompt.prompt)
    // The new id is returned once the turn is over. If the turn fails, so does this call, yet the
    // session stays in the list.
    await follow(call, claude.start(session, prompt))
    return { id: session.id, cwd, title: session.title }
  },

  'claude.run': async (call) => {
    const { sessionId, cwd, ...prompt } = params(call, { ...turnParams, sessionId: text })
    checkPrompt(prompt)
    const session = sessionOf(call, sessionId)
    // Guards against a phone that has the wrong folder in mind for this session.
    if (cwd !== session.cwd) throw new ShapeError(`the session works in ${session.cwd}`)
    await follow(call, claudeFor(call).start(session, prompt))
  },

  'claude.permission': (call) => {
    const { runId, requestId, ...answer } = params(call, {
      runId: text,
      requestId: text,
      allow: flag,
      denyMessage: optional(text),
    })
    // The turn may have been stopped while the answer was on its way.
    claudeFor(call).turnOf(runId)?.answer(answer, requestId)
  },

  'claude.abort': (call) => {
    // An unknown or finished run is passed over silently, so a late abort does no harm.
    claudeFor(call)
      .turnOf(params(call, { runId: text }).runId)
      ?.stop()
  },
}
