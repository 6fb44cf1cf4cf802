import { createContext } from 'react'
import type { HostFileLink } from '#shared/files/hostFileLink.ts'

/** The files of the computer on which the conversation runs. */
export interface HostDocuments {
  openDocument(link: HostFileLink): void
}

/** Provided by the screen of a conversation; without it, links to such files are plain text. */
export const HostDocumentContext = createContext<HostDocuments | undefined>(undefined)
