/*
 * Shows who likes a post and the comments that came with it, each part only if it has something to
 * show. Every comment is a button: pressing your own leads to onDeleteComment, pressing another
 * person's leads to onComment with its author.
 */
import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { sameAccount } from '#shared/account/names.ts'
import { counted } from '#shared/text/translate.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { useMomentsHost } from '../MomentsHost.ts'
import type { Moment, MomentComment } from '../records/moment.ts'
import styles from './card.module.css'
import type { PostUses } from './MomentPostCard.tsx'

interface Props {
  post: Moment
  uses: Pick<PostUses, 'onComment' | 'onDeleteComment'>
}

/** Who likes a post, and what was said about it. */
export function PostTalk({ post, uses }: Props) {
  const tr = useTr()
  const { ctl, me } = useMomentsHost()
  const { displayNameOf } = useContactNameResolver(ctl)
  // The counts may exceed the lists that come with them. With a likeCount of 12 and 3 likes, the 3
  // names are followed by the total, 12, and not by the 9 left out. With a commentCount of 12 and
  // 3 comments, the last line does give the 9 that aren't shown.
  const { commentCount, comments, likeCount, likes } = post
  const press = (comment: MomentComment) =>
    sameAccount(comment.author, me)
      ? uses.onDeleteComment(post, comment)
      : uses.onComment(post, comment.author)
  return (
    <div className={styles.talk}>
      {likeCount > 0 && (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms
        <p role="group" aria-label={tr('赞')} className={styles.likes}>
          <Icon name="heart" size={14} full />
          <span>
            {likes.map(displayNameOf).join(', ')}
            {likeCount > likes.length && ` ${tr('等')} ${likeCount} ${tr('人')}`}
          </span>
        </p>
      )}
      {comments.map((comment) => (
        <button key={comment.id} type="button" className={styles.comment} onClick={() => press(comment)}>
          <span className={styles.speaker}>
            <bdi>{displayNameOf(comment.author)}</bdi>
            {comment.replyTo && (
              <>
                {` ${tr('回复')} `}
                <bdi>{displayNameOf(comment.replyTo)}</bdi>
              </>
            )}
            {': '}
          </span>
          <bdi>{comment.text}</bdi>
        </button>
      ))}
      {commentCount > comments.length && (
        <p className={styles.speaker}>
          {tr('还有')} {counted(commentCount - comments.length, tr('条评论'))}
        </p>
      )}
    </div>
  )
}
