import type { ImEvent } from '#relay/socket/frames.ts'
import { definedFields } from '#shared/definedFields.ts'
import type { ImConversation } from '#shared/im/conversations.ts'
import { filledText, isRecord } from '#shared/records.ts'

/** The assistant of a computer as people see it. */
export interface AssistantProfile {
  hostId: string
  name: string
  currentModelLabel?: string
  /** A picture as a data URL. */
  avatar?: string
}

interface AssistantLook {
  avatar?: string | undefined
  /** With which model it works now. */
  model?: string | undefined
}

/** How the assistant of a computer shows: as its profile says, else as the chat with it does. */
export function assistantLook(
  device: string | undefined,
  profiles: ReadonlyMap<string, AssistantProfile>,
  chats: readonly ImConversation[],
): AssistantLook {
  if (device === undefined) return {}
  const profile = profiles.get(device)
  const chat = chats.find(({ assistantHostId }) => assistantHostId === device)
  return {
    avatar: profile ? profile.avatar : chat?.assistantAvatar,
    model: profile?.currentModelLabel ?? chat?.currentModelLabel,
  }
}

const picture = /^data:image\/(png|jpe?g);base64,/i

/** One profile for each computer; nothing when the reply holds no list. */
export function parseAssistantProfiles(reply: unknown): AssistantProfile[] | undefined {
  const list = isRecord(reply) ? reply.profiles : reply
  if (!Array.isArray(list)) return undefined
  const profiles = new Map<string, AssistantProfile>()
  for (const row of list) {
    if (!isRecord(row) || typeof row.hostId !== 'string' || !row.hostId.trim()) continue
    if (typeof row.name !== 'string') continue
    const { hostId, name, avatar } = row
    profiles.set(
      hostId,
      definedFields({
        hostId,
        name,
        currentModelLabel: filledText(row.currentModelLabel)?.trim() || undefined,
        avatar: typeof avatar === 'string' && picture.test(avatar) ? avatar : undefined,
      }),
    )
  }
  return [...profiles.values()]
}

const profileEvents: readonly unknown[] = [
  'assistant-profile',
  'assistant-avatar',
  'assistant-profile/avatar',
]

/** Whether the relay tells that an assistant has another name, picture or model. */
export function isAssistantProfileEvent(event: ImEvent) {
  if (profileEvents.includes(event.event)) return true
  if (event.event !== 'avatar') return false
  const { hostId, host, assistant, kind, scope }: Record<string, unknown> = { ...event }
  const isOfComputer = typeof (hostId ?? host) === 'string'
  const isOfAssistant = assistant === true || kind === 'assistant' || scope === 'assistant'
  return event.username?.startsWith('agent:assistant:') || (isOfComputer && isOfAssistant)
}
