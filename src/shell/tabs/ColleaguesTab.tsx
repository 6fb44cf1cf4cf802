/*
 * Puts the directory of colleagues and the conversation with the chosen one into ListColumns. The
 * choice isn't kept here: a tap calls navigator.openColleague, and the result comes back as the
 * `colleague` prop, which decides what stands beside the list. With a colleague and a scope for
 * its host that is the chat, with a colleague but no scope it is CloudAway, and with neither it is
 * an empty pane in two columns and nothing in one.
 */
import type { CloudHosts } from '#hosts/cloud/CloudHosts.ts'
import { useHostScope } from '#hosts/cloud/useHostScope.ts'
import { useTr } from '#i18n/locale.ts'
import { oaSpecialistFor } from '#oa/specialist/OaSpecialist.ts'
import { SpecialistNotice } from '#oa/specialist/SpecialistNotice.tsx'
import type { AiColleague } from '#people/roster/colleague.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { useController } from '#relay/useController.ts'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { ConversationSkeleton } from '#ui/kit/Skeleton.tsx'
import { LeavingContext, useLeavingPlace } from '#ui/layers/leaving.ts'
import { Fetched } from '#ui/panes/Fetched.tsx'
import { KeepAlivePane } from '#ui/panes/KeepAlivePane.tsx'
import { ListColumns } from '#ui/panes/ListColumns.tsx'
import { SplitEmptyPane } from '#ui/panes/SplitEmptyPane.tsx'
import type { SplitLeft } from '#ui/panes/splitWidth.ts'
import { CloudAway } from './CloudAway.tsx'
import type { Navigation } from './navigation.ts'
import { colleagueChat, colleagueDirectory } from './screens.ts'
import type { TabNavigator } from './TabNavigator.ts'

interface Props extends Pick<Navigation, 'colleague' | 'motion'> {
  ctl: MultiNodeController
  clouds: CloudHosts
  navigator: TabNavigator
  openedAt: number | undefined
  /**
   * Whether this tab is the selected one. The list is active only while this holds and, in one
   * column, no colleague is open over it.
   */
  shown: boolean
  wide: boolean
  split: SplitLeft
}

/** The user's AI colleagues, and the conversation with one of them. */
export function ColleaguesTab(props: Props) {
  const { ctl, clouds, navigator, colleague, openedAt, shown, motion, wide, split } = props
  const tr = useTr()
  const device = colleague?.host.device
  // Without a colleague, `device` is undefined. A missing scope for a chosen colleague leads to
  // CloudAway below, so the chat can rely on scope.ctl.
  const scope = useHostScope(ctl, device, 'code')
  const specialist = useController(ctl, oaSpecialistFor)
  const leaving = useLeavingPlace(navigator.questions.colleague)
  const open = ({ sessionId }: AiColleague, host: HostRow) => navigator.openColleague(host, sessionId)
  // A colleague that moved names its new host only by id, while openColleague needs the whole row.
  // Both lists are searched, ctl.hosts first, and a row that is offline doesn't count. If none is
  // online, the user is led back instead of into a chat with an unreachable host.
  const openMoved = (moved: AiColleague) => {
    const host = [...ctl.hosts, ...ctl.moduleHosts].find((row) => row.device === moved.hostId && row.online)
    if (host) open(moved, host)
    else navigator.goBack()
  }
  return (
    <ListColumns
      wide={wide}
      split={split}
      open={colleague !== undefined}
      openedAt={openedAt}
      motion={motion}
      selection={colleague?.session}
      depth={colleague ? 1 : 0}
      list={
        <Fetched
          screen={colleagueDirectory}
          waiting={
            <>
              <PageHeader large title={tr('AI同事')} />
              <ConversationSkeleton />
            </>
          }
          ctl={ctl}
          clouds={clouds}
          activeSessionId={wide ? colleague?.session : undefined}
          active={shown && (wide || !colleague)}
          onOpen={open}
        />
      }
    >
      {colleague && scope ? (
        <LeavingContext value={leaving}>
          <KeepAlivePane key={colleague.session} active motion={wide ? 'none' : 'push'}>
            <Fetched
              screen={colleagueChat}
              key={`${scope.number} ${device}`}
              waiting={<ConversationSkeleton transcript />}
              ctl={scope.ctl}
              host={colleague.host.device}
              id={colleague.session}
              onBack={() => navigator.goBack()}
              onOpenColleague={openMoved}
              notice={<SpecialistNotice specialist={specialist} session={colleague.session} />}
              isThere={specialist.verify}
            />
          </KeepAlivePane>
        </LeavingContext>
      ) : colleague ? (
        <CloudAway ctl={ctl} clouds={clouds} title={tr('AI同事')} onBack={() => navigator.goBack()} />
      ) : (
        wide && <SplitEmptyPane scene="colleague" title={tr('从左边选一位同事')} />
      )}
    </ListColumns>
  )
}
