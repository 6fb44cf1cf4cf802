import { normalizeAccount } from '#shared/account/names.ts'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'

/** Leads from the contacts to somebody's page. */
export function useOpenContact() {
  const { places } = useIm()
  const top = useStore(places.pages, ({ open }) => open.at(-1))
  const current = top?.kind === 'person' ? normalizeAccount(top.username) : undefined
  return {
    open: (username: string) => places.choosePage({ kind: 'person', username }),
    /** Their page stands beside the list. */
    isOpen: (username: string) => normalizeAccount(username) === current,
  }
}
