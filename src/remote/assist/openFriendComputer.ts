import { tr } from '#i18n/locale.ts'
import { isEditableElement } from '#ui/editable.ts'
import { openRoom } from '#ui/rooms.ts'
import { assistanceRoles, isAssistanceAgreed, type RemoteAssistanceSession } from './assistanceRecord.ts'

/** Shows the friend's computer on the whole screen; fails with a text for the user. */
export function openFriendComputer(session: RemoteAssistanceSession, me: string) {
  const { hostDevice, hostName, id } = session
  const { isController } = assistanceRoles(session, me)
  if (!hostDevice || !isController || !isAssistanceAgreed(session)) {
    throw new Error('邀请尚未接受或已结束，请刷新状态。')
  }
  // The friend can end it while the user types: the rest must not go into a message to them.
  if (isEditableElement(document.activeElement)) document.activeElement.blur()
  openRoom({
    room: 'remoteDesktop',
    hostId: hostDevice,
    hostLabel: hostName ?? tr('对方的电脑'),
    assistanceId: id,
  })
}
