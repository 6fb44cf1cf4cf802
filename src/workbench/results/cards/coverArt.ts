import { fnv1a } from '#shared/text/fnv1a.ts'
import type { WorkbenchResult } from '../../records/result.ts'
import { resultLinkHost } from '../resultContent.ts'

const coverMotifs = ['ridge', 'fold', 'signal', 'ink', 'module', 'specimen'] as const
export type CoverMotifName = (typeof coverMotifs)[number]

interface CoverArtRecord {
  motif: CoverMotifName
  /** A few words over the drawing. */
  kicker: string
  /** Whose cover it is; may be empty. */
  caption: string
  darkBackdrop: boolean
}

const linkMotifs = ['ridge', 'fold', 'module', 'signal', 'ink'] as const

const byExtension: readonly (readonly [extensions: string, CoverMotifName, kicker: string])[] = [
  ['PDF', 'fold', 'FOLD · DOCUMENT'],
  ['PPT PPTX KEY', 'fold', 'FOLD · DECK'],
  ['CSV XLS XLSX TSV NUMBERS', 'signal', 'SIGNAL · DATA'],
  ['MP3 M4A WAV FLAC OGG AAC OPUS', 'signal', 'SIGNAL · AUDIO'],
  ['DOC DOCX MD TXT RTF PAGES', 'specimen', 'TYPE · SPECIMEN'],
  ['FIG SVG SKETCH PSD AI', 'module', 'MODULE · DESIGN'],
  ['ZIP TAR GZ 7Z RAR DMG APK IPA', 'module', 'MODULE · PACKAGE'],
  ['TS TSX JS JSX PY GO RS JAVA C CPP H SH JSON YAML YML TOML SQL HTML CSS XML', 'ridge', 'RIDGE · SOURCE'],
]

const fileExtensionOf = (name: string) => /\.([a-z\d]{1,8})$/i.exec(name.trim())?.[1]?.toUpperCase() ?? ''

type Covered = Pick<WorkbenchResult, 'attachment' | 'id' | 'kind' | 'text' | 'url'>

/** What is drawn for a result of which there is no picture: always the same for the same one. */
export function coverArtFor(result: Covered, fallbackLabel: string): CoverArtRecord {
  const { attachment, id, kind } = result
  const extension = fileExtensionOf(attachment?.name ?? '')
  const host = kind === 'link' ? resultLinkHost(result).replace(/^www\./i, '') : ''
  const seed = fnv1a([id, kind, extension, host].join(':'))
  const [motif, kicker] = artOf(kind, extension, seed)
  return {
    motif,
    kicker,
    caption: (kind === 'link' ? host : attachment?.name) || fallbackLabel,
    darkBackdrop: motif === 'ridge' || motif === 'fold',
  }
}

function artOf(kind: WorkbenchResult['kind'], extension: string, seed: number): [CoverMotifName, string] {
  if (kind === 'video') return ['ridge', 'VIDEO · CLIP']
  if (kind === 'link') return [linkMotifs[seed % linkMotifs.length]!, 'LINK · WEB']
  if (kind === 'image') return ['ink', 'IMAGE · PLATE']
  const known = byExtension.find(([extensions]) => extensions.split(' ').includes(extension))
  if (known) return [known[1], known[2]]
  return [coverMotifs[seed % coverMotifs.length]!, `FILE · ${extension || 'ASSET'}`]
}
