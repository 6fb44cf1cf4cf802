/*
 * Sets the feed of one person, a single post, the notices and the composer into pages of the
 * messaging. The first three share a frame that brings the header, the element that scrolls and
 * the MomentsScreen around the content; the composer brings its own MomentsScreen and no header.
 * Each page gets its host from useHostOfMoments, through which the contents reach other pages.
 */
import type { ReactNode, UIEvent } from 'react'
import { useTr } from '#i18n/locale.ts'
import { MomentCompose } from '#moments/compose/MomentCompose.tsx'
import { MomentsFeed } from '#moments/feed/MomentsFeed.tsx'
import type { MomentsHost } from '#moments/MomentsHost.ts'
import { MomentsScreen } from '#moments/MomentsScreen.tsx'
import { MomentDetail } from '#moments/notices/MomentDetail.tsx'
import { MomentNoticesList } from '#moments/notices/MomentNoticesList.tsx'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { useOverlayOpen } from '#ui/layers/back.ts'
import type { PageProps } from '../places/pages.ts'
import styles from './MomentsPages.module.css'
import { useHostOfMoments } from './useHostOfMoments.ts'

interface FrameProps {
  host: MomentsHost
  title: string
  wide: boolean
  onBack: () => void
  /**
   * Given by the page with a feed, which has to know how far it was scrolled; the others leave it
   * out.
   */
  onScroll?: (event: UIEvent<HTMLElement>) => void
  children: ReactNode
}

/**
 * The handler sits on the outermost element, so currentTarget in it is the whole page with its
 * header, not just the content.
 */
const Frame = ({ host, title, wide, onBack, onScroll, children }: FrameProps) => (
  <div className={styles.page} onScroll={onScroll}>
    <PageHeader title={title} closes={wide} onBack={onBack} />
    <MomentsScreen host={host}>
      <div className={styles.content}>{children}</div>
    </MomentsScreen>
  </div>
)

/** What one person has posted. */
export function MomentsPage({ page: { author }, wide, onBack }: PageProps<'moments'>) {
  const tr = useTr()
  const host = useHostOfMoments()
  const { displayNameOf } = useContactNameResolver(host.ctl)
  const title = author === host.me ? tr('我的朋友圈') : displayNameOf(author) + tr('的朋友圈')
  // The feed is looked up by author at each event, so the position goes to the same feed that
  // MomentsFeed shows below.
  const scrolled = ({ currentTarget }: UIEvent<HTMLElement>) =>
    host.moments.feedOf(author).scrolled(currentTarget)
  return (
    <Frame host={host} title={title} wide={wide} onBack={onBack} onScroll={scrolled}>
      <MomentsFeed author={author} onOpenUser={host.openPerson} />
    </Frame>
  )
}

/**
 * The two ways out differ: the header goes back, while the post itself gets onClose.
 */
export function MomentPage({ page: { id }, wide, onBack, onClose }: PageProps<'moment'>) {
  const tr = useTr()
  return (
    <Frame host={useHostOfMoments()} title={tr('动态')} wide={wide} onBack={onBack}>
      <div className={styles.single}>
        <MomentDetail id={id} onClose={onClose} />
      </div>
    </Frame>
  )
}

export function NoticesPage({ wide, onBack }: PageProps<'notices'>) {
  const tr = useTr()
  return (
    <Frame host={useHostOfMoments()} title={tr('聊天')} wide={wide} onBack={onBack}>
      <MomentNoticesList />
    </Frame>
  )
}

export function ComposePage({ onBack, onClose }: PageProps<'compose'>) {
  // It covers the tabs even where the list stands beside it.
  useOverlayOpen()
  // Without the frame there is no header to go back with, so the composer gets onBack itself.
  return (
    <MomentsScreen host={useHostOfMoments()}>
      <MomentCompose onBack={onBack} onClose={onClose} />
    </MomentsScreen>
  )
}
