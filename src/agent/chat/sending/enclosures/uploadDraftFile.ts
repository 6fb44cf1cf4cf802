/*
 * Sends one file of a draft on its way and answers with a text that names it there. A video goes
 * to the relay and needs only the connection, while other files are read, checked for size and
 * stored in an inbox folder on the computer. Files that can't be taken end in an UnfitFile with a
 * text for the user, before any byte is sent.
 */
import type { ConversationBinding } from '#agent/chat/ConversationBinding.ts'
import { maxHostFileBytes } from '#files/computer/hostCommands.ts'
import { sendFileToHost } from '#files/computer/hostFiles.ts'
import { lastingAuth } from '#files/relay/chatFiles.ts'
import { uploadImFileRef } from '#files/relay/uploadImFileRef.ts'
import { tr } from '#i18n/locale.ts'
import { readAttachmentFile } from '#media/capture/readAttachmentFile.ts'
import { mediaFailureText } from '#media/mediaFailures.ts'
import { type Attachment, isPickedMedia, openChunkSource } from '#media/picker/handles/attachments.ts'
import { getAiVideoQuality } from '#media/picker/options/qualities.ts'
import { checkVideoExport } from '#media/picker/options/sizeChecks.ts'
import { signOutGeneration } from '#relay/http/signIn.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { withoutEnding } from '#shared/text/withoutEnding.ts'
import { type FileUpload, UnfitFile } from './DraftFiles.ts'

const withoutEnd = (path: string) => withoutEnding(path, '/\\')

/** Where the computer keeps what a phone sends into the conversation. */
export async function hostInboxPath(
  { hostCommand, world }: Pick<ConversationBinding, 'hostCommand' | 'world'>,
  cwd: string,
) {
  // Outside a workspace the folder lies in the working directory: "/home/a/" gives
  // "/home/a/mobile-inbox", and an empty one gives "./mobile-inbox".
  if (world !== 'workspace') return `${withoutEnd(cwd) || '.'}/mobile-inbox`
  if (cwd) return `${withoutEnd(cwd)}/inbox`
  // The computer is asked for its home only when there is no working directory. If its answer has
  // no usable homeDir, the relative "inbox" is left.
  const info = await hostCommand('system.info')
  const home = isRecord(info) && filledText(info.homeDir)
  return home ? `${withoutEnd(home)}/.pemberlo/workspace-files/inbox` : 'inbox'
}

/** Brings a file to the computer, and a video to the relay, where the assistant watches it; the answer names it. */
export const uploadDraftFile = (
  binding: ConversationBinding,
  cwd: string,
  file: Attachment,
  upload: FileUpload,
): Promise<string> =>
  upload.isVideo ? uploadVideo(binding, file, upload) : uploadFile(binding, cwd, file, upload)

async function uploadFile(
  binding: ConversationBinding,
  cwd: string,
  file: Attachment,
  { onPercent, signal }: FileUpload,
) {
  const read = await readAttachmentFile(file)
  if (!read.file || read.state === 'failed') throw unreadable(read.reason, read.detail)
  if (read.file.size > maxHostFileBytes) throw new UnfitFile(tr('文件过大（>2GB）'))
  const folder = await hostInboxPath(binding, cwd)
  // It goes on when its conversation is left, but not for whoever signs in next.
  const signOuts = signOutGeneration()
  // The number was taken before the transfer began, so a sign-out during it makes the two differ
  // and ends it, just as the signal does.
  const shouldAbort = () => signal.aborted || signOuts !== signOutGeneration()
  const stored = await sendFileToHost(binding.ctl, binding.host, read.file, folder, {
    onPct: onPercent,
    shouldAbort,
  })
  const path = filledText(stored.path)
  // An answer without a path counts as a failure, because the caller would have nothing to name
  // the file by.
  if (!path) throw new Error(tr('上传未完成'))
  return path
}

async function uploadVideo(
  { ctl }: Pick<ConversationBinding, 'ctl'>,
  video: Attachment,
  { id, onPercent, signal }: FileUpload,
) {
  const isFromLibrary = isPickedMedia(video) && video.source === 'library'
  // This is decided before the video is opened, and doesn't concern videos picked from the
  // library.
  if (!isFromLibrary && getAiVideoQuality() === 'standard') {
    throw new UnfitFile(tr('此浏览器不支持标准视频编码，请选择原始文件'))
  }
  const opened = await openChunkSource(video)
  if (!opened.ok) throw unreadable(opened.reason, opened.detail)
  const { source: file, name, type: mime, size } = opened
  const problem =
    !isFromLibrary && checkVideoExport({ name, mime, size, videoPolicy: 'original-bytes' }, 'original')
  if (problem) throw new UnfitFile(problem)
  const auth = lastingAuth(ctl)
  // The id of the draft file is the resume key, so another try for the same file comes with the
  // same key.
  return uploadImFileRef({ auth, file, keepsPlace: true, onPct: onPercent, signal, resumeKey: id })
}

/**
 * The first text that isn't empty wins: the one for the reason, then the detail, then the word for
 * a cancelled choice.
 */
const unreadable = (reason = '', detail?: string) =>
  new UnfitFile(mediaFailureText(reason, 1, detail) || detail || tr('已取消'))
