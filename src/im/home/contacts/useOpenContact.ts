import { normalizeAccount } from '#shared/account/names.ts'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import { pageOf } from '../../places/pages.ts'

/** Leads from the contacts to somebody: to their page, or straight to the chat where there is no such page. */
export function useOpenContact() {
  const { places } = useIm()
  const top = useStore(places, ({ pages }) => pages.at(-1))
  const current = top?.kind === 'person' ? normalizeAccount(top.username) : undefined
  return {
    open: (username: string) =>
      pageOf('person') ? places.choosePage({ kind: 'person', username }) : places.openDirectChat(username),
    /** Their page stands beside the list. */
    isOpen: (username: string) => normalizeAccount(username) === current,
  }
}
