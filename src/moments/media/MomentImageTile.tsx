import { useRef, useState } from 'react'
import { useLoadedPicture } from '#media/cards/useLoadedPicture.ts'
import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import { useMomentsHost } from '../MomentsHost.ts'
import type { MomentImage } from '../records/moment.ts'
import { fitImageBox, momentImageSizes, singleImageBox } from './fitImageBox.ts'
import styles from './media.module.css'
import { previewOf } from './momentPicture.ts'
import { useNearView } from './useNearView.ts'

interface Props {
  image: MomentImage
  /** It stands alone and keeps its shape; otherwise it fills the room that it is given. */
  fitted?: boolean
}

/** A picture of a post, or of its video. It is fetched once it is nearly in sight. */
export function MomentImageTile({ image, fitted }: Props) {
  const { ctl } = useMomentsHost()
  const place = useRef<HTMLSpanElement>(null)
  const [known, setKnown] = useState(() => momentImageSizes.read(image.file))
  const loader = image.localUrl ? undefined : previewOf(ctl, image)
  const loaded = useLoadedPicture(loader, useNearView(place))
  const url = image.localUrl || loaded.url
  const isFailed = !url && (loaded.failed || !loader)
  const size = fitted && known ? fitImageBox(known, singleImageBox) : undefined
  return (
    <span
      ref={place}
      className={styles.picture}
      data-fitted={fitted || undefined}
      data-waiting={(!url && !isFailed) || undefined}
      style={size}
    >
      {url && (
        <GivenPicture
          src={url}
          alt=""
          onError={loaded.broken}
          onLoad={({ currentTarget: { naturalHeight: height, naturalWidth: width } }) => {
            if (fitted && momentImageSizes.record(image.file || url, { width, height }))
              setKnown({ width, height })
          }}
        />
      )}
    </span>
  )
}
