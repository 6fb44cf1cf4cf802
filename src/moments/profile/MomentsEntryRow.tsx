/*
 * Shows a row whose value previews the latest post by its pictures or, when it has none, by its
 * text.
 */
import { useTr } from '#i18n/locale.ts'
import { Row } from '#ui/kit/Row.tsx'
import { MomentImageTile } from '../media/MomentImageTile.tsx'
import { PlayMark } from '../media/MomentVideoTeaser.tsx'
import type { LatestMoment, Moment } from '../records/moment.ts'
import styles from './profile.module.css'

const shownImages = 2

interface Props {
  latest: LatestMoment | undefined
  onOpen: () => void
}

/** Leads to what somebody has posted; nothing for whom that isn't meant. */
export function MomentsEntryRow({ latest, onOpen }: Props) {
  const tr = useTr()
  if (latest && !latest.visible) return null
  // While `latest` is undefined the row stands without a value; the placeholder text is for a
  // visible `latest` that holds no moment.
  const preview = latest && (latest.moment ? <Preview post={latest.moment} /> : tr('还没有动态'))
  return <Row icon="image" title={tr('朋友圈')} value={preview} short onClick={onOpen} />
}

function Preview({ post: { images, text } }: { post: Moment }) {
  // A video takes the whole preview, wherever it stands among the images. Three images without one
  // show the first two.
  const video = images.find((image) => image.video)
  if (images.length === 0) return <span className={styles.text}>{text}</span>
  return (
    <span className={styles.images}>
      {(video ? [video] : images.slice(0, shownImages)).map((image) => (
        <span key={image.file} className={styles.image}>
          <MomentImageTile image={image} />
          {video && <PlayMark small />}
        </span>
      ))}
    </span>
  )
}
