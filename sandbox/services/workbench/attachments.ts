/*
 * Turns ids of relayed files into the attachments that comments and questions carry, and later
 * into rows and tickets for opening them. An attachment is a copy of the name, size and kind, so
 * it can still be listed after its file has expired. Whether a file is still open to readers is
 * looked up in the relay each time.
 */
import { Decline, type SignedInVisit } from '../../core/endpoint.ts'
import { ShapeError } from '../../core/shape.ts'
import type { World } from '../../core/world.ts'
import { relayFilesOf } from '../files/relayFiles.ts'
import type { Attachment } from './records.ts'

export function attachmentsOf(world: World, fileIds: readonly string[] = []): Attachment[] {
  // One unknown id fails the whole list. Order and duplicates stay as given.
  return fileIds.map((fileId) => {
    const file = relayFilesOf(world).find(fileId)
    if (!file) throw new ShapeError(`the file ${fileId} was never sent`)
    const { bytes, mediaType, name } = file
    // The part before the slash decides: image/png becomes "image", while application/pdf matches
    // none of the three and becomes "file".
    const kind = (['audio', 'image', 'video'] as const).find((one) => mediaType.startsWith(`${one}/`))
    return { fileId, name, size: bytes.length, kind: kind ?? 'file' }
  })
}

/** Files whose time is over are named, and can't be opened. */
export const attachmentRows = (world: World, attachments: readonly Attachment[]) =>
  attachments.map((attachment) => ({
    ...attachment,
    expired: relayFilesOf(world).find(attachment.fileId)?.isExpired ?? true,
  }))

/** A file of something that carries it, with an address that opens it for a while. */
export function ticketFor(
  { say, world }: SignedInVisit,
  attachments: readonly Attachment[] = [],
  fileId: string,
) {
  // The file must hang on the very thing that was asked about; being known to the relay isn't
  // enough.
  const file = attachments.find((one) => one.fileId === fileId)
  if (!file) throw new Decline(404, say('文件不存在', 'No such file'), 'file_unknown')
  if (relayFilesOf(world).find(fileId)?.isExpired)
    throw new Decline(410, say('文件已过期', 'This file has expired'), 'FILE_EXPIRED')
  // The attachment's name comes last, so it wins over a name in the ticket.
  return { ...relayFilesOf(world).issueTicket(fileId), name: file.name }
}
