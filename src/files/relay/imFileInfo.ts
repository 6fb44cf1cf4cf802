import { parseJson } from '#shared/json.ts'
import { isNumberBetween, isRecord } from '#shared/records.ts'
import { chatFilePath, type SignedIn } from './chatFiles.ts'

/** What the relay says of a chat file; nothing of both when it didn't answer. */
export interface ImFileInfo {
  size?: number
  /** The relay doesn't keep it any more. */
  gone?: true
}

const timeoutMs = 20_000

/** What is known stays known as long as the app runs. */
const imFileInfoCache = new Map<string, Promise<ImFileInfo>>()

export function imFileInfo(ctl: SignedIn, fileId: string): Promise<ImFileInfo> {
  const known = imFileInfoCache.get(fileId)
  if (known) return known
  const asked = ask(ctl, fileId).catch((): ImFileInfo => ({}))
  imFileInfoCache.set(fileId, asked)
  void asked.then(({ size, gone }) => {
    const isEmpty = size === undefined && !gone
    if (isEmpty && imFileInfoCache.get(fileId) === asked) imFileInfoCache.delete(fileId)
  })
  return asked
}

async function ask(ctl: SignedIn, fileId: string): Promise<ImFileInfo> {
  const path = chatFilePath(fileId)
  if (!path) return { gone: true }
  const auth = ctl.httpAuth()
  if (!auth) return {}
  const reply = await fetch(`${auth.base}${path}/url`, {
    headers: { authorization: `Bearer ${auth.token}` },
    signal: AbortSignal.timeout(timeoutMs),
  })
  if (reply.status === 404 || reply.status === 410) return { gone: true }
  const json = parseJson(await reply.text())
  const { size } = isRecord(json) ? json : {}
  return reply.ok && isNumberBetween(size, 0, Number.MAX_SAFE_INTEGER) ? { size } : {}
}
