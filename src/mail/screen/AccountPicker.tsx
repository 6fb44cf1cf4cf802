/*
 * Puts the account options in a sheet that closes itself once a mailbox is picked; the rows for
 * editing and adding only call onEdit, so what becomes of the sheet then is up to its owner.
 */
import { useTr } from '#i18n/locale.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import type { MailAccountRow } from '../engine/mailRecords.ts'
import type { AccountList } from './AccountList.ts'
import { AccountOptions } from './AccountOptions.tsx'

interface Props {
  accounts: AccountList
  onEdit: (account?: MailAccountRow) => void
  onClose: Close
}

/** Changes to another mailbox. */
export function AccountPicker({ accounts, onEdit, onClose }: Props) {
  const tr = useTr()
  return (
    <Sheet title={tr('切换邮箱')} close={onClose}>
      <AccountOptions accounts={accounts} onChosen={onClose} onEdit={onEdit} />
    </Sheet>
  )
}
