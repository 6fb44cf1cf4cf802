const kib = 1024
const mib = kib ** 2
const gib = kib ** 3

/** A size as the drive tells it: "1023 B", "1.0 KB", "1.0 MB", "1.00 GB". */
export function formatByteSize(bytes: number) {
  if (bytes < kib) return `${bytes} B`
  if (bytes < mib) return `${(bytes / kib).toFixed(1)} KB`
  return bytes < gib ? `${(bytes / mib).toFixed(1)} MB` : `${(bytes / gib).toFixed(2)} GB`
}
