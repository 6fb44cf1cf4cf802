/*
 * Turns a text into a note and posts it to the relay's notebook so that repeating the save doesn't
 * make a second note. The ids come from request keys that stay open until the outcome is settled,
 * and both the immediate second attempt and a later save of the same text reuse them. A Refused
 * error marks an answer from the relay and ends the attempts; other failures get one more try. The
 * keys are settled after success or a definite refusal.
 */
import { isUncertain } from '../isUncertain.ts'
import { requestKeys } from '../RequestKeys.ts'
import { isRecord } from '../records.ts'
import { firstCodePoints } from '../text/codePoints.ts'
import { withoutEnding } from '../text/withoutEnding.ts'

const timeoutMs = 15_000
const timedOut = '笔记保存超时，请在笔记本中查看同步结果'

/** Tags of notes; they are the same in every language. */
export const noteTags = { ai: '来自于AI', chat: '来自于聊天' } as const

/** An answer that a second attempt at once wouldn't change. */
class Refused extends Error {
  constructor(
    message: string,
    readonly status: number,
  ) {
    super(message)
  }
}

interface Relay {
  baseUrl: string
  token: string
  /** Whose notebook it is. */
  account: string
}

/** Saves a text as a new note, and only one however often it takes. It fails with a message for the user. */
export async function saveTextToNotebook(
  { account, baseUrl, token }: Relay,
  tag: string,
  text: string,
  keys = requestKeys,
) {
  // The trimmed text is part of the keys, so white space around it doesn't make it another note.
  const trimmed = text.trim()
  if (!trimmed) throw new Error('没有可保存的文字')
  const requests = await Promise.all(
    ['note', 'mutation'].map((id) => keys.begin([account, 'notebook', id, tag, trimmed])),
  )
  const [id, mutationId] = requests.map(({ key }) => key)
  // Built once, outside the attempt, so that both attempts send the same ids and content.
  const note = newNote(id!, mutationId!, tag, trimmed)
  const settle = () => {
    for (const request of requests) request.settle()
  }
  const attempt = () => post(`${withoutEnding(baseUrl, '/')}/app/notebook`, token, note)
  try {
    await attempt().catch((failure: unknown) => {
      // The relay did answer, so the second attempt is skipped. A failure of the second attempt
      // goes to the outer catch.
      if (failure instanceof Refused) throw failure
      return attempt()
    })
    settle()
  } catch (failure) {
    // While it is uncertain whether the note was saved, as after a 502 or silence, the keys stay
    // open and the next save sends the same ids.
    if (failure instanceof Refused && !isUncertain(failure)) settle()
    throw failure
  }
}

function newNote(id: string, mutationId: string, tag: string, text: string) {
  const title = firstCodePoints(text.split('\n', 1)[0]!, 100)
  // Encoding also escapes the > sign, so a tag can't close the comment that holds it.
  const about = encodeURIComponent(JSON.stringify({ folder: '', tags: [tag] }))
  return {
    id,
    mutationId,
    baseRevision: 0,
    content: { title, body: `<!-- tovra-notebook-v1 ${about} -->\n${text}`, attachments: [] },
  }
}

async function post(url: string, token: string, note: ReturnType<typeof newNote>) {
  // The limit covers the request and the reading of its body. Each attempt starts its own, so a
  // save may take about 30 seconds.
  const signal = AbortSignal.timeout(timeoutMs)
  const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' }
  try {
    const response = await fetch(url, { method: 'POST', headers, body: JSON.stringify(note), signal })
    // A body that isn't JSON leaves the reply undefined and lets the status decide; a connection
    // that breaks during reading is passed on and leads to another attempt.
    const reply: unknown = await response.json().catch((failure: unknown) => {
      if (!(failure instanceof SyntaxError)) throw failure
    })
    checkReceipt(response, reply, note.id)
  } catch (failure) {
    throw signal.aborted ? new Error(timedOut) : failure
  }
}

function checkReceipt({ ok, status }: Response, reply: unknown, id: string) {
  const { error, id: saved, revision } = isRecord(reply) ? reply : {}
  // Comes before the general case, so this message wins over any error text in the reply.
  if (status === 413) throw new Refused('内容过长，请选择一段文字再保存', status)
  if (!ok)
    throw new Refused(typeof error === 'string' && error ? error : `笔记保存失败 (HTTP ${status})`, status)
  // The note was sent with base revision 0, so a first save must come back as revision 1 under the
  // same id.
  if (saved !== id || revision !== 1) throw new Refused('无效的笔记保存回执', status)
}
