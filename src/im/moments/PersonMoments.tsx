/*
 * Adds somebody's posts to their profile in two separate pieces, the cover and a row that leads to
 * the feed. Both read the same store entry through useLatestMoment and draw nothing until it says
 * that the posts are visible.
 */
import { useTr } from '#i18n/locale.ts'
import { MomentsScreen } from '#moments/MomentsScreen.tsx'
import { ContactCover } from '#moments/profile/ContactCover.tsx'
import { MomentsEntryRow } from '#moments/profile/MomentsEntryRow.tsx'
import { normalizeAccount } from '#shared/account/names.ts'
import { Card } from '#ui/kit/Card.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { useStore } from '#ui/useStore.ts'
import { useHostOfMoments } from './useHostOfMoments.ts'

function useLatestMoment(username: string) {
  const host = useHostOfMoments()
  // Normalized before the lookup, so that different spellings of one account meet in the same
  // store entry. Callers use this author for the cover and for opening the feed as well.
  const author = normalizeAccount(username)
  const { latest } = useStore(host.moments.latestOf(author))
  return { host, latest, author }
}

/** The cover that stands above somebody's posts, for those who may see them. */
export function PersonCover({ username }: { username: string }) {
  const { author, host, latest } = useLatestMoment(username)
  // `latest` may still be missing, and visible posts may come without a cover; both leave no gap
  // in the profile.
  if (!latest?.visible || !latest.cover) return null
  return (
    <MomentsScreen host={host}>
      <ContactCover owner={author} file={latest.cover} />
    </MomentsScreen>
  )
}

/** Leads to somebody's posts. */
export function PersonMoments({ username }: { username: string }) {
  const tr = useTr()
  const { author, host, latest } = useLatestMoment(username)
  // No cover is asked for here, so the row can stand where PersonCover draws nothing.
  if (!latest?.visible) return null
  return (
    <MomentsScreen host={host}>
      <Section title={tr('动态')}>
        <Card>
          <MomentsEntryRow latest={latest} onOpen={() => host.openMoments(author)} />
        </Card>
      </Section>
    </MomentsScreen>
  )
}
