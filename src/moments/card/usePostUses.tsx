import { type ReactNode, useState } from 'react'
import { ReportSheet } from '#people/reports/ReportSheet.tsx'
import { MomentVisibilitySheet } from '../compose/MomentVisibilitySheet.tsx'
import { useMomentsHost } from '../MomentsHost.ts'
import type { CommentDraft } from '../posts/CommentDraft.ts'
import type { MomentAudience, MomentVisibility } from '../records/audience.ts'
import type { Moment, MomentComment } from '../records/moment.ts'
import { CommentBar } from './CommentBar.tsx'
import type { PostUses } from './MomentPostCard.tsx'
import { asksToDelete } from './questions.ts'

type Open = { report: Moment } | { report?: undefined; post: Moment }

/** What can be done with the posts of a screen, and what that opens over it. */
export function usePostUses(
  draft: CommentDraft,
  onOpenUser: (username: string) => void,
  /** The user deletes one. */
  onDelete?: () => void,
): { uses: PostUses; layers: ReactNode } {
  const { ctl, left, moments } = useMomentsHost()
  const { acts } = moments
  const [open, setOpen] = useState<Open>()
  const close = () => setOpen(undefined)
  const setVisibility = async (post: Moment, visibility: MomentVisibility, audience: MomentAudience) => {
    close()
    const isTaken = await acts.setVisibility(post, visibility, audience)
    // The choice is there for another try.
    if (!isTaken) setOpen((now) => now ?? { post: { ...post, visibility, audience } })
  }
  const uses: PostUses = {
    onOpenUser,
    onComment: draft.open,
    onDeleteComment: async (post: Moment, comment: MomentComment) => {
      if (await asksToDelete('删除这条评论?', left())) await acts.removeComment(post, comment)
    },
    onDelete: async (post) => {
      if (!(await asksToDelete('删除这条动态?', left()))) return
      onDelete?.()
      await acts.remove(post)
    },
    onSetVisibility: (post) => setOpen({ post }),
    onReport: (report) => setOpen({ report }),
  }
  const layers = (
    <>
      <CommentBar draft={draft} />
      {open?.report && (
        <ReportSheet
          ctl={ctl}
          target={{ kind: 'moment', id: open.report.id }}
          subject={open.report.text}
          onClose={close}
        />
      )}
      {open && !open.report && (
        <MomentVisibilitySheet
          value={open.post.visibility}
          audience={open.post.audience}
          onClose={close}
          onDone={(visibility, audience) => void setVisibility(open.post, visibility, audience)}
        />
      )}
    </>
  )
  return { uses, layers }
}
