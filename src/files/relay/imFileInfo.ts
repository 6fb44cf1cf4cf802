import { askRelay } from '#relay/http/askRelay.ts'
import { isNumberBetween } from '#shared/records.ts'
import { chatFilePath, type SignedIn } from './chatFiles.ts'

/** What the relay says of a chat file; nothing of both when it didn't answer. */
interface ImFileInfo {
  size?: number
  /** The relay doesn't keep it any more. */
  gone?: true
}

/** What is known stays known as long as the app runs. */
const imFileInfoCache = new Map<string, Promise<ImFileInfo>>()

export function imFileInfo(ctl: SignedIn, fileId: string): Promise<ImFileInfo> {
  const known = imFileInfoCache.get(fileId)
  if (known) return known
  const asked = ask(ctl, fileId)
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
  const { ok, status } = await askRelay(ctl, 'GET', `${path}/url`)
  if (status === 404 || status === 410) return { gone: true }
  const size = ok?.size
  return isNumberBetween(size, 0, Number.MAX_SAFE_INTEGER) ? { size } : {}
}
