/*
 * Shows the account deletion form in a sheet and ties the progress of the deletion to whether the
 * sheet may close. The form works on the same AccountDeletion object that the sheet watches, so
 * its busy flag holds the sheet open while a request runs. Success leaves through onDeleted, and
 * signing in again closes the sheet before it signs out.
 */
import { useState } from 'react'
import { AccountDeletionForm } from '#account/security/AccountDeletionForm.tsx'
import { AccountDeletion, type DeletedAccount } from '#account/security/accountDeletion.ts'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'

interface Props {
  ctl: MultiNodeController
  close: Close
  /** The account is gone for good. */
  onDeleted: (deleted: DeletedAccount) => void
  onSignOut: () => void
}

export function AccountDeletionSheet({ ctl, close, onDeleted, onSignOut }: Props) {
  const tr = useTr()
  // The initializer keeps one deletion for as long as the sheet is mounted, so a re-render can't
  // drop one in progress. The failure text is translated once, here.
  const [deletion] = useState(() => new AccountDeletion(ctl, onDeleted, tr('注销失败,稍后再试')))
  const { busy } = useStore(deletion)
  return (
    <Sheet
      title={tr('注销账号')}
      // How a deletion ends is told here, so only its own button closes the sheet meanwhile.
      close={close}
      mayClose={() => !busy}
      controls={<IconButton icon="close" label={tr('关闭')} onClick={close} />}
    >
      <AccountDeletionForm
        ctl={ctl}
        form={deletion}
        wording="settings"
        onRelogin={() => {
          close()
          onSignOut()
        }}
      />
    </Sheet>
  )
}
