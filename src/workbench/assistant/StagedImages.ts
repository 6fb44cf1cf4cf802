import { isImageFile } from '#composer/attachments/takeFiles.ts'
import { errorMessage } from '#relay/errors.ts'
import { workbenchAskMaxChars, workbenchAskMaxImages } from '#shared/results/limits.ts'
import { Store } from '#shared/Store.ts'
import { countCodePoints } from '#shared/text/codePoints.ts'
import type { DraftAttachment } from '../files/draftAttachment.ts'
import type { AttachmentRow } from '../files/keptAttachments.ts'
import { CommentUploads } from '../results/detail/CommentUploads.ts'
import { workbenchTr as tr } from '../texts/workbenchTr.ts'
import type { AssistantImageRef } from './messages.ts'

const isImage = ({ kind, name }: DraftAttachment) => kind === 'image' || isImageFile({ name, type: '' })

/** The pictures that go with the next question, and those that went: their previews are still on screen. */
export class StagedImages extends Store<{ notice: string }> {
  readonly uploads = new CommentUploads()
  #sent: DraftAttachment[] = []

  constructor() {
    super({ notice: '' })
  }

  room = () => workbenchAskMaxImages - this.uploads.snapshot().uploads.length

  add = (items: readonly DraftAttachment[]) => {
    const images = items.filter(isImage)
    const taken = images.slice(0, Math.max(0, this.room()))
    for (const item of items) if (!taken.includes(item)) item.release()
    if (taken.length < images.length) this.tellFull()
    else if (images.length === items.length) this.dismiss()
    else this.change({ notice: tr(images.length > 0 ? '已自动忽略非图片文件' : '小助手仅支持附带图片') })
    void this.uploads.add(taken)
  }

  remove = (key: string) => {
    this.uploads.remove(key)
    this.dismiss()
  }

  tellFull = () => this.change({ notice: `${tr('单次最多附带 ')}${workbenchAskMaxImages}${tr(' 张图片')}` })

  tell = (problem: unknown) => this.change({ notice: tr(errorMessage(problem).trim()) || tr('添加图片失败') })

  dismiss = () => this.change({ notice: '' })

  /** For the question that is sent now. */
  send = (chosen: readonly AttachmentRow[]): AssistantImageRef[] => {
    this.dismiss()
    return this.uploads.take(chosen).flatMap(({ id, item }) => {
      this.#sent.push(item)
      return id === undefined ? [] : { fileId: id, name: item.name, ...(item.thumb && { thumb: item.thumb }) }
    })
  }

  /** Lets go of everything. */
  clear = () => {
    this.uploads.clear()
    this.leave()
  }

  /** What waits to be sent stays. What was sent is shown as the relay has it from then on. */
  leave = () => {
    this.dismiss()
    for (const item of this.#sent) item.release()
    this.#sent = []
  }
}

/** Whether there is something to ask, all of its pictures are there, and it isn't too long. */
export function canAsk(draft: string, uploads: readonly { id?: string }[]) {
  const text = draft.trim()
  const hasContent = text !== '' || uploads.length > 0
  return hasContent && uploads.every(({ id }) => id) && countCodePoints(text) <= workbenchAskMaxChars
}
