/*
 * Builds the signed-in app around one TabNavigator, whose snapshot `nav` decides what shows. Taps,
 * native tabs, notification routes and Back requests all go to the navigator, and its next
 * snapshot flows down as props to the tabs. A tab gets a pane once visited and keeps it, with
 * `active` saying which one shows. The tab bar has several possible places, over the list, under a
 * composer or in a side rail, and tabBarPlace chooses between the first two. Effects start the
 * clouds before the navigator and leave fetching further screens until a second has passed.
 */
import { type CSSProperties, useEffect, useState, useSyncExternalStore } from 'react'
import { AiContentNote } from '#account/consent/AiContentNote.tsx'
import { startStoreKitListener } from '#account/credits/topUp/storeKitPurchases.ts'
import { useAssistantOnboardingUnread } from '#agent/onboarding/useOnboarding.ts'
import { CloudHosts } from '#hosts/cloud/CloudHosts.ts'
import { isCloudKept } from '#hosts/cloud/CloudInstance.ts'
import { rememberHosts } from '#hosts/list/rememberHosts.ts'
import { useHosts } from '#hosts/list/useHosts.ts'
import { useTr } from '#i18n/locale.ts'
import type { MePage } from '#me/pages.ts'
import { MiniAppHost } from '#miniapps/host/MiniAppHost.tsx'
import { useOaOrgs } from '#people/organisations/useOaOrgs.ts'
import { systemClock } from '#platform/clock.ts'
import type { CloudHostRow } from '#relay/cloud/discovery.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { listen } from '#shared/events.ts'
import { requestImOpen, takePendingImOpen } from '#shared/pendingRoutes.ts'
import { Badge } from '#ui/kit/Badge.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { ConversationSkeleton } from '#ui/kit/Skeleton.tsx'
import { useBackHandler, useSubscreenOpen } from '#ui/layers/back.ts'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { Fetched } from '#ui/panes/Fetched.tsx'
import { OpenPages } from '#ui/panes/OpenPages.ts'
import { useSplitLeftWidth } from '#ui/panes/splitWidth.ts'
import { useWideLayout } from '#ui/panes/wideLayout.ts'
import { useDuoRailSide } from '#ui/screen/duoDisplay.ts'
import { AiNoteProbe } from '#ui/thread/ComposerFooter.tsx'
import { useStore } from '#ui/useStore.ts'
import { AttendanceBanner } from '../notifications/attendance/AttendanceBanner.tsx'
import { useOfficeNotices } from '../notifications/office/useOfficeNotices.ts'
import { registerIosPush } from '../notifications/push/registerIosPush.ts'
import { useMessagingNews } from '../notifications/useMessagingNews.ts'
import { Rooms } from '../rooms/Rooms.tsx'
import { useRoutes } from '../routes/useRoutes.ts'
import { askToSignOut } from '../session/askToSignOut.ts'
import { leaveDeletedAccount } from '../session/logout.ts'
import { AssistantTab } from './AssistantTab.tsx'
import { AttentionProvider } from './AttentionProvider.tsx'
import { pickDefaultAssistant } from './assistants.ts'
import { BottomTabBar } from './BottomTabBar.tsx'
import { CodeTab } from './CodeTab.tsx'
import { ColleaguesTab } from './ColleaguesTab.tsx'
import { DuoRail } from './DuoRail.tsx'
import styles from './MainTabShell.module.css'
import { MeSkeleton } from './MeSkeleton.tsx'
import { MeTabBadge } from './MeTabBadge.tsx'
import { type MainTabId, mainTabs } from './mainTabs.ts'
import { greeterOn, isReturnVisible, isSubscreenOpen, tabBarPlace } from './navigation.ts'
import { PetAccountGate } from './PetAccountGate.tsx'
import { claudeTab, hostedChatTab, meTab, mobileIm, prepareAssistant, prepareScreens } from './screens.ts'
import { TabButton } from './TabButton.tsx'
import { TabFade } from './TabFade.tsx'
import { TabNavigator } from './TabNavigator.ts'
import { TabPane } from './TabPane.tsx'
import { useNativeTabs } from './useNativeTabs.ts'
import { useSpecialist } from './useSpecialist.ts'

