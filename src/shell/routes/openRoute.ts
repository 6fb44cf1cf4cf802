/*
 * Turns the text of a notification route into a visible place. Attendance and attention routes are
 * tried first and end the matter if they take it; the rest is parsed and sent to a room, a chat
 * request or the navigator. A code route first waits to learn whether an AI colleague has the
 * conversation, and then checks that the sign-in is still the same. When the computer isn't
 * listed, the tab or the assistants are shown in its place.
 */
import type { AiColleague } from '#people/roster/colleague.ts'
import { type AccountController, sameSignIn } from '#relay/http/signIn.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { emit } from '#shared/events.ts'
import { isPhoneSessionId } from '#shared/hosts/sessionIds.ts'
import { openAttendanceFromPush, openAttentionRoute, requestImOpen } from '#shared/pendingRoutes.ts'
import { openRoom } from '#ui/rooms.ts'
import type { TabNavigator } from '../tabs/TabNavigator.ts'
import { readNotificationRoute } from './places.ts'

/** Where the user's assistants are: on computers and in the cloud. */
interface Hosts {
  readonly hosts: readonly HostRow[]
  readonly moduleHosts: readonly HostRow[]
}

/**
 * The lists are searched in this order, so a device that is in both gives its row from hosts.
 */
export const findHost = ({ hosts, moduleHosts }: Hosts, device: string) =>
  [...hosts, ...moduleHosts].find((host) => host.device === device)

interface Surroundings {
  ctl: Hosts & AccountController
  navigator: Pick<
    TabNavigator,
    'openAssistant' | 'openColleague' | 'openComputer' | 'selectTab' | 'showAssistants'
  >
  /** The AI colleague whose conversation it is, if any. */
  colleagueOf: (session: string, host: string) => Promise<AiColleague | undefined>
}

/** Shows the place that a notification names; a name that says nothing changes nothing. */
export async function openRoute(route: string, { ctl, navigator, colleagueOf }: Surroundings) {
  if (openAttendanceFromPush(route) || openAttentionRoute(route)) return
  const place = readNotificationRoute(route)
  if (!place) return
  // Emitted after parsing, so that a name that can't be read causes no event.
  emit('tovra:notification-followed')
  if (place.tab === 'oa') {
    const { tab: _, ...target } = place
    return openRoom({ room: 'office', view: 'inbox', target })
  }
  if (place.tab === 'im') {
    requestImOpen(ctl.account, place.open)
  } else if (place.tab === 'code') {
    const { session } = place
    // Has to be taken before the await, as it compares the later sign-in with the one of this
    // moment.
    const isSame = sameSignIn(ctl)
    const colleague = await colleagueOf(session, place.host)
    if (!isSame()) return
    const host = findHost(ctl, place.host)
    // The office's own is on whichever computer has the conversation by now.
    if (colleague?.kind === 'oa') openRoom({ room: 'specialist', session, name: colleague.name })
    else if (colleague?.hostId === place.host && host) navigator.openColleague(host, session)
    else if (host) navigator.openComputer(host, session)
    else navigator.selectTab('code')
  } else if (isPhoneSessionId(place.session)) {
    openRoom({ room: 'phoneControl', host: place.host, sessionId: place.session })
  } else {
    const host = findHost(ctl, place.host)
    if (host) navigator.openAssistant(host, place.session)
    else navigator.showAssistants()
  }
}
