/*
 * Shows the list of computers beside or beneath the conversation with one assistant, as the width
 * allows. The navigation says which assistant and session are open, and choices in the list or the
 * conversation go back to the navigator, which comes round again as new props. A host scope
 * supplies the controller and the key for the conversation; without one a cloud host shows its
 * waiting page and another computer a skeleton.
 */
import { type ReactNode, useContext } from 'react'
import { knownAccount } from '#account/knownAccount.ts'
import { isComputerAwaited } from '#agent/chat/left/unfinished.ts'
import type { CloudHosts } from '#hosts/cloud/CloudHosts.ts'
import { useHostScope } from '#hosts/cloud/useHostScope.ts'
import { HostList } from '#hosts/list/HostList.tsx'
import { useHosts, useHostsState } from '#hosts/list/useHosts.ts'
import { useTr } from '#i18n/locale.ts'
import { keyValue } from '#platform/keyValue.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import { ConversationSkeleton } from '#ui/kit/Skeleton.tsx'
import { PaneActiveContext } from '#ui/layers/back.ts'
import { LeavingContext, useLeavingPlace } from '#ui/layers/leaving.ts'
import { Fetched } from '#ui/panes/Fetched.tsx'
import { KeepAlivePane } from '#ui/panes/KeepAlivePane.tsx'
import { ListColumns } from '#ui/panes/ListColumns.tsx'
import { SplitEmptyPane } from '#ui/panes/SplitEmptyPane.tsx'
import type { SplitLeft } from '#ui/panes/splitWidth.ts'
import { useStore } from '#ui/useStore.ts'
import { CloudAway } from './CloudAway.tsx'
import type { Navigation } from './navigation.ts'
import { assistantMainChat } from './screens.ts'
import type { TabNavigator } from './TabNavigator.ts'

/**
 * The navigation's part comes in as plain values. This tab changes none of it itself but calls the
 * navigator.
 */
interface Props extends Pick<Navigation, 'assistant' | 'session' | 'last' | 'autoOpen' | 'motion'> {
  ctl: MultiNodeController
  clouds: CloudHosts
  navigator: TabNavigator
  /** From the list Back leads into the conversation again. */
  canReturn: boolean
  openedAt: number | undefined
  wide: boolean
  split: SplitLeft
  /** The tab bar, while it belongs under the composer. */
  bottom?: ReactNode
  /** Leads to where one reads how a computer is connected. */
  onConnect: () => void
}

/** The assistants of the user's computers, and the conversation with one of them. */
export function AssistantTab(props: Props) {
  const { ctl, clouds, navigator, assistant, session, canReturn, motion, wide, split, bottom } = props
  const tr = useTr()
  const device = assistant?.device
  const scope = useHostScope(ctl, device, 'workspace')
  const hosts = useHosts(ctl)
  const inCloud = useStore(clouds, (list) => list.hosts)
  const hostsState = useHostsState(ctl)
  // False while the tab is out of sight: the list is then told that it was left, and the
  // conversation is paused but stays mounted.
  const shown = useContext(PaneActiveContext)
  const leaving = useLeavingPlace(navigator.questions.assistant)
  /** The default assistant opens in a moment. */
  const isOpening = props.autoOpen && (hosts.length > 0 || hostsState === 'awaited')
  // Choosing the computer that is already open does nothing. Opening it anew would pass no session
  // id and so lose the session being read.
  const select = (host: HostRow) => {
    if (host.device !== device) navigator.openAssistant(host)
  }

  // On a narrow screen the skeleton takes the list's place while the default assistant is about to
  // open, so the list doesn't flash up first. A wide screen keeps the list and shows that skeleton
  // in the other column. The marked row differs too: wide marks the open computer, narrow the last
  // one used.
  const list =
    isOpening && !wide ? (
      <ConversationSkeleton transcript />
    ) : (
      <HostList
        ctl={ctl}
        clouds={clouds}
        world="workspace"
        current={wide ? device : props.last}
        left={!shown}
        onBack={canReturn ? () => navigator.returnToLastAssistant() : undefined}
        onSelect={select}
        isAwaited={(device) => isComputerAwaited(keyValue, knownAccount(ctl), device)}
        onConnect={props.onConnect}
      />
    )
  // Device and session together name the selection: device `a` alone gives `["a",null]` at depth
  // 1, its session `s` gives `["a","s"]` at depth 2. The pane is keyed by device and the
  // conversation by the scope's number, so a new scope mounts a fresh conversation within the same
  // pane. A computer gone from the list is still shown from the row the navigation holds. Without
  // a scope the tab bar is added by hand, as there is no composer to carry it.
  return (
    <ListColumns
      wide={wide}
      split={split}
      list={list}
      open={assistant !== undefined}
      openedAt={props.openedAt}
      motion={motion}
      selection={JSON.stringify([device, session])}
      depth={assistant ? (session ? 2 : 1) : 0}
    >
      {assistant ? (
        <LeavingContext value={leaving}>
          <KeepAlivePane key={device} active motion={wide ? 'none' : motion}>
            {scope ? (
              <Fetched
                screen={assistantMainChat}
                key={scope.number}
                waiting={<ConversationSkeleton transcript />}
                below={bottom}
                ctl={scope.ctl}
                host={hosts.find((host) => host.device === device) ?? assistant}
                sessionId={session}
                assistantHosts={[...inCloud, ...hosts]}
                paused={!shown}
                bottom={bottom}
                onBack={() => navigator.goBack()}
                onBackToMain={() => navigator.showMainConversation()}
                onOpenSession={(id) => navigator.openAssistant(assistant, id)}
                onSwitchHost={(host) => navigator.openAssistant(host)}
              />
            ) : (
              <>
                {isCloudHostId(device) ? (
                  <CloudAway ctl={ctl} clouds={clouds} onBack={() => navigator.goBack()} />
                ) : (
                  <ConversationSkeleton transcript />
                )}
                {bottom}
              </>
            )}
          </KeepAlivePane>
        </LeavingContext>
      ) : (
        wide &&
        (isOpening ? (
          <ConversationSkeleton transcript />
        ) : (
          <SplitEmptyPane scene="message" title={hosts.length > 0 ? tr('选择助理') : undefined} />
        ))
      )}
    </ListColumns>
  )
}
