import type { ComponentType } from 'react'
import { onDemand } from '#ui/onDemand.tsx'
import type { ImPage } from './Places.ts'

export interface PageProps<Kind extends ImPage['kind']> {
  page: Extract<ImPage, { kind: Kind }>
  /** It stands beside the list. */
  wide: boolean
  onClose: () => void
}

const momentsPages = () => import('../moments/MomentsPages.tsx')

/** The components of the pages, loaded when first needed. */
const components: { [Kind in ImPage['kind']]?: ComponentType<PageProps<Kind>> } = {
  person: onDemand(async () => (await import('../people/ProfilePage.tsx')).ProfilePage),
  moments: onDemand(async () => (await momentsPages()).MomentsPage),
  moment: onDemand(async () => (await momentsPages()).MomentPage),
  notices: onDemand(async () => (await momentsPages()).NoticesPage),
  compose: onDemand(async () => (await momentsPages()).ComposePage),
}

export const pageOf = (kind: ImPage['kind']) =>
  components[kind] as ComponentType<PageProps<ImPage['kind']>> | undefined
