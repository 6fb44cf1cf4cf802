/*
 * Gets the files of results, tasks and comments from the relay, to be saved on the phone or shown
 * in a preview. For a comment's file, the results API is asked for an address, which is checked,
 * completed with the relay's base and then fetched. Files known by id alone get their address from
 * `videoStreamUrl` instead, and both ways end in the same saving function. Calls that need the
 * sign-in use one bound controller, made when the client is created.
 */
import { openDownloadSink } from '#files/phone/downloadSink.ts'
import { readStreamInChunks } from '#files/phone/readStream.ts'
import { fetchImFileTicket, videoStreamUrl } from '#files/relay/chatFiles.ts'
import { tr } from '#i18n/locale.ts'
import type { AccountController } from '#relay/http/signIn.ts'
import { canPreviewHostFile } from '#shared/files/filePreview.ts'
import { filledText } from '#shared/records.ts'
import type { ResultsApi } from '../api/resultsApi.ts'
import { boundTo } from '../boundTo.ts'
import { fileAttachment, pickAttachments } from './draftAttachment.ts'

export interface CommentFile {
  fileId: string
  name: string
  size: number
}

/** Shows a file on the phone; `load` fetches it, `save` keeps it. */
export interface Preview extends CommentFile {
  key: string
  load(): Promise<Blob>
  save(): Promise<void>
}

interface Surroundings {
  ctl: AccountController
  results: Pick<ResultsApi, 'commentFile'>
  showPreview(preview: Preview): void
}

/**
 * `fetch` doesn't reject on an HTTP error such as 404, so the status is turned into an error here,
 * before anybody reads the body as a file.
 */
async function fetchFile(url: string) {
  const reply = await fetch(url)
  if (reply.ok) return reply
  throw new Error(`${tr('下载失败')} (HTTP ${reply.status})`)
}

async function saveFile(url: string, name: string) {
  const reply = await fetchFile(url)
  // Opened after the reply has proved good, so a refused request leaves no sink behind.
  const sink = openDownloadSink(name)
  try {
    // A reply with a stream is written piece by piece; without one, the whole content goes into a
    // single write.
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
  } finally {
    // Runs after a failed write and also after `finish`, so each sink that was opened sees this
    // call.
    await sink.discard()
  }
}

/** The files that results, tasks and comments carry. */
export function chatFileClient({ ctl: owner, results, showPreview }: Surroundings) {
  const ctl = boundTo(owner)
  async function comment(resultId: string, commentId: string, fileId: string) {
    const auth = ctl.httpAuth()
    if (!auth) throw new Error(tr('请先登录'))
    const { name, url, ...more } = await results.commentFile(resultId, commentId, fileId)
    // Another address could be anybody's.
    const isItsOwn = typeof url === 'string' && url.startsWith(`/app/im/file/${encodeURIComponent(fileId)}?`)
    // The id is compared in its encoded form: for "a b" the address must begin with
    // "/app/im/file/a%20b?". The question mark keeps an id "f" from matching the address of "f1".
    if (!isItsOwn) throw new Error(tr('打开失败'))
    // The reply's path is relative, so the base of the current sign-in goes before it. A file
    // without a usable name goes by its id.
    return { ...more, name: filledText(name) ?? fileId, url: auth.base + url }
  }
  async function download(resultId: string, commentId: string, fileId: string) {
    const { name, url } = await comment(resultId, commentId, fileId)
    await saveFile(url, name)
  }
  return {
    documentTicket: (fileId: string, message: { conv: string; seq: number }) =>
      fetchImFileTicket(ctl, fileId, message),
    original: (fileId: string) => videoStreamUrl(ctl, fileId),
    comment,
    download,
    // No comment is asked here, so the caller has to bring the name.
    downloadOriginal: async (fileId: string, name: string) =>
      saveFile(await videoStreamUrl(ctl, fileId), name),
    /** Shows what the phone can show, and saves the rest. */
    async openCommentFile(resultId: string, commentId: string, file: CommentFile) {
      // Saves under the name that the relay gives, which may differ from `file.name`.
      const save = () => download(resultId, commentId, file.fileId)
      if (!canPreviewHostFile(file.name, file.size)) return save()
      showPreview({
        ...file,
        key: `comment:${commentId}:${file.fileId}`,
        // Asks for an address when the preview loads, not when it opens, so each load gets a new
        // one.
        load: async () => (await fetchFile((await comment(resultId, commentId, file.fileId)).url)).blob(),
        save,
      })
    },
    file: (file: File) => fileAttachment(ctl, file),
    gallery: ({ imagesRemaining }: { imagesRemaining?: number } = {}) =>
      pickAttachments(ctl, imagesRemaining),
  }
}
