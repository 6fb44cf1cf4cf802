/*
 * Joins the mail list with what opens over it: pages for reading and writing, and a sheet with
 * either the account picker or the account form. The pages belong to the desk, the sheet to the
 * state of this component. A tap in the list makes the desk open a page, which pageFor turns into
 * a reader or a composer. A saved form closes its sheet and goes back through the desk, which
 * reads the accounts again.
 */
import { useState } from 'react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { type Close, Opened, useOver } from '#ui/layers/Over.tsx'
import { PageStack } from '#ui/panes/PageStack.tsx'
import { useStore } from '#ui/useStore.ts'
import { mailDirectoryOf } from '../accounts/mailDirectoryOf.ts'
import { MailCompose } from '../compose/MailCompose.tsx'
import type { MailAccountRow } from '../engine/mailRecords.ts'
import { MailReader } from '../reader/MailReader.tsx'
import { AccountForm, type FormParts } from '../setup/AccountForm.ts'
import { AccountSheet } from '../setup/AccountSheet.tsx'
import { AccountPicker } from './AccountPicker.tsx'
import type { MailDesk, MailPage } from './MailDesk.ts'
import { MailHome } from './MailHome.tsx'

interface Props {
  ctl: MultiNodeController
  desk: MailDesk
  onBack: () => void
}

/** The account whose form is open, or none yet. */
type MailSheet = 'accounts' | { account: MailAccountRow | undefined }

/** The list of mails with the pages and sheets that it leads to. */
export function MailPages({ ctl, desk, onBack }: Props) {
  const over = useOver<MailSheet>()
  const isSheetOpen = useStore(over, ({ now }) => now !== undefined)
  const { accounts = [] } = useStore(desk.accounts)
  // Wrapping the account keeps an empty form, { account: undefined }, apart from having no sheet
  // open, which is plain undefined.
  const openForm = (account?: MailAccountRow) => over.open({ account })

  const pageFor = (page: MailPage, back: () => void) => {
    if (page.written) {
      // The sender is shown once the list holds an account other than the one this mail leaves
      // from. With that one alone, or before the list is read, it is not.
      const from = page.written.account.id
      const close = () => desk.pages.close(page)
      return (
        <MailCompose
          mail={page.written}
          showsSender={accounts.some(({ id }) => id !== from)}
          onBack={back}
          onSent={desk.hearSent}
          onDeleted={close}
        />
      )
    }
    // An answer is written from the account of the mail's own page, even if the list shows another
    // one by now.
    const { mail, row } = page
    return (
      <MailReader mail={mail} row={row} onBack={back} onAnswer={(begun) => desk.write(mail.account, begun)} />
    )
  }
  return (
    <>
      <PageStack
        pages={desk.pages}
        render={pageFor}
        list={
          <MailHome
            ctl={ctl}
            desk={desk}
            isSheetOpen={isSheetOpen}
            onBack={onBack}
            onChooseAccount={() => over.open('accounts')}
            onEditAccount={openForm}
          />
        }
      />
      <Opened over={over}>
        {(sheet, close) =>
          sheet === 'accounts' ? (
            <AccountPicker accounts={desk.accounts} onEdit={openForm} onClose={close} />
          ) : (
            <OpenForm ctl={ctl} desk={desk} account={sheet.account} onClose={close} />
          )
        }
      </Opened>
    </>
  )
}

interface FormProps {
  ctl: MultiNodeController
  desk: MailDesk
  account: MailAccountRow | undefined
  onClose: Close
}

function OpenForm({ account, ctl, desk, onClose }: FormProps) {
  // showSaved can be taken off the desk like this because it is an arrow function in a field and
  // keeps its this.
  const { accounts, backend, showSaved } = desk
  // The initializer makes one form for as long as this component stays mounted, so later renders
  // don't replace it. canEnterServers is therefore fixed at opening, while isListed and directory
  // are functions that look again at each call.
  const [form] = useState(() => {
    const parts: FormParts = {
      backend,
      directory: () => mailDirectoryOf(ctl),
      canEnterServers: accounts.snapshot().canEnterServers,
      // Before the first answer no account counts as listed.
      isListed: (id) => accounts.snapshot().accounts?.some((listed) => listed.id === id) ?? false,
      // The sheet closes first, since showSaved waits for the accounts to be read. Whether it then
      // shows the saved one depends on where the user is by that time.
      onSaved(id, isPending, trouble) {
        onClose()
        void showSaved(id, isPending, trouble)
      },
      onChanged: () => void accounts.reload(),
    }
    return new AccountForm(parts, account)
  })
  return <AccountSheet ctl={ctl} form={form} onClose={onClose} />
}
