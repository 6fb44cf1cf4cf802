import type { ComposerAttachment } from '#composer/result/resultComposerProps.ts'
import { tr } from '#i18n/locale.ts'
import { randomId } from '#platform/randomId.ts'
import { errorMessage } from '#relay/errors.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { Store } from '#shared/Store.ts'
import type { DraftAttachment } from '../../files/draftAttachment.ts'
import type { AttachmentRow } from '../../files/keptAttachments.ts'

interface PendingUpload extends AttachmentRow {
  abort: AbortController
  percent: number
  error?: string
}

/** The files that go along with a comment. They are sent ahead of it, one after another. */
export class CommentUploads extends Store<{ uploads: readonly PendingUpload[] }> {
  readonly #inTurn = oneAfterAnother()

  constructor() {
    super({ uploads: [] })
  }

  /** Settles when all that was added by now has been tried. */
  add = async (items: readonly DraftAttachment[]) => {
    const added = items.map((item) => ({ key: randomId(), item, abort: new AbortController(), percent: 0 }))
    this.change({ uploads: [...this.snapshot().uploads, ...added] })
    await Promise.all(added.map(({ key }) => this.#queue(key)))
  }

  rows = () => this.snapshot().uploads

  restore = (rows: readonly AttachmentRow[]) => {
    const restored = rows.map((row) => ({ ...row, abort: new AbortController(), percent: 0 }))
    this.change({ uploads: [...restored, ...this.rows()] })
    for (const { id, key } of restored) if (id === undefined) void this.#queue(key)
  }

  retry = (key: string) => {
    if (this.#find(key)?.error === undefined) return
    this.#update(key, { error: undefined })
    void this.#queue(key)
  }

  remove = (key: string) => {
    const upload = this.#find(key)
    upload?.abort.abort()
    upload?.item.release()
    this.change({ uploads: this.snapshot().uploads.filter((other) => other !== upload) })
  }

  clear = () => {
    for (const { key } of this.snapshot().uploads) this.remove(key)
  }

  /** Hands over those that are still there; whoever takes them releases them. */
  take = (chosen: readonly AttachmentRow[] = this.rows()) => {
    const { uploads } = this.snapshot()
    const isTaken = ({ key }: AttachmentRow) => chosen.some((row) => row.key === key)
    this.change({ uploads: uploads.filter((upload) => !isTaken(upload)) })
    return uploads.filter(isTaken)
  }

  #queue = (key: string) =>
    this.#inTurn(async () => {
      const upload = this.#find(key)
      if (!upload) return
      const { abort, item } = upload
      this.#update(key, { error: undefined, percent: 0 })
      try {
        this.#update(key, {
          id: await item.upload(abort.signal, (percent) => this.#update(key, { percent })),
        })
      } catch (error) {
        this.#update(key, { error: errorMessage(error) || tr('上传失败') })
      }
    })

  #find = (key: string) => this.snapshot().uploads.find((upload) => upload.key === key)

  #update(key: string, changes: Partial<Pick<PendingUpload, 'error' | 'id' | 'percent'>>) {
    const { uploads } = this.snapshot()
    if (this.#find(key))
      this.change({
        uploads: uploads.map((upload) => (upload.key === key ? { ...upload, ...changes } : upload)),
      })
  }
}

/** As the composer draws it. */
export const composerAttachment = ({ error, id, item, key, percent }: PendingUpload): ComposerAttachment => ({
  key,
  item,
  percent,
  ready: id !== undefined,
  ...(error !== undefined && { error }),
})
