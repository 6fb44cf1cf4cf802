/*
 * Shows the computers, the coding sessions of the chosen one, or both side by side. The navigation
 * holds the chosen computer, the live lists supply its current row, and the host scope supplies
 * the controller its sessions are read through. A chosen computer without a scope gets the cloud
 * waiting page, and an empty second column appears only on wide screens.
 */
import { useSyncExternalStore } from 'react'
import { knownAccount } from '#account/knownAccount.ts'
import { isComputerAwaited } from '#agent/chat/left/unfinished.ts'
import type { CloudHosts } from '#hosts/cloud/CloudHosts.ts'
import { useHostScope } from '#hosts/cloud/useHostScope.ts'
import { HostList } from '#hosts/list/HostList.tsx'
import { useHosts } from '#hosts/list/useHosts.ts'
import { useTr } from '#i18n/locale.ts'
import { keyValue } from '#platform/keyValue.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { ConversationSkeleton } from '#ui/kit/Skeleton.tsx'
import { Fetched } from '#ui/panes/Fetched.tsx'
import { KeepAlivePane } from '#ui/panes/KeepAlivePane.tsx'
import { ListColumns } from '#ui/panes/ListColumns.tsx'
import { SplitEmptyPane } from '#ui/panes/SplitEmptyPane.tsx'
import type { SplitLeft } from '#ui/panes/splitWidth.ts'
import { useStore } from '#ui/useStore.ts'
import { CloudAway } from './CloudAway.tsx'
import type { Navigation } from './navigation.ts'
import { hostSessionList } from './screens.ts'
import type { TabNavigator } from './TabNavigator.ts'

interface Props extends Pick<Navigation, 'computer' | 'motion'> {
  ctl: MultiNodeController
  clouds: CloudHosts
  navigator: TabNavigator
  openedAt: number | undefined
  wide: boolean
  split: SplitLeft
}

/** The user's computers, and the coding sessions of one of them. */
export function CodeTab(props: Props) {
  const { ctl, clouds, navigator, computer, openedAt, motion, wide, split } = props
  const tr = useTr()
  const hasPanel = useStore(navigator.panels, ({ open }) => open.length > 0)
  const device = computer?.device
  const scope = useHostScope(ctl, device, 'code')
  // Read through the hook, so the tab renders again once the account becomes known. It is also
  // part of the session list's key.
  const account = useController(ctl, knownAccount)
  const cloud = useSyncExternalStore(clouds.subscribe, clouds.snapshot)
  const hosts = [...useHosts(ctl), ...cloud.hosts]
  // The live row wins, as its details may have changed since it was chosen. The navigation's own
  // row remains for a computer that is no longer listed, so `host` is undefined only when none is
  // chosen.
  const host = hosts.find((row) => row.device === device) ?? computer
  // Two columns have room for two of the three: with a panel the computers stand aside.
  const isBesideComputers = wide && !hasPanel
  // An open panel takes the computers' column away even on a wide screen, while the marked row and
  // the pane's motion still go by the width itself. The session list's key joins scope and
  // account: scope 2 and account `mia` give `2 mia`, and a change of either mounts the list
  // afresh. The waiting page is passed the computer's name as its title, which keeps it from
  // showing the assistant's last conversation among coding sessions.
  return (
    <ListColumns
      wide={isBesideComputers}
      split={split}
      open={computer !== undefined}
      openedAt={openedAt}
      motion={motion}
      selection={device}
      depth={computer ? 1 : 0}
      list={
        <HostList
          ctl={ctl}
          clouds={clouds}
          world="code"
          current={wide ? device : undefined}
          onSelect={(host) => {
            // The open computer is not opened a second time when its row is chosen again.
            if (host.device !== device) navigator.openComputer(host)
          }}
          isAwaited={(device) => isComputerAwaited(keyValue, account, device)}
        />
      }
    >
      {host && scope ? (
        <KeepAlivePane key={device} active motion={wide ? 'none' : 'push'}>
          <Fetched
            screen={hostSessionList}
            key={`${scope.number} ${account}`}
            waiting={<ConversationSkeleton />}
            ctl={scope.ctl}
            host={host}
            panels={navigator.panels}
            onPromoted={(session) => navigator.openColleague(host, session)}
            onBack={() => navigator.showComputers()}
          />
        </KeepAlivePane>
      ) : computer ? (
        <CloudAway ctl={ctl} clouds={clouds} title={computer.name} onBack={() => navigator.showComputers()} />
      ) : (
        wide && <SplitEmptyPane scene="code" title={hosts.length > 0 ? tr('选一台电脑') : undefined} />
      )}
    </ListColumns>
  )
}
