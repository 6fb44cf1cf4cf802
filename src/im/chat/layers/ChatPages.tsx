/*
 * Stacks the pages opened from a chat over the thread, which is passed in as `children` and serves
 * as the list of the `PageStack`. Pages and layers both come from the visit; the layers matter
 * here only because an open search brings the thread back into view. Each page is drawn by the
 * component for its kind, followed by a `PageNotice`.
 */
import { type ComponentType, type ReactNode, useEffect } from 'react'
import { PageStack } from '#ui/panes/PageStack.tsx'
import { pageOnDemand } from '#ui/panes/pageOnDemand.tsx'
import { useStore } from '#ui/useStore.ts'
import { useVisit } from '../ChatContext.ts'
import { useIsGone } from '../group/useIsGone.ts'
import { PageNotice } from '../page/ChatNotices.tsx'
import { searchIn } from './ChatLayers.ts'
import type { ChatPage } from './ChatPage.ts'

export interface ChatPageProps<Kind extends ChatPage['kind']> {
  page: Extract<ChatPage, { kind: Kind }>
  onBack: () => void
}

/** The components of the pages, loaded when first needed. */
const components: { [Kind in ChatPage['kind']]: ComponentType<ChatPageProps<Kind>> } = {
  info: pageOnDemand(async () => (await import('../info/ChatInfoPage.tsx')).ChatInfoPage),
  groupSettings: pageOnDemand(async () => (await import('../group/GroupSettings.tsx')).GroupSettings),
  announcement: pageOnDemand(async () => (await import('../group/AnnouncementPage.tsx')).AnnouncementPage),
  members: pageOnDemand(async () => (await import('../group/GroupMemberList.tsx')).GroupMemberList),
  memberPicker: pageOnDemand(async () => (await import('../group/MemberPicker.tsx')).MemberPicker),
  cloud: pageOnDemand(async () => (await import('../group/GroupCloudPage.tsx')).GroupCloudPage),
  record: pageOnDemand(async () => (await import('../viewers/RecordPage.tsx')).RecordPage),
}

/** The chat with the pages that were opened from it. While it is searched they stay out of sight. */
export function ChatPages({ children }: { children: ReactNode }) {
  const { layers, pages } = useVisit()
  const isGone = useIsGone()
  // Closing changes a store, so it waits for an effect instead of happening during the render.
  // Both pages are named by their kind alone in `ChatPage.ts`, so a fresh object is enough to name
  // the open one.
  useEffect(() => {
    if (!isGone) return
    pages.close({ kind: 'groupSettings' })
    pages.close({ kind: 'cloud' })
  }, [isGone, pages])
  // Reduced to a boolean, so the value stays the same while layers other than the search come and
  // go.
  const isSearched = useStore(layers, (view) => searchIn(view) !== undefined)
  return (
    <PageStack
      list={children}
      pages={pages}
      slides
      showsList={isSearched}
      render={(page, onBack) => {
        // No check for undefined as in `ChatLayersHost`: here the mapped type has no optional
        // entries, so a kind without a component doesn't compile.
        const Page = components[page.kind] as ComponentType<ChatPageProps<ChatPage['kind']>>
        return (
          <>
            <Page page={page} onBack={onBack} />
            <PageNotice />
          </>
        )
      }}
    />
  )
}
