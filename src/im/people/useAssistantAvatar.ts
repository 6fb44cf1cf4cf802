import { assistantProfilesFor } from '#hosts/assistants/KnownAssistants.ts'
import { useController } from '#relay/useController.ts'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../Im.ts'

/** How the assistant of a computer looks: as its profile says, else as the chat with it does. */
export function useAssistantAvatar(device: string | undefined) {
  const { ctl, messaging } = useIm()
  const { byHost } = useStore(useController(ctl, assistantProfilesFor))
  const ofChat = useStore(
    messaging.chats,
    ({ rows }) => rows.find(({ assistantHostId }) => assistantHostId === device)?.assistantAvatar,
  )
  const profile = device === undefined ? undefined : byHost.get(device)
  return profile ? profile.avatar : ofChat
}
