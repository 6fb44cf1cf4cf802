import { useIm } from '../../Im.ts'
import { pageOf } from '../../places/pages.ts'

/** Leads to somebody's page; nothing where there is nobody, or no such page. */
export function useOpenPerson(username: string): (() => void) | undefined {
  const { places } = useIm()
  if (!username || !pageOf('person')) return undefined
  return () => places.openContactPage(username)
}
