import { tr } from '#i18n/locale.ts'
import type { ChatsView } from '#im/data/chats/Chats.ts'

/** A group into which files can be shared. */
export interface Group {
  id: string
  title: string
}

interface Chats {
  snapshot: () => ChatsView
  refreshConversations: () => Promise<ChatsView['rows'] | undefined>
}

/** The user's groups; nothing when nobody can tell. */
export async function loadGroups({ refreshConversations, snapshot }: Chats): Promise<Group[] | undefined> {
  const known = snapshot()
  const rows = known.isLoaded ? known.rows : await refreshConversations()
  return rows?.flatMap(({ id, kind, title }) =>
    kind === 'group' ? { id, title: title || tr('未命名群') } : [],
  )
}
