import { useTr } from '#i18n/locale.ts'
import { TextArea } from '#ui/kit/TextField.tsx'
import { useStore } from '#ui/useStore.ts'
import { answerDrafts } from './answerDrafts.ts'
import styles from './UnsentAnswer.module.css'

/** What was being written when the question ended can still be taken elsewhere. */
export function UnsentAnswer({ id }: { id: string }) {
  const tr = useTr()
  const typed = useStore(answerDrafts, ({ drafts }) => drafts.get(id)?.typed)
  if (!typed) return null
  return (
    <div className={styles.unsent}>
      <TextArea label={tr('你写下的内容')} readOnly value={typed} onChange={() => {}} />
    </div>
  )
}
