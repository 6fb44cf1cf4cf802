import { useEffect, useLayoutEffect, useState } from 'react'
import { onPageSeen } from '#platform/appLifecycle.ts'
import { keyValue } from '#platform/keyValue.ts'
import { network } from '#platform/network.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { VisiblePolling } from '#shared/sync/VisiblePolling.ts'
import { type Close, Opened, useOver } from '#ui/layers/Over.tsx'
import { PageStack } from '#ui/panes/PageStack.tsx'
import { useStore } from '#ui/useStore.ts'
import { mailDirectoryOf } from '../accounts/mailDirectoryOf.ts'
import { MailCompose } from '../compose/MailCompose.tsx'
import { mailBackendOf } from '../engine/mailBackendOf.ts'
import type { MailAccountRow } from '../engine/mailRecords.ts'
import { MailReader } from '../reader/MailReader.tsx'
import { AccountForm, type FormParts } from '../setup/AccountForm.ts'
import { AccountSheet } from '../setup/AccountSheet.tsx'
import { AccountPicker } from './AccountPicker.tsx'
import { MailDesk, type MailPage } from './MailDesk.ts'
import { MailHome } from './MailHome.tsx'

interface Props {
  ctl: MultiNodeController
  onBack: () => void
}

const accountsEveryMs = 30_000

/** All mailboxes of the user. */
export function MailScreen({ ctl, onBack }: Props) {
  const signIn = useController(ctl, signedInTo)
  const [desk, setDesk] = useState<MailDesk>()
  useLayoutEffect(() => {
    const opened = new MailDesk(mailBackendOf(ctl), keyValue, ctl.account.trim())
    setDesk(opened)
    return opened.close
  }, [ctl, signIn])
  return desk && <OpenDesk ctl={ctl} desk={desk} onBack={onBack} />
}

/** The account whose form is open, or none yet. */
type MailSheet = 'accounts' | { account: MailAccountRow | undefined }

function OpenDesk({ ctl, desk, onBack }: Props & { desk: MailDesk }) {
  const over = useOver<MailSheet>()
  const isSheetOpen = useStore(over, ({ now }) => now !== undefined)
  useAccountsFollowed(ctl, desk)
  const openForm = (account?: MailAccountRow) => over.open({ account })

  const pageFor = (page: MailPage, back: () => void) => {
    if (page.written) return <MailCompose mail={page.written} onBack={back} onSent={desk.pages.closeAll} />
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
  const { accounts, backend, showSaved } = desk
  const [form] = useState(() => {
    const parts: FormParts = {
      backend,
      directory: () => mailDirectoryOf(ctl),
      canEnterServers: accounts.snapshot().canEnterServers,
      isListed: (id) => accounts.snapshot().accounts?.some((listed) => listed.id === id) ?? false,
      onSaved(id, isPending) {
        onClose()
        void showSaved(id, isPending)
      },
      onChanged: () => void accounts.reload(),
    }
    return new AccountForm(parts, account)
  })
  return <AccountSheet ctl={ctl} form={form} onClose={onClose} />
}

/** Hears of what other devices do with the accounts. */
function useAccountsFollowed(ctl: MultiNodeController, { accounts }: MailDesk) {
  const directory = useController(ctl, mailDirectoryOf)
  useEffect(() => {
    const reload = () => void accounts.reload()
    if (!directory) return reload()
    const polling = new VisiblePolling(accounts.reload, accountsEveryMs)
    polling.start()
    const endings = [
      onPageSeen(polling.look),
      directory.subscribe(reload),
      network.onChange(() => network.isDown() || reload()),
    ]
    return () => {
      polling.stop()
      for (const end of endings) end()
    }
  }, [accounts, directory])
}
