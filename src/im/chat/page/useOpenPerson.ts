import { useIm } from '../../Im.ts'

/** Leads to somebody's page; nothing where there is nobody. */
export function useOpenPerson(username: string): (() => void) | undefined {
  const { places } = useIm()
  if (!username) return undefined
  return () => places.openContactPage(username)
}
