import type { AttachmentTileItem } from '#composer/attachments/attachmentTiles.ts'
import { randomId } from '#platform/randomId.ts'
import { errorMessage } from '#relay/errors.ts'
import { imMaxFilesPerSend, imMaxImagesPerSend } from '#shared/im/sendLimits.ts'
import { Store } from '#shared/Store.ts'
import type { DraftAttachment } from '../../files/draftAttachment.ts'
import type { FileClient } from '../../files/FileClient.ts'
import type { AttachmentRow } from '../../files/keptAttachments.ts'
import { workbenchTr } from '../../texts/workbenchTr.ts'

interface View {
  staged: readonly AttachmentRow[]
  /** The photo picker is open. */
  isPicking: boolean
  /** What is being sent. */
  uploading: { key: string; name: string; percent: number } | undefined
}

interface Parts {
  files: Pick<FileClient, 'file' | 'gallery'>
  /** Tells why something wasn't taken; an empty text takes that back. */
  tell: (problem: string) => void
}

const isImage = ({ kind }: DraftAttachment) => kind === 'image'

/** Files that go along with a task or a note. They are sent with it, each once however often that is tried. */
export class StagedAttachments extends Store<View> {
  #abort = new AbortController()

  constructor(private readonly parts: Parts) {
    super({ staged: [], isPicking: false, uploading: undefined })
  }

  add = (files: readonly File[]) => this.#stage(files.map(this.parts.files.file))

  pick = async () => {
    if (this.snapshot().isPicking) return
    const { staged } = this.snapshot()
    const images = staged.filter(({ item }) => isImage(item)).length
    if (images >= imMaxImagesPerSend && staged.length - images >= imMaxFilesPerSend)
      return this.parts.tell(workbenchTr('最多可选 99 张图片'))
    this.change({ isPicking: true })
    try {
      this.#stage(await this.parts.files.gallery())
    } catch (error) {
      this.parts.tell(errorMessage(error) || workbenchTr('操作失败，请稍后重试。'))
    }
    this.change({ isPicking: false })
  }

  rows = () => this.snapshot().staged

  restore = (rows: readonly AttachmentRow[]) => this.change({ staged: [...rows, ...this.rows()] })

  /** Has those that were chosen elsewhere as well. */
  takeOver = (other: StagedAttachments) => {
    const { staged } = other.snapshot()
    if (staged.length === 0) return
    other.change({ staged: [] })
    this.change({ staged: [...this.snapshot().staged, ...staged] })
  }

  remove = (key: string) => {
    const { staged } = this.snapshot()
    staged.find((row) => row.key === key)?.item.release()
    this.change({ staged: staged.filter((row) => row.key !== key) })
    this.parts.tell('')
  }

  /** Sends what the relay hasn't got yet, and gives the ids of all; fails at the first that can't be sent. */
  upload = async (): Promise<string[]> => {
    this.#abort = new AbortController()
    const { signal } = this.#abort
    const ids: string[] = []
    try {
      for (const { id, item, key } of this.snapshot().staged) {
        const { name } = item
        const onProgress = (percent: number) =>
          void (signal.aborted || this.change({ uploading: { key, name, percent } }))
        if (!id) onProgress(0)
        const uploaded = id ?? (await item.upload(signal, onProgress))
        signal.throwIfAborted()
        this.#know(key, uploaded)
        ids.push(uploaded)
      }
      return ids
    } finally {
      this.change({ uploading: undefined })
    }
  }

  /** What was sent has arrived. A file that was chosen before and came in late goes with the next. */
  settle = () => this.#drop(({ id }) => id !== undefined)

  /** The relay shows these files where they were to go. */
  arrived = (ids: readonly string[]) => {
    const hasArrived = ({ id }: AttachmentRow) => id !== undefined && ids.includes(id)
    if (this.rows().some(hasArrived)) this.#drop(hasArrived)
  }

  /** Nobody wants them any more. */
  clear = () => {
    this.#abort.abort()
    this.#drop(() => true)
  }

  #drop(isDone: (row: AttachmentRow) => boolean) {
    const { staged } = this.snapshot()
    for (const row of staged.filter(isDone)) row.item.release()
    this.change({ staged: staged.filter((row) => !isDone(row)), uploading: undefined })
    this.parts.tell('')
  }

  #stage(items: readonly DraftAttachment[]) {
    if (items.length === 0) return
    const all = [...this.snapshot().staged.map(({ item }) => item), ...items]
    const images = all.filter(isImage).length
    const problem =
      images > imMaxImagesPerSend
        ? workbenchTr('最多可选 99 张图片')
        : all.length - images > imMaxFilesPerSend
          ? workbenchTr('最多可选 5 个文件或视频')
          : ''
    this.parts.tell(problem)
    if (problem) for (const item of items) item.release()
    else
      this.change({
        staged: [...this.snapshot().staged, ...items.map((item) => ({ key: randomId(), item }))],
      })
  }

  #know = (key: string, id: string) =>
    this.change({ staged: this.snapshot().staged.map((row) => (row.key === key ? { ...row, id } : row)) })
}

/** As an `AttachmentShelf` draws them. */
export const stagedTiles = ({ staged, uploading }: View): AttachmentTileItem[] =>
  staged.map(({ item, key }) => {
    const { kind, name, size, thumb } = item
    const isUploading = uploading?.key === key
    return {
      key,
      kind,
      name,
      ...(thumb !== undefined && { thumb }),
      ...(size !== undefined && { size }),
      ...(isUploading && { uploading: true, pct: uploading.percent }),
    }
  })
