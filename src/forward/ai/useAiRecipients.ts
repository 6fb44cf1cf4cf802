/*
 * Joins the user's computers, the assistants' profiles, the chats and the colleagues into two
 * lists of one shape, so that the sheet can treat both sorts of AI alike. Each source is a store
 * or hook of its own, and the lists are built anew at each render from what has arrived so far.
 */
import { assistantLook } from '#hosts/assistants/assistantProfiles.ts'
import { assistantProfilesFor } from '#hosts/assistants/KnownAssistants.ts'
import { useAssistantHosts } from '#hosts/assistants/useAssistantHosts.ts'
import { useTr } from '#i18n/locale.ts'
import { messagingFor } from '#im/data/Messaging.ts'
import { useColleagues } from '#people/roster/useColleagues.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { assistantNameText } from '#shared/hosts/sessionColleague.ts'
import { useStore } from '#ui/useStore.ts'
import type { AiAddress } from '../picker/recipients.ts'

/** An assistant of one of the user's computers, or an AI colleague. */
export interface AiForwardRecipient {
  /**
   * The prefix keeps a computer and a colleague with the same ID apart. ForwardToAiSheet builds
   * the colleague form itself to compare it with a message's writer.
   */
  key: string
  ai: AiAddress
  name: string
  /** A colleague's role. */
  title?: string
  /** The computer's name. */
  hostLabel: string
  avatar?: string
  /** Missing when nobody knows. */
  online?: boolean
}

/** Which AIs a message can be given to, and how the list of colleagues stands. */
export function useAiRecipients(ctl: MultiNodeController) {
  const tr = useTr()
  const hosts = useAssistantHosts(ctl)
  const { rows } = useStore(useController(ctl, messagingFor).chats)
  const { byHost } = useStore(useController(ctl, assistantProfilesFor))
  const colleagues = useColleagues(ctl)
  const assistants = hosts.map(({ device, name, online }): AiForwardRecipient => {
    const profile = byHost.get(device)
    return {
      key: `assistant:${device}`,
      ai: { host: device },
      name: assistantNameText(profile?.name.trim() || tr('助理'), tr),
      hostLabel: name || device,
      avatar: assistantLook(device, byHost, rows).avatar,
      online,
    }
  })
  // Rows of the kind "oa" aren't offered as recipients.
  const own = colleagues.rows.filter(({ kind }) => kind !== 'oa')
  const staff = own.map(({ avatar, hostId, id, name, title }): AiForwardRecipient => {
    // A colleague is as reachable as its computer. If that isn't among the hosts, the label falls
    // back to the host ID and online stays undefined, which means unknown rather than offline.
    const host = hosts.find(({ device }) => device === hostId)
    return {
      key: `colleague:${id}`,
      ai: { colleagueId: id },
      name,
      title,
      hostLabel: host?.name || hostId,
      avatar,
      online: host?.online,
    }
  })
  // These tell only how the colleagues stand; the assistants may still be incomplete.
  const { errored, loading, reload, signedOut } = colleagues
  return { assistants, colleagues: staff, errored, loading, reload, signedOut }
}
