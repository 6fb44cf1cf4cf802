/*
 * Asks the relay for notices by the page and hands them to a paged list keyed by notice id, with
 * the createdAt of a page's last row as the cursor to older ones. While the list is heard, it
 * refreshes at once and again on each change in the news.
 */
import type { Asker } from '#relay/http/SignedIn.ts'
import { readRows } from '#shared/records.ts'
import { Pages } from '#shared/sync/Pages.ts'
import type { MomentsNews } from '../MomentsNews.ts'
import { type MomentNotice, readNotice } from '../records/moment.ts'

const pageSize = 50

/** Likes and comments that are for me, newest first; or what went wrong. */
export async function fetchMomentNotices({ ask }: Asker, limit = pageSize, before?: number) {
  const older = before === undefined ? '' : `&before=${before}`
  const reply = await ask('GET', `/app/im/moments/notices?limit=${limit}${older}`)
  return reply?.ok ? { items: readRows(reply.ok.items, readNotice) } : { error: reply?.error ?? '' }
}

/** The list of them. What it shows has been seen. */
export class MomentNotices extends Pages<MomentNotice, number> {
  constructor(
    signIn: Asker,
    private readonly news: Pick<MomentsNews, 'markNoticesSeen' | 'onChanged'>,
  ) {
    super({
      idOf: ({ id }) => id,
      async fetch(before) {
        const { error, items: rows } = await fetchMomentNotices(signIn, pageSize, before)
        if (error) throw new Error(error)
        // No reply at all gives an empty error, which doesn't throw above but ends here.
        if (!rows) return undefined
        if (before === undefined && rows.some(({ seen }) => !seen)) news.markNoticesSeen()
        // 50 rows set next to the last createdAt; 49 leave it out.
        return { rows, ...(rows.length === pageSize && { next: rows.at(-1)?.createdAt }) }
      },
    })
  }

  protected override whileHeard() {
    void this.refresh()
    return this.news.onChanged(() => void this.refresh())
  }
}
