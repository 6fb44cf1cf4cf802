import { tr } from '#i18n/locale.ts'
import {
  assistantNameText,
  defaultAssistantName,
  defaultCodeAssistantName,
} from '#shared/hosts/sessionColleague.ts'
import type { VoiceCallDial } from '../VoiceCallDial.ts'

type Peer = Pick<VoiceCallDial, 'name' | 'role'>

/** What the record of a call names the other side. */
export function callPeerName({ name, role }: Peer) {
  if (name) return name
  if (role === 'code') return defaultCodeAssistantName
  return role === 'assistant' ? defaultAssistantName : tr('同事')
}

/** How the screen names the other side of a call. */
export const shownPeerName = (peer: Peer) => assistantNameText(callPeerName(peer), tr)
