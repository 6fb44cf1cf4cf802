import { oaRequest } from '#relay/http/requests.ts'
import type { HttpAuth } from '#relay/link.ts'
import { definedFields } from '#shared/definedFields.ts'
import { filledText, isRecord } from '#shared/records.ts'

/** The assistant of a computer as people see it. */
export interface AssistantProfile {
  hostId: string
  name: string
  currentModelLabel?: string
  /** A picture as a data URL. */
  avatar?: string
}

const picture = /^data:image\/(png|jpe?g);base64,/i

/** One profile for each computer; nothing when the reply holds no list. */
export function readAssistantProfiles(reply: unknown): AssistantProfile[] | undefined {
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

/** Nothing when the relay can't be asked. */
export async function fetchAssistantProfiles(ctl: { httpAuth(): HttpAuth | null }) {
  // The reply may be a plain list, which `accountRequest` doesn't take.
  const { ok } = await oaRequest(ctl, 'GET', '/app/im/assistant-private/profiles')
  return readAssistantProfiles(ok)
}
