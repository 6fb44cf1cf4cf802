/**
 * Turns a file name into a short label and a colour. The table is compiled once into patterns,
 * which fileBadgeOf tries in order before it falls back to the extension itself in grey.
 */
const groups: readonly [label: string, extensions: string, color: string][] = [
  ['PDF', 'pdf', '#e5484d'],
  ['DOC', 'doc|docx|rtf|odt|pages', '#2f6fe4'],
  ['XLS', 'xls|xlsx|csv|numbers|ods', '#1e9e5a'],
  ['PPT', 'ppt|pptx|key|odp', '#e8772e'],
  ['ZIP', 'zip|rar|7z|tar|gz|tgz|bz2|xz', '#8b5cf6'],
  ['TXT', 'txt|md|log|json|xml|yaml|yml|ini', '#64748b'],
  ['IMG', 'jpg|jpeg|png|gif|webp|heic|bmp|svg', '#4f8ce8'],
  ['MP4', 'mp4|mov|mkv|avi|webm|m4v', '#0ea5e9'],
  ['MP3', 'mp3|m4a|wav|aac|flac|ogg|opus', '#3fa970'],
  ['APP', 'apk|ipa|exe|dmg|msi|deb|rpm', '#0d9488'],
  ['CODE', 'js|ts|tsx|jsx|py|go|rs|java|kt|swift|c|cpp|h|cs|rb|php|sh|sql|html|css', '#475569'],
]

/**
 * The dot and the end are both required, so "archive.tar.gz" matches by "gz" and "Makefile" by
 * nothing.
 */
const badges = groups.map(([label, extensions, color]) => ({
  ending: new RegExp(`\\.(?:${extensions})$`, 'i'),
  badge: { label, color },
}))

interface FileBadge {
  label: string
  color: string
}

/** What a file is, in a word and a colour that are the same everywhere. */
export function fileBadgeOf(name: string): FileBadge {
  const known = badges.find(({ ending }) => ending.test(name))
  if (known) return known.badge
  // Longer endings don't match at all, and the name then gets FILE.
  const extension = /\.([a-z0-9]{1,5})$/i.exec(name)?.[1]
  return { label: extension?.slice(0, 4).toUpperCase() ?? 'FILE', color: '#7c8593' }
}
