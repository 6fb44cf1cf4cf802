/*
 * Finds the lines of a reply that present a file as "MEDIA:" and a path. mediaLines walks the text
 * line by line and returns parts whose texts, joined, give the reply back unchanged;
 * presentedMedia reads a single line, and boldLine takes its bold form apart. stripMediaLines is
 * the simpler way for previews: it drops such lines and lists their paths.
 */
import { definedFields } from '#shared/definedFields.ts'
import { extensionOf } from '#shared/files/paths.ts'
import { CodeBlocks } from '#shared/text/CodeBlocks.ts'
import { collapseEmptyLines } from '#shared/text/whitespace.ts'

export type MediaKind = 'image' | 'voice' | 'video' | 'file'

/** A file of the computer that a reply presents. */
export interface PresentedMedia {
  path: string
  kind: MediaKind
  /** The line was written in bold, as some models do. */
  formatted?: true
  sizeLabel?: string
}

interface ReplyPart {
  text: string
  media?: PresentedMedia
}

const kindsByExtension: Partial<Record<string, MediaKind>> = {
  '.png': 'image',
  '.jpg': 'image',
  '.jpeg': 'image',
  '.gif': 'image',
  '.webp': 'image',
  '.bmp': 'image',
  '.heic': 'image',
  '.mp3': 'voice',
  '.m4a': 'voice',
  '.amr': 'voice',
  '.wav': 'voice',
  '.ogg': 'voice',
  '.mp4': 'video',
  '.mov': 'video',
  '.m4v': 'video',
  '.webm': 'video',
}

/**
 * Cuts at both kinds of slash, so a Windows path gives its last segment too.
 */
export const mediaKindOf = (path: string): MediaKind =>
  kindsByExtension[extensionOf(path.split(/[/\\]/).at(-1)!)] ?? 'file'

/** Splits a reply into its text and the files that it presents on lines of their own, outside code blocks. */
export function mediaLines(text: string, caseInsensitive = false): ReplyPart[] {
  if (!/media:/i.test(text)) return [{ text }]
  const parts: ReplyPart[] = []
  const blocks = new CodeBlocks()
  let textStart = 0
  let lineStart = 0
  while (lineStart < text.length) {
    // The line break belongs to its line. After the last one indexOf gives -1, the sum is 0 and
    // the end of the text is taken.
    const lineEnd = text.indexOf('\n', lineStart) + 1 || text.length
    const line = text.slice(lineStart, lineEnd).trimEnd()
    // The same CodeBlocks gets each line in order, also those without a file, so that it can
    // follow where a block begins and ends.
    const isText = blocks.next(line).kind === 'text'
    const media = isText ? presentedMedia(line, caseInsensitive) : undefined
    if (media) {
      if (textStart < lineStart) parts.push({ text: text.slice(textStart, lineStart) })
      parts.push({ text: text.slice(lineStart, lineEnd), media })
      textStart = lineEnd
    }
    lineStart = lineEnd
  }
  if (textStart < text.length) parts.push({ text: text.slice(textStart) })
  return parts
}

function presentedMedia(line: string, caseInsensitive: boolean): PresentedMedia | undefined {
  const bold = boldLine(line)
  const plain = (caseInsensitive ? /^ {0,3}MEDIA:(.*)$/is : /^ {0,3}MEDIA:(.*)$/s).exec(line)?.[1]
  const path = unquoted((bold?.path ?? plain ?? '').trim())
  // Bold text that is code or a link, or that holds its own delimiter again, stays ordinary text.
  if (!path || (bold && (path.includes(bold.delimiter) || isMarkup(path)))) return undefined
  return definedFields({
    path,
    kind: mediaKindOf(path),
    formatted: bold && true,
    sizeLabel: bold?.size,
  })
}

/** "**MEDIA: path** (12 KB)" */
function boldLine(line: string) {
  const [opening, delimiter = ''] = /^ {0,3}(\*\*|__)MEDIA:/i.exec(line) ?? []
  if (!opening) return undefined
  // Only the last bracket can hold a size. After "a (1).png" a closing "(12 KB)" is read as the
  // size; without it, the part from "(1)" on fails the pattern and stays in the path.
  const sizeAt = Math.max(line.lastIndexOf('('), line.lastIndexOf('（'))
  const size = /^[(（](\d+(?:\.\d+)?[ \t]*(?:[KMGT]i?)?B)[)）]$/i.exec(line.slice(Math.max(0, sizeAt)))?.[1]
  const rest = line.slice(opening.length, size ? sizeAt : undefined).trimEnd()
  return rest.endsWith(delimiter) ? { delimiter, path: rest.slice(0, -delimiter.length), size } : undefined
}

const unquoted = (path: string) => (/^(["']).*\1$/s.test(path) ? path.slice(1, -1) : path)

/** Code, links and addresses in bold are no paths. */
const isMarkup = (path: string) => /^(?:`|\[[^\]]*\]\(|\/\/|\\\\|[a-z][a-z\d+.-]*:\/\/)/i.test(path)

/** Takes the presented files out of a text for a preview; code blocks count like everything else. */
export function stripMediaLines(text: string): { text: string; media: { path: string; kind: MediaKind }[] } {
  const media: { path: string; kind: MediaKind }[] = []
  const rest = text.split('\n').filter((line) => {
    const given = /^[ \t]*MEDIA:(.+)$/is.exec(line.replace(/\r$/, ''))?.[1]
    const path = given?.trim().replace(/^["']/, '').replace(/["']$/, '')
    if (path) media.push({ path, kind: mediaKindOf(path) })
    // A line with only blanks or a pair of quotes after "MEDIA:" is dropped as well, though it
    // lists no file.
    return given === undefined
  })
  return { text: collapseEmptyLines(rest.join('\n')).trim(), media }
}
