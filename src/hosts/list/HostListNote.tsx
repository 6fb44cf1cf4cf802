/*
 * Renders a name and, beside it, the number of computers online. The number stays out while
 * nothing is online and the list is either not settled or empty.
 */
import { storedSession } from '#account/storedSession.ts'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { useController } from '#relay/useController.ts'
import { counted } from '#shared/text/translate.ts'
import { Status } from '#ui/kit/Dot.tsx'
import { useHostsState } from './useHosts.ts'

/** Who is signed in, and how many computers are there. */
export function HostListNote({ ctl, hosts }: { ctl: MultiNodeController; hosts: readonly HostRow[] }) {
  const tr = useTr()
  // An empty username counts as none, so the stored user comes next and the account last.
  const name = useController(ctl, ({ username, account }) => username || storedSession.user || account)
  const isSettled = useHostsState(ctl) === 'settled'
  // With two rows that are both off, a settled list shows 0 and an awaited one only the name.
  const online = hosts.filter((host) => host.online).length
  return (
    <>
      <span>{name}</span>
      {(online > 0 || (isSettled && hosts.length > 0)) && (
        <>
          <span aria-hidden="true">·</span>
          <Status on={online > 0}>{counted(online, tr('台设备在线'))}</Status>
        </>
      )}
    </>
  )
}
