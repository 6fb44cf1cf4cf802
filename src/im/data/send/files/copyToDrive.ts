import type { Answer } from '#relay/http/askRelay.ts'
import type { Asker } from '#relay/http/SignedIn.ts'
import type { ImFileBody } from '#shared/im/fileBodies.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { isRecord, readRows } from '#shared/records.ts'

const copyWithinMs = 15 * 60_000

/** Copies the file of a message to the user's own drive; `file` in the answer says that it is there. */
export async function copyToDrive(
  { ask }: Pick<Asker, 'ask'>,
  message: { conv: string; seq: number },
  { fileId, name, size }: ImFileBody,
): Promise<Answer | undefined> {
  const body = { ...message, fileId }
  const reply = await ask('POST', '/app/drive/chat-file', { body, timeoutMs: copyWithinMs })
  if (!isUncertain(reply)) return reply
  // Another try could leave a second copy.
  const look = await ask('GET', `/app/drive?${new URLSearchParams({ q: name })}`)
  const isCopy = (row: unknown) => (isRecord(row) && row.name === name && row.size === size ? row : undefined)
  const [file] = readRows(look?.ok?.files, isCopy)
  return file ? { ok: { file } } : reply
}
