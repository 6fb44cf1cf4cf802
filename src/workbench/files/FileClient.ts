import { openDownloadSink } from '#files/phone/downloadSink.ts'
import { readStreamInChunks } from '#files/phone/readStream.ts'
import { fetchImFileTicket, videoStreamUrl } from '#files/relay/chatFiles.ts'
import { tr } from '#i18n/locale.ts'
import type { AccountController } from '#relay/http/signIn.ts'
import { canPreviewHostFile } from '#shared/files/filePreview.ts'
import { Over } from '#ui/layers/Over.tsx'
import { isShareCancelled } from '#ui/texts/share.ts'
import type { ResultsApi } from '../api/resultsApi.ts'
import type { CommentFile } from '../records/comment.ts'
import { workbenchTr } from '../texts/workbenchTr.ts'
import { fileAttachment, pickAttachments } from './draftAttachment.ts'

/** A file that is shown on a page of its own. */
export interface OpenedFile extends Pick<CommentFile, 'name' | 'size'> {
  /** Tells files of one name apart. */
  key: string
  load(): Promise<Blob>
  save(): Promise<void>
}

interface SignIn {
  ctl: AccountController
  isCurrent(): boolean
}

async function fetchFile(url: string) {
  const reply = await fetch(url)
  if (reply.ok) return reply
  throw new Error(`${tr('下载失败')} (HTTP ${reply.status})`)
}

async function saveFile(url: string, name: string) {
  const reply = await fetchFile(url)
  const sink = openDownloadSink(name)
  try {
    if (reply.body)
      await readStreamInChunks(
        reply,
        sink.write,
        () => {},
        () => {},
        tr('下载失败'),
      )
    else await sink.write(new Uint8Array(await reply.arrayBuffer()))
    await sink.finish()
  } catch (error) {
    // Whoever closes the share sheet doesn't want the file after all.
    if (!isShareCancelled(error)) throw error
  } finally {
    await sink.discard()
  }
}

/** The files that results, tasks and comments carry. A task's own have its id in place of a comment's. */
export class FileClient {
  /** What lies over the workbench, drawn by `OpenedFilePage`. */
  readonly opened = new Over<OpenedFile>()
  /** Whoever still holds it after signing out reaches nobody. */
  readonly #bound: { httpAuth: AccountController['httpAuth'] }

  constructor(
    { ctl, isCurrent }: SignIn,
    private readonly results: Pick<ResultsApi, 'commentFile'>,
    private readonly now: () => number,
  ) {
    this.#bound = { httpAuth: () => (isCurrent() ? ctl.httpAuth() : null) }
  }

  /** An address of the file that works for a while, for pictures and players too. */
  comment = async (id: string, commentId: string, fileId: string) => {
    const auth = this.#bound.httpAuth()
    if (!auth) throw new Error(tr('请先登录'))
    const { expiresAt, name, url } = await this.results.commentFile(id, commentId, fileId)
    if (expiresAt !== undefined && expiresAt <= this.now()) throw new Error(workbenchTr('附件已过期'))
    // Another address could be anybody's.
    if (!url.startsWith(`/app/im/file/${encodeURIComponent(fileId)}?`)) throw new Error(tr('打开失败'))
    return { name: name ?? fileId, url: auth.base + url }
  }

  download = async (id: string, commentId: string, fileId: string) => {
    const { name, url } = await this.comment(id, commentId, fileId)
    await saveFile(url, name)
  }

  /** Shows what the phone can show, and saves the rest. */
  openCommentFile = async (id: string, commentId: string, { fileId, name, size }: CommentFile) => {
    const save = () => this.download(id, commentId, fileId)
    if (!canPreviewHostFile(name, size)) return save()
    const load = async () => (await fetchFile((await this.comment(id, commentId, fileId)).url)).blob()
    this.opened.open({ key: `comment:${commentId}:${fileId}`, name, size, load, save })
  }

  /** The address of a file that a chat message or a result carries. */
  original = (fileId: string) => videoStreamUrl(this.#bound, fileId)

  downloadOriginal = async (fileId: string, name: string) => saveFile(await this.original(fileId), name)

  /** The same for a document, reached through the message that it came with. */
  documentTicket = (fileId: string, message?: { conv: string; seq: number }) =>
    fetchImFileTicket(this.#bound, fileId, message)

  /** To be sent along with something. */
  file = (file: File) => fileAttachment(this.#bound, file)

  gallery = ({ imagesRemaining }: { imagesRemaining?: number } = {}) =>
    pickAttachments(this.#bound, imagesRemaining)
}
