/*
 * Opens a desk for the mail of the signed-in user, keeps its accounts up to date and draws its
 * pages. The desk belongs to a layout effect, which closes it when the controller or the sign-in
 * changes. The inner component is drawn once there is a desk, so its hooks can rely on having one.
 */
import { useEffect, useLayoutEffect, useState } from 'react'
import { onPageSeen } from '#platform/appLifecycle.ts'
import { keyValue } from '#platform/keyValue.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { onLineBack } from '#relay/onLineBack.ts'
import { useController } from '#relay/useController.ts'
import { VisiblePolling } from '#shared/sync/VisiblePolling.ts'
import { mailDirectoryOf } from '../accounts/mailDirectoryOf.ts'
import { mailBackendOf } from '../engine/mailBackendOf.ts'
import { MailDesk } from './MailDesk.ts'
import { MailPages } from './MailPages.tsx'

interface Props {
  ctl: MultiNodeController
  onBack: () => void
}

const accountsEveryMs = 30_000

/** All mailboxes of the user. */
export function MailScreen({ ctl, onBack }: Props) {
  const signIn = useController(ctl, signedInTo)
  const [desk, setDesk] = useState<MailDesk>()
  // State set in a layout effect is rendered before the browser paints, so the empty first render
  // isn't seen. `signIn` isn't read inside; it is a dependency so that a change of it opens a new
  // desk.
  useLayoutEffect(() => {
    const opened = new MailDesk(mailBackendOf(ctl), keyValue, ctl.account.trim())
    setDesk(opened)
    return opened.close
  }, [ctl, signIn])
  return desk && <OpenDesk ctl={ctl} desk={desk} onBack={onBack} />
}

function OpenDesk(props: Props & { desk: MailDesk }) {
  const { ctl, desk } = props
  useAccountsFollowed(ctl, desk)
  useEffect(() => onLineBack(ctl, desk.lineIsBack), [ctl, desk])
  useEffect(() => onPageSeen(() => void desk.snapshot().folder?.lineIsBack()), [desk])
  return <MailPages {...props} />
}

/** Hears of what other devices do with the accounts. */
function useAccountsFollowed(ctl: MultiNodeController, { accounts }: MailDesk) {
  const directory = useController(ctl, mailDirectoryOf)
  useEffect(() => {
    const reload = () => void accounts.reload()
    // Without a directory there is nothing to follow: one reading, no cleanup, and the effect runs
    // again when a directory appears.
    if (!directory) return reload()
    const polling = new VisiblePolling(accounts.reload, accountsEveryMs)
    polling.start()
    const unfollow = directory.subscribe(reload)
    return () => {
      polling.stop()
      unfollow()
    }
  }, [accounts, directory])
}
