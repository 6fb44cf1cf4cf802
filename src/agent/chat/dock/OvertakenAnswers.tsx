import { answerDrafts } from '#attention/answer/answerDrafts.ts'
import { UnsentAnswer } from '#attention/answer/UnsentAnswer.tsx'
import { useTr } from '#i18n/locale.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Button } from '#ui/kit/Button.tsx'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import styles from './DockNote.module.css'
import { DockNote } from './DockNote.tsx'

/** The questions that were answered elsewhere while somebody was writing here. */
export function useOvertakenAnswers({ run }: ConversationCoordinator) {
  const ids = useStore(run, ({ overtaken }) => overtaken)
  const drafts = useStore(answerDrafts, ({ drafts }) => drafts)
  return ids.filter((id) => drafts.get(id)?.typed)
}

/** Their words can still be taken elsewhere. */
export function OvertakenAnswers({ ids }: { ids: readonly string[] }) {
  const tr = useTr()
  return ids.map((id) => (
    <div key={id} ref={ignoreEarlyTaps} className={styles.held}>
      <DockNote>
        <UnsentAnswer id={id} />
        <Button kind="text" onClick={() => answerDrafts.drop(id)}>
          {tr('清除')}
        </Button>
      </DockNote>
    </div>
  ))
}
