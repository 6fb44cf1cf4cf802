import { readHostFileToCache } from '#files/computer/readHostFileToCache.ts'
import { loadHostImage } from '#files/mediaCaches.ts'
import { tellsPlace } from '#files/place/tellsPlace.ts'
import { lastingAuth, requireChatFile } from '#files/relay/chatFiles.ts'
import { uploadImFileRef } from '#files/relay/uploadImFileRef.ts'
import { tr } from '#i18n/locale.ts'
import { type ComputerController, computerOf } from '#relay/hosts/computerOf.ts'
import { lastSegment } from '#shared/files/paths.ts'
import { resolveHostPath } from '#shared/files/resolveHostPath.ts'
import { longTextFileName } from '#shared/im/longText.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { base64ToBytes } from '#shared/text/base64.ts'
import { imVideoRefId } from '#shared/transcript/attachments/attachments.ts'
import type { ForwardPayload } from './payload.ts'

const readMs = 20_000
const uploadMs = 900_000
const mostMegabytes = 1024

type Image = NonNullable<ForwardPayload['images']>[number]

/** Puts what is forwarded into the relay's store: each file once, for all targets and all tries. */
export class ContentFiles {
  readonly #ids = new Map<string, string>()

  constructor(
    private readonly ctl: ComputerController,
    private readonly host: string | undefined,
    private readonly payload: ForwardPayload,
  ) {}

  /** The ids of the pictures and the video. */
  async attached(onBusy: (text: string) => void): Promise<string[]> {
    const { images = [], video } = this.payload
    const ids: string[] = []
    if (images.length > 0) onBusy(tr('正在上传图片…'))
    for (const [at, image] of images.entries())
      ids.push(await this.#once(`image ${at}`, () => this.#uploadImage(image, at + 1)))
    if (video) {
      onBusy(tr('正在上传视频…'))
      ids.push(await this.forPeople(await this.fromComputer(video.path, video.name), video.name))
    }
    return ids
  }

  /** The id of a file that lies on the computer. */
  fromComputer(path: string, name = lastSegment(path)): Promise<string> {
    const whole = resolveHostPath(path, this.payload.folder)
    return this.#once(`path ${whole}`, () => this.#uploadPath(whole, name || 'video.mp4'))
  }

  /** A file that the relay got from elsewhere; a copy of it if people could see where it was taken. */
  forPeople(id: string, name: string): Promise<string> {
    return this.#once(`people ${id}`, async () => {
      if (!(await tellsPlace(this.ctl, id))) return id
      const whole = await requireChatFile(this.ctl, id, 'video', uploadMs)
      return this.#upload(new File([whole], name, { type: whole.type }), tr('上传失败'))
    })
  }

  /** The id of a text file with words that are too many for a message. */
  ofText(text: string): Promise<string> {
    const type = 'text/plain;charset=utf-8'
    return this.#once('text', () => {
      this.#checkSignIn()
      return this.#upload(new File(['\ufeff', text], longTextFileName(Date.now()), { type }), tr('上传失败'))
    })
  }

  async #once(key: string, upload: () => Promise<string>) {
    const id = this.#ids.get(key) ?? (await upload())
    this.#ids.set(key, id)
    return id
  }

  async #uploadImage(image: Image, number: number) {
    this.#checkSignIn()
    const { dataBase64, mediaType = 'image/png' } = image.dataBase64 ? image : await this.#readImage(image)
    if (!dataBase64) throw new Error(tr('图片读取失败'))
    const extension = mediaType.split('/')[1]?.replace('jpeg', 'jpg') || 'png'
    const file = new File([base64ToBytes(dataBase64)], `image-${number}.${extension}`, { type: mediaType })
    return this.#upload(file, tr('图片上传失败'))
  }

  async #readImage({ source }: Image): Promise<Image> {
    if (!source) return {}
    const { ctl, host } = this
    const path = resolveHostPath(source, this.payload.folder)
    const edition = this.payload.editionOf?.(source)
    const read = (params: object) => computerOf(ctl, host ?? '').command('media.read', params, readMs)
    const reply = host
      ? loadHostImage({ account: ctl.account, host, path, edition, variant: 'full', read })
      : read({ path })
    const image = await reply.catch(() => undefined)
    return isRecord(image)
      ? { dataBase64: filledText(image.dataBase64), mediaType: filledText(image.mediaType) }
      : {}
  }

  /** The computer gives it to the relay by itself where it can; else it comes by way of the phone. */
  async #uploadPath(path: string, name: string) {
    const { ctl, host } = this
    const reply = await computerOf(ctl, host ?? '')
      .command('im.uploadSessionMedia', { path }, uploadMs)
      .catch(() => undefined)
    const fileId = isRecord(reply) ? filledText(reply.fileId) : undefined
    if (fileId) return fileId
    this.#checkSignIn()
    const found = await readHostFileToCache(ctl, path, {
      host: host ?? '',
      maxMegabytes: mostMegabytes,
      defaultMediaType: 'video/mp4',
      emptyMessage: tr('视频读取失败'),
      tooLargeMessage: tr('视频过大'),
    })
    try {
      const blob = found.file.kind === 'blob' ? found.file.blob : await (await fetch(found.url)).blob()
      const file = new File([blob], found.name || name, { type: found.mediaType })
      return await this.#upload(file, tr('视频上传失败'))
    } finally {
      found.release()
    }
  }

  async #upload(file: File, trouble: string) {
    const ref = await uploadImFileRef({ auth: lastingAuth(this.ctl), file }).catch(() => '')
    const id = imVideoRefId(ref)
    if (!id) throw new Error(trouble)
    return id
  }

  #checkSignIn() {
    if (!this.ctl.httpAuth()) throw new Error(tr('请先登录'))
  }
}
