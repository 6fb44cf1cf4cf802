/*
 * Connects two stores of open pages: the chosen computers, and the views over the session list of
 * a computer. The outer stack draws the first and passes the second down to `ClaudeCodeScreen`,
 * while it watches for itself whether that one holds anything.
 */
import { useState } from 'react'
import { knownAccount } from '#account/knownAccount.ts'
import { useHosts } from '#hosts/list/useHosts.ts'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { useController } from '#relay/useController.ts'
import { OpenPages } from '#ui/panes/OpenPages.ts'
import { PageStack } from '#ui/panes/PageStack.tsx'
import { SplitEmptyPane } from '#ui/panes/SplitEmptyPane.tsx'
import { useStore } from '#ui/useStore.ts'
import { ClaudeCodeScreen } from './ClaudeCodeScreen.tsx'
import { claudeViews } from './ClaudeView.ts'
import { ClaudeComputers } from './list/ClaudeComputers.tsx'

interface Props {
  ctl: MultiNodeController
}

/** The Macs whose native coding sessions can be continued, and those sessions. */
export function ClaudeTab({ ctl }: Props) {
  const account = useController(ctl, knownAccount)
  // Another account changes the key, so `ClaudePlaces` is mounted anew and both stores start
  // empty.
  return <ClaudePlaces key={account} ctl={ctl} />
}

function ClaudePlaces({ ctl }: Props) {
  const tr = useTr()
  // Pages are told apart by device, not by the row object, which may be replaced when the hosts
  // are read again.
  const [computers] = useState(() => new OpenPages<HostRow>(({ device }) => device))
  const [views] = useState(claudeViews)
  // An open page holds its row as it was when it was opened. The row is looked up here again by
  // device for each render, and the old one serves if the computer is no longer listed.
  const hosts = useHosts(ctl)
  const current = useStore(computers, ({ open }) => open.at(-1)?.device)
  const hasView = useStore(views, ({ open }) => open.length > 0)
  return (
    <PageStack
      list={
        <ClaudeComputers
          ctl={ctl}
          hosts={hosts}
          current={current}
          onOpen={(host) => computers.openFrom(undefined, host)}
        />
      }
      pages={computers}
      beside="list"
      // Two columns have room for two of the three.
      isAside={hasView}
      empty={<SplitEmptyPane scene="code" title={tr('选一台电脑')} />}
      render={(opened, back) => (
        <ClaudeCodeScreen
          ctl={ctl}
          host={hosts.find(({ device }) => device === opened.device) ?? opened}
          views={views}
          onBack={back}
        />
      )}
    />
  )
}
