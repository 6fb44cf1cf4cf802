import type { ComponentType } from 'react'
import { onDemand } from '#ui/onDemand.tsx'
import type { ImPage } from './Places.ts'

export interface PageProps<Kind extends ImPage['kind']> {
  page: Extract<ImPage, { kind: Kind }>
  /** It stands beside the list. */
  wide: boolean
  onClose: () => void
}

/** The components of the pages, loaded when first needed. */
const components: { [Kind in ImPage['kind']]?: ComponentType<PageProps<Kind>> } = {
  person: onDemand(async () => (await import('../people/PersonPage.tsx')).PersonPage),
}

export const pageOf = (kind: ImPage['kind']) =>
  components[kind] as ComponentType<PageProps<ImPage['kind']>> | undefined
