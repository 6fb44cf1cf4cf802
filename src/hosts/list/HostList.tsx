/*
 * Draws the page of hosts in one of two forms: the computers themselves when the world is code,
 * and their assistants otherwise. Rows from the controller and from the cloud store are joined,
 * narrowed by the search and split into groups, with the offline ones in a section that folds. The
 * cards open a shared task layer that is drawn once at the foot of the page, and the menu opens
 * another for updating. What is typed and the query in force are separate states; the query drives
 * both the filter and the remembered scroll place.
 */
import { type ComponentProps, useContext, useRef, useState, useSyncExternalStore } from 'react'
import { fillPlaceholders, useLocale, useTr } from '#i18n/locale.ts'
import type { CloudHostRow } from '#relay/cloud/discovery.ts'
import { supportsRemoteDesktop } from '#relay/hosts/supportsRemoteDesktop.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { useController } from '#relay/useController.ts'
import type { World } from '#shared/hosts/sessionIds.ts'
import { AttentionEntry } from '#ui/attention/AttentionEntry.tsx'
import { useMiniAppPullDown } from '#ui/floor/useMiniAppPullDown.ts'
import { Card } from '#ui/kit/Card.tsx'
import { MenuButton } from '#ui/kit/Menu.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { toggleCompactHeader } from '#ui/kit/toggleCompactHeader.ts'
import { PaneActiveContext } from '#ui/layers/back.ts'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { useWideLayout } from '#ui/panes/wideLayout.ts'
import { openRoom } from '#ui/rooms.ts'
import { useScrollMemory } from '#ui/scroll/useScrollMemory.ts'
import { CloudAssistantEntryRow } from '../cloud/CloudAssistantEntryRow.tsx'
import { CloudAssistantStart } from '../cloud/CloudAssistantStart.tsx'
import type { CloudHosts } from '../cloud/CloudHosts.ts'
import { ComputerCard } from '../manage/ComputerCard.tsx'
import { ComputerDialog, type ComputerTask } from '../manage/ComputerDialog.tsx'
import { canUpdateDesktop, groupHostsForList, type HostGroups, hostName } from '../manage/computers.ts'
import { readMaintenanceResult } from '../manage/maintenance.ts'
import { regionLabel } from '../manage/relayRegions.ts'
import { UpdateAllSheet } from '../manage/UpdateAllSheet.tsx'
import styles from './HostList.module.css'
import { HostListNote } from './HostListNote.tsx'
import { HostListState } from './HostListState.tsx'
import { searchHosts } from './hostSearch.ts'
import { useHosts, useHostsState } from './useHosts.ts'

/**
 * The order here is the order on the page. The offline group is missing on purpose of the layout:
 * it is drawn after these, with its own folding.
 */
const onlineGroups = [
  ['cloud', '云 Nimbra'],
  ['computers', '我的电脑'],
  ['otherHosts', '其他主机'],
] as const satisfies readonly [keyof HostGroups, string][]

interface Props {
  ctl: MultiNodeController
  clouds: CloudHosts
  /** The computers themselves, or their assistants. */
  world: World
  /** The computer that is marked as the one in use. */
  current?: string
  /** Another tab shows, which ends a search. */
  left?: boolean
  /** Leads back into the conversation that the user came from. */
  onBack?: () => void
  onSelect: (host: HostRow) => void
  /** Whether a computer has yet to hear something that the user wrote or ordered. */
  isAwaited: (device: string) => boolean
  /** Leads to where one reads how a computer is connected; given for the assistants. */
  onConnect?: () => void
}

/** A list of its own hook stays the same, and with it the cards, whatever else is drawn anew. */
function useListedHosts(ctl: MultiNodeController, inCloud: readonly CloudHostRow[], code: boolean) {
  const computers = useHosts(ctl)
  // For the code world a cloud row counts only if it has cloudCode; for the assistants all cloud
  // rows are taken.
  return [...computers, ...inCloud.filter(({ cloudCode }) => cloudCode || !code)]
}

