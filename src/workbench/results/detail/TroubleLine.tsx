/*
 * Draws one alert line with a retry button for an open result, and nothing while no text is set.
 * The result's own stores supply the texts, and the first one that isn't empty wins.
 */
import { Button } from '#ui/kit/Button.tsx'
import { useStore } from '#ui/useStore.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import { canPost } from './CommentWriting.ts'
import type { OpenResult } from './OpenResult.ts'
import styles from './ResultDetail.module.css'

/** What went wrong last. What somebody has done themselves comes before what the app has tried. */
export function TroubleLine({ open }: { open: OpenResult }) {
  const tr = useWorkbenchTr()
  const { isBusy, problem } = useStore(open.acts)
  const { error } = useStore(open)
  const { hits } = useStore(open.search)
  // While a search has hits, their error is read in place of the discussion's.
  const readError = useStore(hits ?? open.discussion, (view) => view.error)
  const { draft } = useStore(open.writing.draft)
  const { reply } = useStore(open.writing)
  const { uploads } = useStore(open.writing.uploads)
  const text = problem?.text || error || readError
  if (!text) return null
  // A failed post alone isn't enough: canPost has to agree with what is in the field now, or the
  // button calls retry instead.
  const postsAgain = problem?.wasPost && canPost(draft, reply, uploads)
  return (
    <div role="alert" className={styles.trouble}>
      <span>{text}</span>
      <Button
        kind="text"
        size="small"
        disabled={isBusy}
        onClick={() => void (postsAgain ? open.send() : open.retry())}
      >
        {tr('重试')}
      </Button>
    </div>
  )
}
