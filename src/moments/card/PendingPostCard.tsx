/*
 * Shows a post that is still in the queue in the same frame as one that is out, by turning it into
 * the few fields that the frame needs. While it is on its way it is faded and has just a label;
 * once it has failed, the label becomes a button to edit it, with another to discard it.
 */
import { useTr } from '#i18n/locale.ts'
import type { PendingMoment } from '../queue/PostQueue.ts'
import type { Moment } from '../records/moment.ts'
import styles from './card.module.css'
import { PostFrame } from './PostFrame.tsx'
import { pendingMomentLabel } from './pendingMomentLabel.ts'

interface Props {
  post: PendingMoment
  onOpenUser: (username: string) => void
  onEditFailed: (post: PendingMoment) => void
  onDiscard: (post: PendingMoment) => void
}

/**
 * A picture that isn't uploaded has no `fileId` yet and is shown from its local URL. A video
 * without measures gets zeros, so that it still counts as a video: `{ kind: 'video', url: 'blob:x'
 * }` becomes `file: ''`, `localUrl: 'blob:x'` and a `video` of zeros.
 */
const pendingAsMoment = ({
  author,
  picks,
  text,
}: PendingMoment): Pick<Moment, 'author' | 'images' | 'text'> => ({
  author,
  text,
  images: picks.map(({ fileId = '', kind, url, video }) => ({
    file: fileId,
    ...(url && { localUrl: url }),
    ...(kind === 'video' && { video: video ?? { durationMs: 0, width: 0, height: 0 } }),
  })),
})

/** A post on its way to the relay. */
export function PendingPostCard({ post, onOpenUser, onEditFailed, onDiscard }: Props) {
  const tr = useTr()
  const isFailed = post.status === 'failed'
  const label = pendingMomentLabel(post, tr)
  return (
    <PostFrame post={pendingAsMoment(post)} onOpenUser={onOpenUser} pending faded={!isFailed}>
      <footer className={styles.foot} role="status">
        {isFailed ? (
          <>
            <button type="button" className={styles.failure} onClick={() => onEditFailed(post)}>
              {label}
            </button>
            <button type="button" className={styles.footButton} onClick={() => onDiscard(post)}>
              {tr('删除')}
            </button>
          </>
        ) : (
          label
        )}
      </footer>
    </PostFrame>
  )
}
