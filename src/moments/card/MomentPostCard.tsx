/*
 * Draws one post with its time, its menu and, if there are any likes or comments, the talk
 * beneath. Only liking is done right here, through `moments.acts`; everything else is handed to
 * the screen through `uses`, which can open a sheet or ask a question first. What the menu and the
 * footer offer depends on whether the post is the user's own.
 */
import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { sameAccount } from '#shared/account/names.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { MenuButton, type MenuItem } from '#ui/kit/Menu.tsx'
import { useNow } from '#ui/useNow.ts'
import { useMomentsHost } from '../MomentsHost.ts'
import { momentTimeLabel, visibilityBadgeOf } from '../records/labels.ts'
import type { Moment, MomentComment } from '../records/moment.ts'
import styles from './card.module.css'
import { PostFrame } from './PostFrame.tsx'
import { PostTalk } from './PostTalk.tsx'

/** What the screen around a post does for it. */
export interface PostUses {
  onOpenUser: (username: string) => void
  /**
   * `replyTo` is left out when the comment is for the post and not for somebody's comment.
   */
  onComment: (post: Moment, replyTo?: string) => void
  onDeleteComment: (post: Moment, comment: MomentComment) => void
  /**
   * The card only reports the tap: the post goes once the user has confirmed it.
   */
  onDelete: (post: Moment) => void
  onSetVisibility: (post: Moment) => void
  onReport: (post: Moment) => void
}

/** A post with all that was said about it. */
export function MomentPostCard({ post, uses }: { post: Moment; uses: PostUses }) {
  const tr = useTr()
  // Renders again each minute, so that the time label keeps up while the post stays on screen.
  const now = useNow(60_000)
  const { ctl, me, moments } = useMomentsHost()
  const author = useContactNameResolver(ctl).displayNameOf(post.author)
  const isOwn = sameAccount(post.author, me)
  const isLiked = post.likes.includes(me)
  // False for the posts of others: who may see a post is shown to its author alone.
  const badge = isOwn && visibilityBadgeOf(post.visibility, post.audience, tr)
  const items: MenuItem[] = [
    {
      icon: 'heart',
      label: tr(isLiked ? '取消' : '赞'),
      ...(isLiked && { about: tr('赞') }),
      // Says which state is wanted instead of switching it, so two taps on the same render ask for
      // the same thing.
      onSelect: () => void moments.acts.like(post, !isLiked),
    },
    { icon: 'squarePencil', label: tr('评论'), onSelect: () => uses.onComment(post) },
    isOwn
      ? { icon: 'users', label: tr('谁可以看'), onSelect: () => uses.onSetVisibility(post) }
      : { icon: 'flag', label: tr('举报'), onSelect: () => uses.onReport(post) },
  ]
  return (
    <PostFrame post={post} onOpenUser={uses.onOpenUser}>
      <footer className={styles.foot}>
        <time dateTime={new Date(post.createdAt).toISOString()}>
          {momentTimeLabel(post.createdAt, now, tr)}
        </time>
        {badge && (
          <span className={styles.badge}>
            {post.visibility === 'private' && <Icon name="ban" size={12} />}
            {badge}
          </span>
        )}
        {isOwn && (
          <button type="button" className={styles.footButton} onClick={() => uses.onDelete(post)}>
            {tr('删除')}
          </button>
        )}
        <span className={styles.menu}>
          <MenuButton icon="dots" tone="dim" label={tr('赞或评论')} aria-description={author} items={items} />
        </span>
      </footer>
      {post.likeCount + post.commentCount > 0 && <PostTalk post={post} uses={uses} />}
    </PostFrame>
  )
}
