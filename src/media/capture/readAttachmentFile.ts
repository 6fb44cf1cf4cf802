/*
 * Brings both kinds of attachment, picked media and others, to one result of a state and perhaps a
 * file.
 */
import { type Attachment, isPickedMedia, unwrapPickedFile } from '../picker/handles/attachments.ts'
import { type FileState, readWithRetry } from '../picker/handles/readWithRetry.ts'

interface AttachmentRead {
  state: FileState | 'failed'
  file?: File
  reason?: string
  detail?: string
}

/** Reads what a message carries, and tells whether all of it is there. */
export async function readAttachmentFile(x: Attachment): Promise<AttachmentRead> {
  const attachment = unwrapPickedFile(x)
  if (!isPickedMedia(attachment)) {
    const { state, file } = await readWithRetry(attachment)
    return { state, file }
  }
  const read = await attachment.readFile()
  if (read.ok) return { state: 'ok', file: read.file }
  const { reason, detail } = read
  if (reason !== 'not_ready') return { state: 'failed', reason, detail }
  const { name, mime: type } = attachment
  return { state: detail === 'partial' ? detail : 'empty', file: new File([], name, { type }) }
}
