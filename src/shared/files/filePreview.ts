const kindsByEnding = [
  ['markdown', /\.md$/i],
  ['csv', /\.csv$/i],
  ['sheet', /\.(?:xlsx|xlsm|xlsb|xls|ods)$/i],
  ['word', /\.docx$/i],
  ['pdf', /\.pdf$/i],
  ['text', /\.(?:txt|log|json|xml|yaml|yml|ini|conf|tsv)$/i],
] as const

/** What the app can show of files, by the ending of their names. Web pages are shown in a way of their own. */
export type PreviewKind = (typeof kindsByEnding)[number][0]

const MiB = 1024 * 1024

/** Up to `full` bytes a file is shown whole, up to `max` its beginning; a larger one only elsewhere. */
export const filePreviewLimits: Readonly<Record<PreviewKind, { full: number; max: number }>> = {
  text: { full: 2 * MiB, max: 20 * MiB },
  markdown: { full: 2 * MiB, max: 20 * MiB },
  csv: { full: 2 * MiB, max: 20 * MiB },
  sheet: { full: 5 * MiB, max: 15 * MiB },
  word: { full: 10 * MiB, max: 25 * MiB },
  pdf: { full: 60 * MiB, max: 60 * MiB },
}

/** For workbooks that are read page by page. */
const largeXlsxMaxBytes = 100 * MiB
export const htmlPreviewMaxBytes = 8 * MiB

/** One page of a large table. */
export const sheetPreviewLimits = { rows: 400, cols: 60 }

type PreviewDecision =
  | { action: 'open-with'; why: 'unsupported' }
  | { action: 'open-with'; why: 'too-big'; kind: PreviewKind }
  | { action: 'render'; kind: PreviewKind; truncate: boolean }

export const previewKindOf = (name: string): PreviewKind | undefined =>
  kindsByEnding.find(([, ending]) => ending.test(name))?.[0]

export const isHtmlName = (name: string) => /\.html?$/i.test(name)
export const isXlsxName = (name: string) => /\.xlsx$/i.test(name)

export function filePreviewDecision(name: string, size: number, allowLargeXlsx = false): PreviewDecision {
  const kind = previewKindOf(name)
  if (!kind) return { action: 'open-with', why: 'unsupported' }
  const { full, max } = filePreviewLimits[kind]
  if (size > (allowLargeXlsx && isXlsxName(name) ? largeXlsxMaxBytes : max))
    return { action: 'open-with', why: 'too-big', kind }
  return { action: 'render', kind, truncate: size > full }
}

/** Whether the app shows the file itself; if not, it is saved instead. */
export const canPreviewHostFile = (name: string, size: number) =>
  isHtmlName(name)
    ? size >= 0 && size <= htmlPreviewMaxBytes
    : filePreviewDecision(name, size).action === 'render'

/** How much of a file is fetched at most to be shown. */
export const previewMaxBytes = (kind: PreviewKind | 'html') =>
  kind === 'html' ? htmlPreviewMaxBytes : filePreviewLimits[kind].max

const zip = [0x50, 0x4b]
const compoundFile = [0xd0, 0xcf, 0x11, 0xe0, 0xa1, 0xb1, 0x1a, 0xe1]
/** The record that opens a worksheet of the oldest kind. */
const oldSheets = [0x00, 0x02, 0x04, 0x08].map((second) => [0x09, second])

const beginnings: Partial<Record<PreviewKind, readonly (readonly number[])[]>> = {
  word: [zip],
  sheet: [zip, compoundFile, ...oldSheets],
}

/** Whether the first bytes of a file fit what its name says. A PDF may begin a little later. */
export const fileSignatureMatches = (kind: PreviewKind, head: Uint8Array) =>
  kind === 'pdf'
    ? String.fromCharCode(...head).includes('%PDF')
    : (beginnings[kind]?.some((bytes) => bytes.every((byte, index) => head[index] === byte)) ?? true)
