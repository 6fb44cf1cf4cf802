import { useTr } from '#i18n/locale.ts'
import { useViewing } from '../MomentsHost.ts'
import type { MomentImage } from '../records/moment.ts'
import { MomentImageTile } from './MomentImageTile.tsx'
import { MomentVideoTeaser, PlayMark } from './MomentVideoTeaser.tsx'
import styles from './media.module.css'

interface Props {
  images: readonly MomentImage[]
  /** The post isn't out yet: there is nothing to open. */
  pending?: boolean
}

/** The photos of a post, or its video. */
export function PostMedia({ images, pending }: Props) {
  const tr = useTr()
  const { openImages: showImages } = useViewing()
  const video = images.find((image) => image.video)
  if (video && pending) {
    return (
      <div className={styles.video}>
        <MomentImageTile image={video} />
        <PlayMark />
      </div>
    )
  }
  if (video) return <MomentVideoTeaser image={video} />
  return (
    <div className={styles.grid} data-count={images.length}>
      {images.map((image, index) => (
        <button
          // biome-ignore lint/suspicious/noArrayIndexKey: the photos of a post keep their places.
          key={index}
          type="button"
          className={styles.tile}
          aria-label={tr('查看图片')}
          disabled={pending}
          onClick={() => showImages(images, index)}
        >
          <MomentImageTile image={image} fitted={images.length === 1} />
        </button>
      ))}
    </div>
  )
}
