import { tr } from '#i18n/locale.ts'
import type { ChatsView } from '#im/data/chats/Chats.ts'
import { Pages } from '#shared/sync/Pages.ts'

/** A group into which files can be shared. */
export interface Group {
  id: string
  title: string
}

interface Chats {
  snapshot: () => ChatsView
  refreshConversations: () => Promise<ChatsView['rows'] | undefined>
}

/** The user's groups, in an order that stays while they are in sight. */
export const groupChoice = ({ refreshConversations, snapshot }: Chats) =>
  new Pages<Group>({
    idOf: ({ id }) => id,
    async fetch() {
      const known = snapshot()
      const chats = known.isLoaded ? known.rows : await refreshConversations()
      if (!chats) throw new Error(tr('网络错误'))
      const rows = chats.flatMap(({ id, kind, title }) =>
        kind === 'group' ? { id, title: title || tr('未命名群') } : [],
      )
      return { rows }
    },
  })
