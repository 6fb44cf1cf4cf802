import { readHostFileToCache } from '#files/computer/readHostFileToCache.ts'
import { loadHostImage } from '#files/mediaCaches.ts'
import { tellsPlace } from '#files/place/tellsPlace.ts'
import { withoutPlace } from '#files/place/withoutPlace.ts'
import { downloadTimeoutMs, lastingAuth, loadChatFile } from '#files/relay/chatFiles.ts'
import { isForeignPageFile } from '#files/relay/isForeignPageFile.ts'
import { uploadImFileRef } from '#files/relay/uploadImFileRef.ts'
import { tr } from '#i18n/locale.ts'
import { type ComputerController, computerOf } from '#relay/hosts/computerOf.ts'
import { mimeForSave } from '#shared/files/mediaTypes.ts'
import { lastSegment } from '#shared/files/paths.ts'
import { resolveHostPath } from '#shared/files/resolveHostPath.ts'
import { longTextFileName } from '#shared/im/longText.ts'
import { isPassing } from '#shared/isUncertain.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { base64ToBytes } from '#shared/text/base64.ts'
import { imVideoRefId } from '#shared/transcript/attachments/attachments.ts'
import type { ForwardPayload } from './payload.ts'

const readMs = 20_000
const uploadMs = 900_000
const mostMegabytes = 1024

type Image = NonNullable<ForwardPayload['images']>[number]

/** Photos whose format has room for the place. */
const photoNames = /\.(?:jpe?g|png|webp|hei[cf])$/i

/** Pages tell no place, and look like one that somebody in between has sent in place of a film. */
const pageNames = /\.html?$/i

/** Puts what is forwarded into the relay's store: each file once, for all targets and all tries. */
export class ContentFiles {
  readonly #ids = new Map<string, string>()

  constructor(
    private readonly ctl: ComputerController,
    private readonly host: string | undefined,
    private readonly payload: ForwardPayload,
    /** Asks whether people may see where a film was taken. */
    private readonly mayTellPlace = async () => false,
  ) {}

  /** The ids of the pictures and the video. */
  async attached(onBusy: (text: string) => void, isForPeople: boolean): Promise<string[]> {
    const { images = [], video } = this.payload
    const ids: string[] = []
    if (images.length > 0) onBusy(tr('正在上传图片…'))
    for (const [at, image] of images.entries())
      ids.push(await this.#once(`image ${at}`, () => this.#uploadImage(image, at + 1)))
    if (video) {
      onBusy(tr('正在上传视频…'))
      const id = await this.fromComputer(video.path, video.name)
      ids.push(isForPeople ? await this.forPeople(id, video.name) : id)
    }
    return ids
  }

  /** The id of a file that lies on the computer. */
  fromComputer(path: string, name = lastSegment(path)): Promise<string> {
    const whole = resolveHostPath(path, this.payload.folder)
    return this.#once(`path ${whole}`, () => this.#uploadPath(whole, name || 'video.mp4'))
  }

  /**
   * A file that the relay got from elsewhere; a copy of it if people could see where it was taken. A film, which is too
   * large for that, stays as it is, if the user wants that.
   */
  forPeople(id: string, name: string): Promise<string> {
    return this.#once(`people ${id}`, async () => {
      if (pageNames.test(name)) return id
      // A photo that was seen in its chat is on the phone.
      if (!photoNames.test(name) && !(await tellsPlace(this.ctl, id))) return id
      if (!mimeForSave(name).startsWith('video/')) return this.#withoutPlace(id, name)
      if (await this.mayTellPlace()) return id
      throw new Error(tr('视频带有拍摄地点，没有转发'))
    })
  }

  async #withoutPlace(id: string, name: string) {
    const whole = await loadChatFile(this.ctl, id, 'image', downloadTimeoutMs())
    if (!whole) throw new Error(tr('请先登录'))
    if (!(whole instanceof Blob)) {
      if (isPassing(whole)) throw new Error(`${tr('下载失败')}(HTTP ${whole.status})`)
      // The relay says itself why it doesn't pass it on.
      return id
    }
    if (await isForeignPageFile(whole)) throw new Error(tr('网络错误'))
    const file = await withoutPlace(whole)
    return file === whole ? id : this.#upload(new File([file], name, { type: file.type }), tr('上传失败'))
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
