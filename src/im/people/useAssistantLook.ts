import { assistantLook } from '#hosts/assistants/assistantProfiles.ts'
import { assistantProfilesFor, noProfiles } from '#hosts/assistants/KnownAssistants.ts'
import { useController } from '#relay/useController.ts'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../Im.ts'

/** How the assistant of a computer looks, and with which model it works; nothing without a computer. */
export function useAssistantLook(device: string | undefined) {
  const { ctl, messaging } = useIm()
  const profiles = useController(ctl, assistantProfilesFor)
  const { byHost } = useStore(device === undefined ? noProfiles : profiles)
  const avatar = useStore(messaging.chats, ({ rows }) => assistantLook(device, byHost, rows).avatar)
  const model = useStore(messaging.chats, ({ rows }) => assistantLook(device, byHost, rows).model)
  return { avatar, model }
}
