import type { ComponentType } from 'react'
import type { ImPage } from './Places.ts'

export interface PageProps<Kind extends ImPage['kind']> {
  page: Extract<ImPage, { kind: Kind }>
  /** It stands beside the list. */
  wide: boolean
  onClose: () => void
}

/** The components of the pages, loaded when first needed. */
const components: { [Kind in ImPage['kind']]?: ComponentType<PageProps<Kind>> } = {}

export const pageOf = (kind: ImPage['kind']) =>
  components[kind] as ComponentType<PageProps<ImPage['kind']>> | undefined
