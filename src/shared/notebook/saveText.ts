import { randomId } from '#platform/randomId.ts'
import { isRecord } from '../records.ts'
import { firstCodePoints } from '../text/codePoints.ts'

const timeoutMs = 15_000
const timedOut = '笔记保存超时，请在笔记本中查看同步结果'

/** Tags of notes; they are the same in every language. */
export const noteTags = { ai: '来自于AI', chat: '来自于聊天' } as const

/** A refusal that a second attempt wouldn't change. */
class Refused extends Error {}

interface Relay {
  baseUrl: string
  token: string
}

/** Saves a text as a new note. It fails with a message for the user. */
export async function saveTextToNotebook({ baseUrl, token }: Relay, tag: string, text: string) {
  const trimmed = text.trim()
  if (!trimmed) throw new Error('没有可保存的文字')
  const note = newNote(tag, trimmed)
  const attempt = () => post(`${baseUrl.replace(/\/+$/, '')}/app/notebook`, token, note)
  try {
    await attempt()
  } catch (failure) {
    if (failure instanceof Refused) throw failure
    await attempt()
  }
}

/** Both attempts send the same ids, so that the relay keeps one note. */
function newNote(tag: string, text: string) {
  const title = firstCodePoints(text.split('\n', 1)[0]!, 100)
  const about = encodeURIComponent(JSON.stringify({ folder: '', tags: [tag] }))
  return {
    id: randomId(),
    mutationId: randomId(),
    baseRevision: 0,
    content: { title, body: `<!-- tovra-notebook-v1 ${about} -->\n${text}`, attachments: [] },
  }
}

async function post(url: string, token: string, note: ReturnType<typeof newNote>) {
  const signal = AbortSignal.timeout(timeoutMs)
  const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' }
  try {
    const response = await fetch(url, { method: 'POST', headers, body: JSON.stringify(note), signal })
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
  if (status === 413) throw new Refused('内容过长，请选择一段文字再保存')
  if (!ok) throw new Refused(typeof error === 'string' && error ? error : `笔记保存失败 (HTTP ${status})`)
  if (saved !== id || revision !== 1) throw new Refused('无效的笔记保存回执')
}
