import { useTr } from '#i18n/locale.ts'
import { Chip } from '#ui/kit/Chip.tsx'
import type { MailDraft } from '../engine/mailRecords.ts'
import styles from './WrittenMails.module.css'

interface Props {
  drafts: readonly MailDraft[]
  onOpen: (draft: MailDraft) => void
}

/** Drafts to go on with, for a line that scrolls sideways. */
export function DraftChips({ drafts, onOpen }: Props) {
  const tr = useTr()
  return drafts.map((draft) => (
    <Chip key={draft.id} icon="pencil" onClick={() => onOpen(draft)}>
      <span className={styles.draft}>
        {tr('草稿')}: {draft.subject || tr('(无主题)')}
      </span>
    </Chip>
  ))
}
