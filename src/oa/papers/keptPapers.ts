import { filledText, finiteNumber, isRecord, readRows } from '#shared/records.ts'
import { officeDrafts } from '../officeDrafts.ts'
import type { LostPaper, Written } from './sendOnce.ts'

/** An announcement, a report or a comment that isn't sent yet. */
export interface PaperDraft extends Written {
  /** What it began with. */
  original: Written
  /** Of the paper that is edited, when that began. */
  updatedAt?: number | undefined
  lost?: LostPaper | undefined
}

export const isDirty = ({ body, original, title }: PaperDraft) =>
  body !== original.body || title !== original.title

const readWritten = (value: unknown): Written => {
  const { body, kind, title, to } = isRecord(value) ? value : {}
  return {
    title: filledText(title) ?? '',
    body: filledText(body) ?? '',
    kind: filledText(kind),
    ...(Array.isArray(to) && { to: readRows(to, filledText) }),
  }
}

function readLost(value: unknown): LostPaper | undefined {
  if (!isRecord(value) || !isRecord(value.what)) return
  const { earlier, what } = value
  return {
    what: { ...readWritten(what), sentAt: finiteNumber(what.sentAt) ?? 0 },
    earlier: readRows(earlier, filledText),
  }
}

function read(value: unknown): PaperDraft | undefined {
  if (!isRecord(value)) return
  const { lost, original, updatedAt } = value
  return {
    ...readWritten(value),
    original: readWritten(original),
    updatedAt: finiteNumber(updatedAt),
    lost: readLost(lost),
  }
}

/** By a name that tells what is written and where. They outlive the page. */
export const keptPapersOf = officeDrafts({ subject: 'papers', read })