/** Other screens are fetched ahead once the first one is there. */
const firstTabFirstMs = 1000

const isOnlineForCode = ({ cloudCode, online }: CloudHostRow) => cloudCode === 1 && online

/** The signed-in app: its tabs, each kept as it was left. */
export function MainTabShell({ ctl }: { ctl: MultiNodeController }) {
  const tr = useTr()
  // These objects are made on the first render and stay the same from then on, so effects that
  // depend on them don't start over. The clouds come first because the navigator is built with
  // them.
  const [clouds] = useState(() => new CloudHosts(ctl))
  const [navigator] = useState(() => new TabNavigator(ctl, clouds, (device) => isCloudKept(ctl, device)))
  // Held here because two tabs use it: the me screen shows these pages, and onConnect in the
  // assistants tab opens 'guide' among them.
  const [mePages] = useState(() => new OpenPages<MePage>((page) => page))
  const nav = useSyncExternalStore(navigator.subscribe, navigator.snapshot)
  // Every bar that barOf makes gets this same object. It names the tab the app started with and
  // isn't replaced when nav.tab moves on.
  const [origin] = useState({ tab: nav.tab })
  const wide = useWideLayout()
  const confirm = useConfirm()
  const split = useSplitLeftWidth()
  const rail = useDuoRailSide()
  const news = useMessagingNews(ctl)
  useOfficeNotices(ctl)
  useSpecialist(ctl, navigator)
  useRoutes(ctl, navigator)
  // First, so that whoever looks for the usual assistant also sees those of a region that still owes its list.
  useEffect(() => rememberHosts(ctl), [ctl])
  // What `start` returns becomes React's cleanup, so unmounting ends it. The other effects that
  // return the result of a call work the same way.
  useEffect(() => clouds.start(), [clouds])
  useEffect(
    () =>
      listen('tovra:cloud-directory-changed', () => {
        // The reload comes first, so that the navigator settles on a directory already told to
        // renew itself.
        clouds.reload()
        navigator.settle()
      }),
    [clouds, navigator],
  )
  // Effects run in the order they are written: the hosts are remembered, the clouds started and
  // the listener above is in place before the navigator starts.
  useEffect(() => navigator.start(), [navigator])
  // Whoever asks for a chat, from whatever room, is led to the chats.
  useEffect(
    () =>
      listen('tovra:im-open', () =>
        navigator.selectTab('im', (isThere) => isThere || takePendingImOpen(ctl.account)),
      ),
    [ctl, navigator],
  )
  useEffect(() => startStoreKitListener(ctl), [ctl])
  useEffect(() => registerIosPush(ctl), [ctl])
  // Counted from the mount. Unmounting within that second cancels the timer.
  useEffect(() => systemClock.after(firstTabFirstMs, () => void prepareScreens()), [])
  // The result tells whether the request was taken. From the list of assistants this leads into
  // the last conversation; there, the next request is left to others.
  useBackHandler(() => navigator.returnToLastAssistant())
  useSubscreenOpen(isSubscreenOpen(nav))

  // Serves the buttons drawn here and the native tabs alike. If the news names a view, choosing
  // the chats also asks for it, so a view `a` is requested as `view:a`.
  const select = (tab: MainTabId) => {
    navigator.selectTab(tab)
    if (tab === 'im' && news.view) requestImOpen(ctl.account, `view:${news.view}`)
  }
  const hosts = useHosts(ctl)
  // There may be no assistant, for instance before a host is known. `device` is then undefined,
  // and the effect below prepares nothing.
  const assistant = pickDefaultAssistant(hosts, nav.last)
  const device = assistant?.device
  const office = useOaOrgs(ctl)
  const hasGreeting = useAssistantOnboardingUnread(ctl, greeterOn(nav, device))
  // Another device clears the timer and starts a new one, so an assistant that is the usual one
  // for less than a second isn't prepared.
  useEffect(() => {
    if (device) return systemClock.after(firstTabFirstMs, () => void prepareAssistant(ctl, device))
  }, [ctl, device])
  // A greeting counts as 1 or 0. Tabs without an entry get 0 in `buttons`. The me tab draws its
  // own badge there, but the native tabs still need its number from here.
  const badges: Partial<Record<MainTabId, number>> = {
    workspace: Number(hasGreeting),
    im: news.count,
    me: office.count,
  }
  // When this is truthy the platform shows the tabs, and DuoRail is left out below so that they
  // don't appear twice.
  const native = useNativeTabs({
    side: rail,
    selected: nav.tab,
    badges,
    hasNews: { me: office.dot },
    onTab: select,
    onBack: () => navigator.goBack(),
  })

  const buttons = (selected: MainTabId) =>
    mainTabs.map((tab) => (
      <TabButton
        key={tab.id}
        tab={tab}
        selected={tab.id === selected}
        badge={tab.id === 'me' ? <MeTabBadge ctl={ctl} /> : <Badge count={badges[tab.id] ?? 0} on="tab" />}
        onSelect={() => select(tab.id)}
      />
    ))
  // With isThere false the bar is still built, only without a selected tab. The floating bar uses
  // this to stay mounted while another place has the tabs.
  const barOf = (tab: MainTabId, isThere = true) => (
    <BottomTabBar selected={isThere ? tab : undefined} origin={origin} label={tr('主导航')}>
      {buttons(tab)}
    </BottomTabBar>
  )
  // True for exactly one cloud host that passes the filter; none or two give false.
  const isOneInCloud = useStore(clouds, (list) => list.hosts.filter(isOnlineForCode).length === 1)
  const hasPanel = useStore(navigator.panels, ({ open }) => open.length > 0)
  // What tabBarPlace needs to know besides `nav`. The single cloud host counts only while the list
  // of computers is empty and no panel is open.
  const around = {
    wide,
    rail: rail !== undefined,
    isOneInCloud: isOneInCloud && hosts.length === 0 && !hasPanel,
  }
  // This asks about the tab that really shows, while the two lines for the composers ask as if
  // their own tab were selected.
  const isBarOverList = tabBarPlace(nav, around) === 'list'
  // It stays there while other tabs show: without it the page would have to be laid out anew.
  const isBarUnderComposer = tabBarPlace({ ...nav, tab: 'workspace' }, around) === 'conversation'
  const isBarUnderChat = tabBarPlace({ ...nav, tab: 'chat' }, around) === 'conversation'
  // This is `false` when the bar belongs elsewhere, and React then draws nothing. The same value
  // goes to the pane as `below` and to the screen inside it as `bottom`, so both agree on whether
  // a bar is there.
  const barUnderComposer = isBarUnderComposer && barOf('workspace')
  const barUnderChat = isBarUnderChat && barOf('chat')
  // Two columns never move as a whole.
  const motion = wide ? 'none' : 'fade'
  // A tab is mounted with its first visit, not at the start, so screens nobody opens cost nothing.
  const visited = (tab: MainTabId) => nav.visited.includes(tab)
  // nav.motion is for moves inside a tab, such as from list to conversation. The `motion` above is
  // for the change from one tab to another, so the two must not be mixed up.
  const common = { ctl, clouds, navigator, wide, split, motion: nav.motion }
  // Put together outside their panes: what stays the same isn't drawn anew when another tab is chosen.
  const code = <CodeTab {...common} computer={nav.computer} openedAt={nav.openedAt.code} />
  // onConnect switches to the me tab and hands selectTab a callback, which opens 'guide' only when
  // it is told that the tab is there.
  const assistants = (
    <AssistantTab
      {...common}
      assistant={nav.assistant}
      session={nav.session}
      last={nav.last}
      autoOpen={nav.autoOpen}
      canReturn={isReturnVisible(nav)}
      openedAt={nav.openedAt.workspace}
      bottom={barUnderComposer}
      onConnect={() => navigator.selectTab('me', (isThere) => isThere && mePages.open('guide'))}
    />
  )
  // The pane stays mounted after the user leaves it, so `shown` is how the list learns that its
  // tab isn't the selected one.
  const colleagues = (
    <ColleaguesTab
      {...common}
      colleague={nav.colleague}
      openedAt={nav.openedAt.colleagues}
      shown={nav.tab === 'colleagues'}
    />
  )
  const chats = (
    <Fetched
      screen={mobileIm}
      waiting={
        <>
          <PageHeader large title={tr('聊天')} />
          <ConversationSkeleton />
        </>
      }
      ctl={ctl}
      wide={wide}
    />
  )
  // The same navigator.mayEnd goes to the screen and to the sign-out question, so both follow one
  // rule on whether what is open may end.
  const me = (
    <Fetched
      screen={meTab}
      waiting={<MeSkeleton />}
      ctl={ctl}
      layers={mePages}
      mayEnd={navigator.mayEnd}
      onSignOut={() => void askToSignOut(ctl, confirm, navigator.mayEnd)}
      onDeleted={(deleted) => leaveDeletedAccount(ctl, deleted)}
    />
  )

  // The shell sits inside the providers for requests, small apps and rooms, so every tab can reach
  // them. Attributes end in `|| undefined` because React would write a plain false into a data
  // attribute as the text "false", and a selector for its presence would match. With a rail, the
  // floating bar and the note about AI content are left out, and the tabs come from DuoRail or the
  // platform.
  return (
    <AttentionProvider ctl={ctl} clouds={clouds} navigator={navigator}>
      <AttendanceBanner ctl={ctl} />
      <MiniAppHost ctl={ctl}>
        <Rooms ctl={ctl}>
          <div
            className={styles.shell}
            data-wide={wide || undefined}
            data-rail={rail}
            data-bar-over-sessions={(isBarOverList && !wide && nav.computer !== undefined) || undefined}
            style={{ '--im-left-w': `${split.width}px` } as CSSProperties}
          >
            {!rail && (
              <AiNoteProbe>
                <AiContentNote />
              </AiNoteProbe>
            )}
            <div className={styles.panes}>
              {visited('code') && (
                <TabPane active={nav.tab === 'code'} motion={motion}>
                  {code}
                </TabPane>
              )}
              {visited('workspace') && (
                <TabPane active={nav.tab === 'workspace'} motion={motion} below={barUnderComposer}>
                  {assistants}
                </TabPane>
              )}
              {visited('colleagues') && (
                <TabPane active={nav.tab === 'colleagues'} motion={motion}>
                  {colleagues}
                </TabPane>
              )}
              {visited('im') && (
                <TabPane active={nav.tab === 'im'} motion={motion} onShowEventName="tovra:im-shown">
                  {chats}
                </TabPane>
              )}
              {visited('claude') && (
                <TabPane active={nav.tab === 'claude'} motion={motion}>
                  <Fetched
                    screen={claudeTab}
                    waiting={
                      <>
                        <PageHeader large title={tr('原生会话')} />
                        <ConversationSkeleton />
                      </>
                    }
                    ctl={ctl}
                  />
                </TabPane>
              )}
              {visited('chat') && (
                <TabPane active={nav.tab === 'chat'} motion={motion} below={barUnderChat}>
                  <Fetched
                    screen={hostedChatTab}
                    waiting={<ConversationSkeleton transcript />}
                    below={barUnderChat}
                    ctl={ctl}
                    wide={wide}
                    split={split}
                    bottom={barUnderChat}
                  />
                </TabPane>
              )}
              {visited('me') && (
                <TabPane active={nav.tab === 'me'} motion={motion}>
                  {me}
                </TabPane>
              )}
              <div className={styles.floating}>
                <TabFade hidden={!isBarOverList} />
                {!rail && barOf(nav.tab, isBarOverList)}
              </div>
            </div>
            {rail && !native && (
              <DuoRail side={rail} onBack={() => navigator.goBack()}>
                {buttons(nav.tab)}
              </DuoRail>
            )}
          </div>
        </Rooms>
      </MiniAppHost>
      <PetAccountGate ctl={ctl} navigator={navigator} />
    </AttentionProvider>
  )
}
