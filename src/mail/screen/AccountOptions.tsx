/*
 * Renders the mailboxes as rows to pick from, and below them the rows that edit the shown account
 * or add one. A tap goes to AccountList.select, which keeps the id and publishes the new
 * selection, so the mark moves because the store changed and not through state of its own.
 * onChosen runs right after that, which lets a surrounding sheet close.
 */
import { useTr } from '#i18n/locale.ts'
import { Row } from '#ui/kit/Row.tsx'
import { useStore } from '#ui/useStore.ts'
import type { MailAccountRow } from '../engine/mailRecords.ts'
import { MailAccountTile } from '../icons/MailAccountIconView.tsx'
import type { AccountList } from './AccountList.ts'
import styles from './AccountOptions.module.css'

interface Props {
  accounts: AccountList
  onChosen?: () => void
  /** Opens the form of an account, or an empty one. */
  onEdit: (account?: MailAccountRow) => void
}

/**
 * A label of blanks counts as none: the part before the @ is shown then, and the whole address if
 * that part is empty.
 */
export const mailAccountDisplayName = ({ label, email }: Pick<MailAccountRow, 'label' | 'email'>) =>
  label?.trim() || email.split('@')[0] || email

/** The user's mailboxes to choose from, and what changes them. */
export function AccountOptions({ accounts: list, onChosen, onEdit }: Props) {
  const tr = useTr()
  const { accounts = [], selected } = useStore(list)
  const choose = (id: string) => {
    list.select(id)
    onChosen?.()
  }
  return (
    <div className={styles.options}>
      <div className={styles.group}>
        {accounts.map((account) => (
          <Row
            key={account.id}
            leading={<MailAccountTile {...account} />}
            title={mailAccountDisplayName(account)}
            note={<span className={styles.address}>{account.email}</span>}
            selected={account.id === selected?.id}
            onClick={() => choose(account.id)}
          />
        ))}
      </div>
      <div className={styles.group}>
        {selected && (
          <Row icon="pencil" title={tr('编辑邮箱')} leads="nowhere" onClick={() => onEdit(selected)} />
        )}
        <Row icon="plus" title={tr('添加邮箱')} leads="nowhere" onClick={() => onEdit()} />
      </div>
    </div>
  )
}
