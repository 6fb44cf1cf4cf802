import type { ReactNode, Ref } from 'react'
import type { ComposerPlace } from '#media/capture/camera/InterruptedPhotos.ts'
import type { AttachmentTileItem } from '../attachments/attachmentTiles.ts'
import type { ComposerReply } from './ResultBanners.tsx'

/** A file that goes along, and how its upload stands. */
export interface ComposerAttachment {
  key: string
  /** Without a kind it is a file. */
  item: Pick<AttachmentTileItem, 'size' | 'source' | 'thumb'> & {
    name: string
    kind?: AttachmentTileItem['kind']
  }
  percent: number
  ready: boolean
  error?: string
}

export interface ComposerHandle {
  /** Puts the caret into the text, at this place if one is given. */
  focus: (caret?: number) => void
}

export interface ResultComposerProps {
  editor?: Ref<ComposerHandle>
  /** Brings back a photo during which the phone had ended the app. */
  place: ComposerPlace
  draft: string
  /** It is being sent, or the work that it began goes on: nothing can be changed. */
  busy: boolean
  /** Stops that work. */
  stop?: () => void
  canSend: boolean
  placeholder?: string
  attachmentsEnabled: boolean
  imagesOnly?: boolean
  disableVoice?: boolean
  attachments: readonly ComposerAttachment[]
  reply?: ComposerReply
  clearReply: () => void
  /** Stands above the card: the people that can be mentioned. */
  mentions?: ReactNode
  edit: (text: string, caret: number) => void
  select: (start: number, end: number) => void
  send: () => void
  add: (files: File[]) => void
  remove: (key: string) => void
  retry: (key: string) => void
  /** Sends a recording at once. */
  record: (recording: File) => void
  /** Tells of a problem. */
  fail: (problem: Error | string) => void
  /** Opens the app's own picker for photos. */
  pickGallery?: () => void
}
