/*
 * Builds the callbacks that the post cards of one screen need, together with the layers these
 * open. The caller has to render the returned layers, or reporting and choosing a visibility would
 * show nothing. Both kinds of deletion wait for a confirmed question before they reach acts.
 */
import type { ReactNode } from 'react'
import { ReportSheet } from '#people/reports/ReportSheet.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { MomentVisibilitySheet } from '../compose/MomentVisibilitySheet.tsx'
import { useMomentsHost } from '../MomentsHost.ts'
import type { CommentDraft } from '../posts/CommentDraft.ts'
import type { MomentAudience, MomentVisibility } from '../records/audience.ts'
import type { Moment, MomentComment } from '../records/moment.ts'
import { CommentBar } from './CommentBar.tsx'
import type { PostUses } from './MomentPostCard.tsx'
import { useQuestions } from './useQuestions.ts'

/** What can be done with the posts of a screen, and what that opens over it. */
export function usePostUses(
  draft: CommentDraft,
  onOpenUser: (username: string) => void,
  /** The user deletes one. */
  onDelete?: () => void,
): { uses: PostUses; layers: ReactNode } {
  const { ctl, moments } = useMomentsHost()
  const { acts } = moments
  const { asksToDelete } = useQuestions()
  const reporting = useOver<Moment>()
  // isBack marks a sheet that was reopened after a change wasn't taken; it is passed on as
  // unasked.
  const choosing = useOver<{ post: Moment; isBack?: boolean }>()
  const setVisibility = async (post: Moment, visibility: MomentVisibility, audience: MomentAudience) => {
    const isTaken = await acts.setVisibility(post, visibility, audience)
    // The choice is there for another try.
    const isFree = !reporting.snapshot().now && !choosing.snapshot().now
    // Opens with the choice just made laid over the post, not with the post's present visibility.
    // The snapshots are read after the await, so a sheet opened in the meantime isn't replaced.
    if (!isTaken && isFree) choosing.open({ post: { ...post, visibility, audience }, isBack: true })
  }
  const uses: PostUses = {
    onOpenUser,
    onComment: draft.open,
    onDeleteComment: async (post: Moment, comment: MomentComment) => {
      if (await asksToDelete('删除这条评论?')) await acts.removeComment(post, comment)
    },
    onDelete: async (post) => {
      if (!(await asksToDelete('删除这条动态?'))) return
      // Called once the user has confirmed and before the removal is awaited, so the screen can
      // react at once, whatever the removal comes to.
      onDelete?.()
      await acts.remove(post)
    },
    onSetVisibility: (post) => choosing.open({ post }),
    onReport: reporting.open,
  }
  const layers = (
    <>
      <CommentBar draft={draft} />
      <Opened over={reporting}>
        {({ id, text }, close) => (
          <ReportSheet ctl={ctl} target={{ kind: 'moment', id }} subject={text} onClose={close} />
        )}
      </Opened>
      <Opened over={choosing}>
        {({ isBack, post }, close) => (
          <MomentVisibilitySheet
            value={post.visibility}
            audience={post.audience}
            unasked={isBack}
            onClose={close}
            onDone={(visibility, audience) => void setVisibility(post, visibility, audience)}
          />
        )}
      </Opened>
    </>
  )
  return { uses, layers }
}
