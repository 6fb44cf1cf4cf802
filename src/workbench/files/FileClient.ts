import { downloads } from '#files/phone/Downloads.ts'
import { fetchToPhone } from '#files/phone/fetchToPhone.ts'
import { fetchImFileTicket, videoStreamUrl } from '#files/relay/chatFiles.ts'
import { tr } from '#i18n/locale.ts'
import type { Clock } from '#platform/clock.ts'
import type { AccountController } from '#relay/http/signIn.ts'
import { canPreviewHostFile } from '#shared/files/filePreview.ts'
import { Over } from '#ui/layers/Over.tsx'
import { isShareCancelled } from '#ui/texts/share.ts'
import type { ResultsApi } from '../api/resultsApi.ts'
import type { CommentFile } from '../records/comment.ts'
import { fileAttachment, pickAttachments } from './draftAttachment.ts'

/** A file that is shown on a page of its own. */
export interface OpenedFile extends Pick<CommentFile, 'name' | 'size'> {
  /** Tells files of one name apart. */
  key: string
  load(): Promise<Blob>
  save(): Promise<void>
}

type SavedFile = Pick<CommentFile, 'fileId' | 'name' | 'size'>

interface SignIn {
  ctl: AccountController
  isCurrent(): boolean
}

async function fetchFile(url: string) {
  const reply = await fetch(url)
  if (reply.ok) return reply
  throw new Error(`${tr('下载失败')} (HTTP ${reply.status})`)
}

/** Names a file among the `downloads`, as chats do. */
export const downloadKey = (fileId: string) => `im:${fileId}`

/** The files that results, tasks and comments carry. A task's own have its id in place of a comment's. */
export class FileClient {
  /** What lies over the workbench, drawn by `OpenedFilePage`. */
  readonly opened = new Over<OpenedFile>()
  /** Whoever still holds it after signing out reaches nobody. */
  readonly #bound: { httpAuth: AccountController['httpAuth'] }

  constructor(
    { ctl, isCurrent }: SignIn,
    private readonly results: Pick<ResultsApi, 'commentFile'>,
    private readonly clock: Clock,
  ) {
    this.#bound = { httpAuth: () => (isCurrent() ? ctl.httpAuth() : null) }
  }

  /** An address of the file that works for a while, for pictures and players too. */
  comment = async (id: string, commentId: string, fileId: string) => {
    const auth = this.#bound.httpAuth()
    if (!auth) throw new Error(tr('请先登录'))
    const { name, url } = await this.results.commentFile(id, commentId, fileId)
    // Another address could be anybody's.
    if (!url.startsWith(`/app/im/file/${encodeURIComponent(fileId)}?`)) throw new Error(tr('打开失败'))
    return { name: name ?? fileId, url: auth.base + url }
  }

  download = (id: string, commentId: string, file: SavedFile) =>
    this.#save(file, () => this.comment(id, commentId, file.fileId))

  /** Shows what the phone can show, and saves the rest. */
  openCommentFile = async (id: string, commentId: string, file: CommentFile) => {
    const { fileId, name, size } = file
    const save = () => this.download(id, commentId, file)
    if (!canPreviewHostFile(name, size)) return save()
    const load = async () => (await fetchFile((await this.comment(id, commentId, fileId)).url)).blob()
    this.opened.open({ key: `comment:${commentId}:${fileId}`, name, size, load, save })
  }

  /** The address of a file that a chat message or a result carries. */
  original = (fileId: string) => videoStreamUrl(this.#bound, fileId)

  downloadOriginal = (file: SavedFile) =>
    this.#save(file, async () => ({ name: file.name, url: await this.original(file.fileId) }))

  /** Goes on when the workbench is left. */
  #save({ fileId, name: shownName, size }: SavedFile, find: () => Promise<{ name: string; url: string }>) {
    const { clock } = this
    return downloads
      .bring({ key: downloadKey(fileId), name: shownName }, async (progress, signal) => {
        const { name, url } = await find()
        await fetchToPhone(url, { name, size }, { clock, signal, progress })
      })
      .catch((error) => {
        // Whoever closes the share sheet doesn't want the file after all.
        if (!isShareCancelled(error)) throw error
      })
  }

  /** The ticket for a document, reached through the message that it came with. */
  documentTicket = (fileId: string, message?: { conv: string; seq: number }) =>
    fetchImFileTicket(this.#bound, fileId, message)

  /** To be sent along with something. */
  file = (file: File) => fileAttachment(this.#bound, file)

  gallery = ({ imagesRemaining }: { imagesRemaining?: number } = {}) =>
    pickAttachments(this.#bound, imagesRemaining)
}