/** One that can be removed while it is off. Without a link all look as if they were. */
function OwnComputer({ ctl, host, ...props }: ComponentProps<typeof ComputerCard> & Pick<Props, 'ctl'>) {
  // A component of its own lets every card watch its own host, which a hook called inside the
  // list's map could not do properly. Only the state away offers removal.
  const isAway = useController(ctl, (ctl) => ctl.reachOf(host.device) === 'away')
  const forget = () => ctl.forgetHost(host.device)
  // Passing undefined instead of the function is what withholds the removal from the card.
  return <ComputerCard {...props} host={host} onForget={isAway ? forget : undefined} />
}

/** The user's computers, to be searched, looked after and opened. */
export function HostList(props: Props) {
  const { ctl, clouds, world, current, left, onBack, onSelect, isAwaited, onConnect } = props
  const tr = useTr()
  const locale = useLocale()
  const code = world === 'code'
  const cloud = useSyncExternalStore(clouds.subscribe, clouds.snapshot)
  const hosts = useListedHosts(ctl, cloud.hosts, code)
  const isSettled = useHostsState(ctl) === 'settled'
  const [typed, setTyped] = useState('')
  const [query, setQuery] = useState('')
  // State is set while drawing, so React draws again at once with both empty. The test for typed
  // text ends this after one round; without it the page would redraw endlessly.
  if (left && typed) {
    setTyped('')
    setQuery('')
  }
  const [showsOffline, setShowsOffline] = useState(false)
  // Holds which task was asked for and for which host; rename and maintain share this one layer.
  const tending = useOver<ComputerTask>()
  const updating = useOver()
  const scroller = useRef<HTMLDivElement>(null)
  const active = useContext(PaneActiveContext)
  const wide = useWideLayout()
  // The query is part of the key, so a search has its own scroll place and clearing it finds the
  // full list where it was. Account and world keep their places apart in the same way.
  const memoryKey = JSON.stringify(['tovra.mobile.scroll', ctl.account, 'computers', world, query])
  // Remembering waits until this pane is the active one and there are hosts, because an empty list
  // has no place to go back to.
  const { onScroll } = useScrollMemory(scroller, active && hosts.length > 0, memoryKey)
  useMiniAppPullDown(scroller)

  const nodeOf = (device: string) => {
    // The node may be unknown, in which case the card is given no label.
    const region = ctl.nodeOf(device)
    return region && regionLabel(region, locale)
  }
  const matched = searchHosts(hosts, query, nodeOf, tr)
  const groups = groupHostsForList(matched)
  // An open dialog holds the row from the moment it was opened. This finds the present row of the
  // same device, and falls back to the old one if the host has left the list meanwhile, so the
  // dialog still has something to show.
  const latest = (host: HostRow) => hosts.find(({ device }) => device === host.device) ?? host
  // Looks at the groups after the search, so it is also false when no online host matches.
  const anyOnline = onlineGroups.some(([group]) => groups[group].length)
  // A query of nothing but spaces doesn't count as a search.
  const isSearching = query.trim() !== ''

  const openDesktop = (host: HostRow) =>
    openRoom({ room: 'remoteDesktop', hostId: host.device, hostLabel: hostName(host, tr) })

  // Used for the online groups and the offline one alike, so a card offers the same actions in
  // both. A host without remote desktop gets null in place of the action.
  const cards = (rows: readonly HostRow[]) => (
    <Card>
      {rows.map((host) => (
        <OwnComputer
          key={host.device}
          ctl={ctl}
          host={host}
          current={host.device === current}
          node={nodeOf(host.device)}
          onSelect={() => onSelect(host)}
          onRename={() => tending.open({ kind: 'rename', host })}
          isAwaited={() => isAwaited(host.device)}
          onMaintain={() => tending.open({ kind: 'maintain', host })}
          onRemoteDesktop={supportsRemoteDesktop(host) ? () => openDesktop(host) : null}
        />
      ))}
    </Card>
  )

  const menu = [{ label: tr('全部更新'), icon: 'refresh' as const, onSelect: () => updating.open(true) }]
  // Shared by both header forms below. The note gets the hosts only in the code world, and the
  // menu appears there only if at least one host can be updated.
  const header = {
    note: <HostListNote ctl={ctl} hosts={code ? hosts : []} />,
    actions: (
      <>
        <AttentionEntry />
        {code && hosts.some(canUpdateDesktop) && <MenuButton icon="more" label={tr('更多')} items={menu} />}
      </>
    ),
  }

  // Without hosts a query is not passed on as a search, so the page tells that there are none
  // instead of that nothing matched.
  const state = (
    <HostListState
      ctl={ctl}
      isSearching={isSearching && hosts.length > 0}
      cloud={cloud}
      onAskCloud={clouds.load}
    />
  )

  // With no match, the offer to start a cloud assistant needs onConnect, a settled list without
  // hosts, and a cloud answer known to be free of errors; otherwise the general state shows. A
  // search unfolds the offline section by itself, so that a match in it isn't hidden. The data
  // attributes fall back to undefined because React leaves those out, whereas false would be
  // written as text.
  return (
    <div
      ref={scroller}
      className={styles.list}
      data-code-host-scroll={code || undefined}
      data-nested={onBack !== undefined || undefined}
      data-solid-headers={wide || undefined}
      onScroll={(event) => {
        // Scrolling serves two things: the header shrinks or grows with the position, and the
        // position is remembered under the key above.
        toggleCompactHeader(event.currentTarget)
        onScroll()
      }}
    >
      {onBack ? (
        <PageHeader title={tr('我的助理')} onBack={onBack} {...header} />
      ) : (
        <PageHeader large title={tr(code ? '我的工作空间' : '我的助理')} {...header} />
      )}
      {(!isSettled || hosts.length > 0) && (
        <SearchField
          value={typed}
          onChange={setTyped}
          onApply={setQuery}
          placeholder={tr('搜索电脑、服务器或节点')}
        />
      )}
      {!matched.length &&
        (onConnect && isSettled && hosts.length === 0 && cloud.isKnown && !cloud.error ? (
          <CloudAssistantStart ctl={ctl} onOpen={onSelect} onConnect={onConnect} otherwise={state} />
        ) : (
          state
        ))}
      {!code && hosts.length > 0 && cloud.isKnown && cloud.hosts.length === 0 && !isSearching && (
        <CloudAssistantEntryRow ctl={ctl} onOpen={onSelect} />
      )}
      {onlineGroups.map(
        ([group, title]) =>
          groups[group].length > 0 && (
            <Section
              key={group}
              title={tr(title)}
              note={fillPlaceholders(tr('{n} 台'), { n: groups[group].length })}
            >
              {cards(groups[group])}
            </Section>
          ),
      )}
      {groups.offline.length > 0 && (
        <Section
          title={`${tr('离线设备')} · ${groups.offline.length}`}
          note={!anyOnline && tr('点击 ⋮ 管理电脑')}
          open={showsOffline || isSearching}
          onToggle={() => setShowsOffline(!showsOffline)}
        >
          {cards(groups.offline)}
        </Section>
      )}
      <Opened over={tending}>
        {({ kind, host }, close) => (
          <ComputerDialog ctl={ctl} kind={kind} host={latest(host)} onClose={close} />
        )}
      </Opened>
      <Opened over={updating}>
        {(_, close) => (
          <UpdateAllSheet
            hosts={hosts}
            fetchVersions={() => ctl.fetchAppVersions()}
            run={(device) => ctl.hostMaintenance('update-restart', device).then(readMaintenanceResult)}
            onClose={close}
          />
        )}
      </Opened>
    </div>
  )
}
