export type FileState = 'downloading' | 'uploading' | 'expired' | 'downloaded' | 'not'

interface FileTransfer {
  /** While it runs: down, up, or being prepared for that. */
  progress?: { kind: 'down' | 'up' | 'prep' }
  expired?: boolean
  downloaded?: boolean
}

/** Where a file of a message is now; what runs tells more than what was. */
export function fileTransferState({ progress, expired, downloaded }: FileTransfer): FileState {
  if (progress) return progress.kind === 'down' ? 'downloading' : 'uploading'
  if (expired) return 'expired'
  return downloaded ? 'downloaded' : 'not'
}
