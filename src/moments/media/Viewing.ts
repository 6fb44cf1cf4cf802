import type { SignedIn } from '#files/relay/chatFiles.ts'
import { videoObjectUrl } from '#files/relay/chatMedia.ts'
import { tr } from '#i18n/locale.ts'
import { Store } from '#shared/Store.ts'
import { showToast } from '#ui/layers/toast.ts'
import type { MomentImage } from '../records/moment.ts'

interface View {
  images: { list: readonly MomentImage[]; index: number } | undefined
  video: { url: string; name: string; muted: boolean } | undefined
  /** File id of a video that is still on its way. */
  loading: string | undefined
}

const videoNameOf = ({ name = 'video.mp4' }: MomentImage) => name

/** What is open on the whole screen. */
export class Viewing extends Store<View> {
  constructor(private readonly ctl: SignedIn) {
    super({ images: undefined, video: undefined, loading: undefined })
  }

  close = () => this.change({ images: undefined, video: undefined, loading: undefined })

  openImages = (list: readonly MomentImage[], index: number) =>
    this.change({ images: { list, index }, loading: undefined })

  turn = (step: number) => {
    const { images } = this.snapshot()
    if (images) this.change({ images: { ...images, index: images.index + step } })
  }

  /** Opens once it is there, if `isWanted` then. */
  openVideo = async (image: MomentImage, isWanted: () => boolean, muted = false) => {
    const { file } = image
    if (this.snapshot().loading === file) return
    this.change({ loading: file })
    const name = videoNameOf(image)
    const url = await videoObjectUrl(this.ctl, file, name).catch(() => undefined)
    if (this.snapshot().loading !== file) return
    this.change({ loading: undefined })
    if (!isWanted()) return
    if (url) this.change({ video: { url, name, muted } })
    else showToast(tr('视频加载失败'))
  }
}
