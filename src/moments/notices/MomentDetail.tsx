/*
 * Shows the post with the given id by treating it as a list of at most one row. The store for that
 * id gives both the row and the loading state, and one hook gives the card's uses and the layers,
 * which are rendered beside the list and not in it.
 */
import { useTr } from '#i18n/locale.ts'
import { Listed } from '#ui/kit/Listed.tsx'
import { useStore } from '#ui/useStore.ts'
import { MomentPostCard } from '../card/MomentPostCard.tsx'
import { usePostUses } from '../card/usePostUses.tsx'
import { MomentSkeleton } from '../feed/MomentSkeleton.tsx'
import { useMomentsHost } from '../MomentsHost.ts'

interface Props {
  id: string
  onClose: () => void
}

/** One post by itself. */
export function MomentDetail({ id, onClose }: Props) {
  const tr = useTr()
  const { moments, openPerson } = useMomentsHost()
  const one = moments.postOf(id)
  const { posts, ...state } = useStore(one)
  const { uses, layers } = usePostUses(moments.commentOn(`post ${id}`), openPerson, onClose)
  // Undefined when there are no rows, and then no card is rendered.
  const [post] = posts
  return (
    <>
      <Listed
        list={{ ...state, rows: posts }}
        scene="message"
        waiting={<MomentSkeleton />}
        empty={tr('这条动态已删除或不可见')}
        action={{ label: tr('返回'), onClick: onClose }}
        onRetry={() => void one.load()}
      >
        {post && <MomentPostCard post={post} uses={uses} />}
      </Listed>
      {layers}
    </>
  )
}
