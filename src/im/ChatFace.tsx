/*
 * Chooses the picture for a conversation by its kind. `chatKindOf` sorts the conversation from its
 * id and its row, and each kind leads to its own avatar component or to a plain icon. The row may
 * be absent, so each branch has to manage without it.
 */
import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { AgentAvatar, AssistantAvatar, useColleagueAvatar } from '#people/faces/colleagues/AgentAvatar.tsx'
import { GroupAvatar } from '#people/faces/groups/GroupAvatar.tsx'
import { groupFacesOf } from '#people/faces/groups/groupFaces.ts'
import { ImAvatar } from '#people/faces/ImAvatar.tsx'
import type { ImConversation } from '#shared/im/conversations.ts'
import { IconFace } from '#ui/kit/Avatar.tsx'
import { chatKindOf, directPeer } from './chat/chatKind.ts'
import { useIm } from './Im.ts'
import { useAssistantLook } from './people/useAssistantLook.ts'

interface Props {
  conv: string
  /**
   * Without a row, a group gets a plain icon, and the other kinds pass on `undefined` for what the
   * row would tell.
   */
  row: ImConversation | undefined
  /** As the chat is called. */
  title: string
  size?: number
}

/** The face of a conversation, in the list and at the top of its page. */
export function ChatFace({ conv, row, title, size = 48 }: Props) {
  const { ctl } = useIm()
  const tr = useTr()
  const { displayNameOf } = useContactNameResolver(ctl)
  // Called for every kind of chat, though only colleagues use it: React needs the same hooks in
  // the same order at each render, so it can't move into the `switch`.
  const colleagueAvatar = useColleagueAvatar(row?.colleagueId)
  switch (chatKindOf(conv, row)) {
    case 'group':
      // `groupFacesOf` and `facesVer` need the row.
      return row ? (
        <GroupAvatar
          ctl={ctl}
          conv={conv}
          faces={groupFacesOf(row, displayNameOf, tr)}
          facesVer={row.facesVer}
          size={size}
        />
      ) : (
        <IconFace icon="users" size={size} />
      )
    case 'colleague':
      return <AgentAvatar name={title} avatar={colleagueAvatar} size={size} />
    case 'assistant':
      return <AssistantFace device={row?.assistantHostId} title={title} size={size} />
    case 'fileTransfer':
      return <IconFace icon="folder" size={size} />
    case 'direct':
      return (
        <ImAvatar ctl={ctl} username={directPeer(conv, row)} name={title} size={size} bot={row?.peerBot} />
      )
  }
}

/**
 * A component of its own, so that `useAssistantLook` runs for assistant chats alone; a hook can't
 * be called inside one `case`.
 */
function AssistantFace({ device, size, title }: { device: string | undefined; size: number; title: string }) {
  return <AssistantAvatar name={title} avatar={useAssistantLook(device).avatar} size={size} />
}
