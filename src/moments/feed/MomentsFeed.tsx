import { useTr } from '#i18n/locale.ts'
import { EmptyState, ErrorState } from '#ui/kit/EmptyState.tsx'
import { RowBoundary } from '#ui/RowBoundary.tsx'
import { useRetries } from '#ui/useRetries.ts'
import { useStore } from '#ui/useStore.ts'
import { MomentPostCard } from '../card/MomentPostCard.tsx'
import { PendingPostCard } from '../card/PendingPostCard.tsx'
import { usePostUses } from '../card/usePostUses.tsx'
import { useQuestions } from '../card/useQuestions.ts'
import { useMomentsHost } from '../MomentsHost.ts'
import type { PendingMoment } from '../queue/PostQueue.ts'
import styles from './feed.module.css'
import { MomentSkeleton } from './MomentSkeleton.tsx'
import { MomentsCoverHeader } from './MomentsCoverHeader.tsx'
import { NoticesPill } from './NoticesPill.tsx'

const pageSize = 20

/** Posts of the user that aren't out yet. */
function usePendingMoments() {
  const { queue } = useMomentsHost().moments
  return useStore(queue).posts.filter((post) => queue.isOwn(post) && !post.isUnwanted)
}

interface Props {
  /** Whose posts they are; without it everybody's. */
  author?: string
  onOpenUser: (username: string) => void
}

/** The posts of everybody, or of one person, newest first. */
export function MomentsFeed({ author, onOpenUser }: Props) {
  const tr = useTr()
  const { compose, me, moments } = useMomentsHost()
  const { asksToDiscard } = useQuestions()
  const feed = moments.feedOf(author)
  const { error, isLoaded, isLoading, more, posts } = useStore(feed)
  const { uses, layers } = usePostUses(moments.commentOn(`feed ${author ?? ''}`), onOpenUser)
  const isOwnFeed = (author ?? me) === me
  const pending = usePendingMoments()
  const queued = isOwnFeed ? pending : []
  useRetries(error !== '', feed.refresh)

  const edit = (post: PendingMoment) => {
    moments.composing.resume(post)
    compose()
  }
  const discard = async ({ key }: PendingMoment) => {
    if (await asksToDiscard()) await moments.discard(key)
  }
  const isEmpty = posts.length + queued.length === 0
  return (
    <div className={styles.feed}>
      <MomentsCoverHeader username={author ?? me} onOpenUser={onOpenUser} />
      {author === undefined && <NoticesPill />}
      {queued.map((post) => (
        <PendingPostCard
          key={post.key}
          post={post}
          onOpenUser={onOpenUser}
          onEditFailed={edit}
          onDiscard={discard}
        />
      ))}
      {isEmpty && error && (
        <ErrorState scene="message" message={error} busy={isLoading} onRetry={() => void feed.refresh()} />
      )}
      {isEmpty && !error && !isLoaded && <MomentSkeleton />}
      {isEmpty && !error && isLoaded && (
        <EmptyState
          scene="profile"
          text={tr(author === undefined ? '还没有动态 —— 发一条试试' : 'ta 还没有发过动态')}
        />
      )}
      {posts.map((post) => (
        <RowBoundary key={post.id} record={post}>
          <MomentPostCard post={post} uses={uses} />
        </RowBoundary>
      ))}
      {posts.length > 0 && (more || posts.length >= pageSize) && (
        <p className={styles.end} role="status">
          {tr(more ? '加载中…' : '没有更多了')}
        </p>
      )}
      {layers}
    </div>
  )
}
