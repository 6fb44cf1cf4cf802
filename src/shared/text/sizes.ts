const kib = 1024
const mib = kib ** 2
const gib = kib ** 3

/** "512 B", "2 KB", "1.5 MB", "1.25 GB". */
export function formatBytes(bytes: number, gigabyteDecimals = 2) {
  if (bytes < kib) return `${bytes} B`
  if (bytes < mib) return `${Math.round(bytes / kib)} KB`
  if (bytes < gib) return `${(bytes / mib).toFixed(1)} MB`
  return `${(bytes / gib).toFixed(gigabyteDecimals)} GB`
}

/** A size under an attachment, where an unknown one says nothing. */
export const attachmentSizeText = (bytes: number | undefined) =>
  bytes && bytes > 0 ? formatBytes(bytes, 1) : ''

const units = ['B', 'KB', 'MB', 'GB', 'TB']

/** A size without needless decimals, as limits are told: "3 GB", "1.5 MB". */
export function formatMediaBytes(bytes: number) {
  const power = Math.max(
    0,
    units.findLastIndex((_, at) => at === 0 || bytes >= kib ** at),
  )
  const value = bytes / kib ** power
  return `${power ? Math.round(value * 10) / 10 : Math.round(value)} ${units[power]}`
}

/** A size under a file of a group's workbench, never less than it is: 1025 bytes are "2 KB". */
export function formatSizeCeil(bytes: number | undefined) {
  if (bytes === undefined || !Number.isFinite(bytes) || bytes < 0) return ''
  if (bytes < kib) return `${bytes} B`
  return bytes < mib ? `${Math.ceil(bytes / kib)} KB` : `${Math.round((bytes / mib) * 10) / 10} MB`
}
