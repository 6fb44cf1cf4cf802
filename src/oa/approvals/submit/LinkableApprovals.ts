/*
 * Loads the approvals that a link field may refer to, page by page, for the current search text.
 * The paging itself comes from Pages; this class supplies the request, and a changed search starts
 * the list again.
 */
import { tr } from '#i18n/locale.ts'
import { Pages } from '#shared/sync/Pages.ts'
import type { Organisation } from '../../Organisation.ts'
import { type LinkableApproval, readLinkables } from './linkable.ts'

/** What a link field may refer to, as far as it answers a search. */
export class LinkableApprovals extends Pages<LinkableApproval, number> {
  #search = ''

  constructor(organisation: Pick<Organisation, 'ask' | 'id'>, type: string, field: string) {
    const fetch = async (offset = 0) => {
      const query = new URLSearchParams({
        org: organisation.id,
        type,
        field,
        q: this.#search,
        offset: String(offset),
      })
      const answer = await organisation.ask('GET', `/app/oa/approvals/linkable?${query}`)
      if (!answer) return
      const { approvals, more } = answer.ok ?? {}
      if (answer.status === 404) throw new Error(tr('当前服务端不支持关联审批，请更新服务端。'))
      if (!Array.isArray(approvals)) throw new Error(answer.error || tr('审批列表暂时无法加载'))
      // Counted from the raw answer, not from the rows that were read: offset 20 with 10 approvals
      // continues at 30. An empty page ends the list, even if more is true.
      const next = offset + approvals.length
      return { rows: readLinkables(approvals), ...(more === true && approvals.length > 0 && { next }) }
    }
    super({ idOf: ({ id }) => id, fetch })
  }

  search = (text: string) => {
    if (text === this.#search) return
    this.#search = text
    void this.restart()
  }
}
