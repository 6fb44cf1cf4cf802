import type { ComponentType } from 'react'
import { pageOnDemand } from '#ui/panes/pageOnDemand.tsx'
import { ChatPlace } from './ChatPlace.tsx'
import type { ImPage } from './Places.ts'

export interface PageProps<Kind extends ImPage['kind']> {
  page: Extract<ImPage, { kind: Kind }>
  /** It stands beside the list. */
  wide: boolean
  /** The user goes back. */
  onBack: () => void
  /** There is nothing left to show or to do here. */
  onClose: () => void
}

const momentsPages = () => import('../moments/MomentsPages.tsx')

/** The components of the pages, loaded when first needed. */
const components: { [Kind in ImPage['kind']]: ComponentType<PageProps<Kind>> } = {
  chat: ChatPlace,
  person: pageOnDemand(async () => (await import('../people/ProfilePage.tsx')).ProfilePage),
  moments: pageOnDemand(async () => (await momentsPages()).MomentsPage),
  moment: pageOnDemand(async () => (await momentsPages()).MomentPage),
  notices: pageOnDemand(async () => (await momentsPages()).NoticesPage),
  compose: pageOnDemand(async () => (await momentsPages()).ComposePage),
}

export const pageOf = (kind: ImPage['kind']) => components[kind] as ComponentType<PageProps<ImPage['kind']>>
