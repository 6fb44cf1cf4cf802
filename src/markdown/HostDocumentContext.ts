import { createContext } from 'react'
import type { HostFileLink } from '#shared/files/hostFileLink.ts'

/** The files of the computer on which the conversation runs. Paths may begin in its working folder. */
export interface HostFiles {
  /** The computer's name. */
  where?: string
  /** Nothing when the file can't be read. */
  stat(path: string): Promise<{ size: number } | undefined>
  /** The whole file; fails when it is larger. */
  blob(path: string, maxBytes: number, signal?: AbortSignal): Promise<Blob>
  /** Names a file among the `downloads` while one of the next two brings it. */
  keyOf(path: string): string
  /** These two go on when the conversation is left, and tell the user of their failures themselves. */
  save(path: string): Promise<void>
  share(path: string): Promise<void>
  /** Tells when the computer can be asked again after it was out of reach; the answer ends that. */
  onReturn?(again: () => void): () => void
}

export interface HostDocuments extends HostFiles {
  openDocument(link: HostFileLink): void
}

/** Provided by the screen of a conversation; without it, links to such files are plain text. */
export const HostDocumentContext = createContext<HostDocuments | undefined>(undefined)
