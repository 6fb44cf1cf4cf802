/**
 * Turns a file name into a kind, a colour and a short label, going by the extension alone and
 * never by the content. The table of groups is flattened once, when the module loads, into a map
 * from extension to group. A name that matches no group still gets a badge, of the kind 'file'.
 */
type FileKind = 'image' | 'video' | 'audio' | 'pdf' | 'doc' | 'sheet' | 'ppt' | 'zip' | 'code' | 'file'

interface FileKindBadge {
  kind: FileKind
  color: string
  label: string
}

interface Group {
  kind: FileKind
  extensions: string
  color: string
  /** The extension itself where there is none. */
  label?: string
}

const groups: readonly Group[] = [
  { kind: 'image', extensions: 'png jpg jpeg gif webp bmp heic avif svg', color: '#8b7cf6' },
  { kind: 'video', extensions: 'mp4 mov mkv avi webm m4v', color: '#2b3039' },
  { kind: 'audio', extensions: 'mp3 wav m4a flac aac ogg', color: '#e8923c' },
  { kind: 'pdf', extensions: 'pdf', color: '#e0554d', label: 'PDF' },
  { kind: 'doc', extensions: 'doc docx pages', color: '#4f8ce8', label: 'DOC' },
  { kind: 'sheet', extensions: 'xls xlsx csv numbers', color: '#2fa869', label: 'XLS' },
  { kind: 'ppt', extensions: 'ppt pptx key', color: '#e08a3c', label: 'PPT' },
  { kind: 'zip', extensions: 'zip rar 7z tar gz apk', color: '#c2953f' },
  {
    kind: 'code',
    extensions: 'js ts tsx jsx py go rs java c cpp h json html css sh md yml yaml',
    color: '#5b8f9e',
  },
]

/**
 * Extensions must be lower case and parted by single spaces to be found; one listed in two groups
 * would belong to the later.
 */
const byExtension = new Map(
  groups.flatMap((group) => group.extensions.split(' ').map((extension) => [extension, group] as const)),
)

/** What a file of the drive is, by the end of its name. */
export function fileKindBadge(name: string): FileKindBadge {
  // Only the part after the last dot counts: 'a.b.JPEG' gives 'jpeg', and 'README' gives an empty
  // string.
  const extension = /\.([a-z0-9]+)$/.exec(name.toLowerCase())?.[1] ?? ''
  const group = byExtension.get(extension)
  // An unknown extension is cut to four characters, so 'notes.markdown' is labelled 'MARK'.
  if (!group) return { kind: 'file', color: '#8f9aa8', label: extension.slice(0, 4).toUpperCase() }
  return { kind: group.kind, color: group.color, label: group.label ?? extension.toUpperCase() }
}
