import { filledText, isRecord } from '#shared/records.ts'
import { officeDrafts } from '../../officeDrafts.ts'

/** What somebody is writing about an approval: to go with their decision, and beside it. */
export interface Opinion {
  opinion: string
  comment: string
}

const read = (value: unknown): Opinion | undefined =>
  isRecord(value)
    ? { opinion: filledText(value.opinion) ?? '', comment: filledText(value.comment) ?? '' }
    : undefined

/** By the approval's id. They outlive the page. */
export const keptOpinionsOf = officeDrafts({ subject: 'opinions', read, clean: read })
