import { filledText, isRecord, readRows } from '#shared/records.ts'
import { officeDrafts } from '../../officeDrafts.ts'

/** What somebody is writing about an approval: to go with their decision, and beside it. */
export interface Opinion {
  opinion: string
  comment: string
}

export interface KeptOpinion extends Opinion {
  /** The ids of the comments that stood there when this one was sent; nobody knows whether it has arrived. */
  earlier?: readonly string[]
}

const read = (value: unknown): KeptOpinion | undefined =>
  isRecord(value)
    ? {
        opinion: filledText(value.opinion) ?? '',
        comment: filledText(value.comment) ?? '',
        ...(Array.isArray(value.earlier) && { earlier: readRows(value.earlier, filledText) }),
      }
    : undefined

/** By the approval's id. They outlive the page. */
export const keptOpinionsOf = officeDrafts({ subject: 'opinions', read, clean: read })
