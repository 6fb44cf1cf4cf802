/*
 * Turns an unsent picture into a blob URL, or into an error text where it can't be read. A Blob is
 * shown at once, anything else after its file has been read. The URL lives as long as the effect:
 * another source, another media type or unmounting revokes it.
 */
import { useLayoutEffect, useState } from 'react'
import { tr } from '#i18n/locale.ts'
import { mediaFailureText } from '../../mediaFailures.ts'
import type { PictureSource } from './keepPicture.ts'

type DraftRead = { ok: true; file: Blob } | { ok: false; reason: string; detail?: string }

/** A picture that isn't sent yet: a file, or what the photo library handed out for one. */
export type DraftSource = Blob | { readFile(): Promise<DraftRead> }

interface Draft {
  source: DraftSource
  picture?: PictureSource
  error?: string
}

/** The draft in full, for as long as the viewer shows it. */
export function useDraftPicture(source: DraftSource | undefined, mediaType: string) {
  const [draft, setDraft] = useState<Draft>()
  useLayoutEffect(() => {
    if (!source) return
    let src = ''
    let wanted = true
    const show = (file: Blob) => {
      src = URL.createObjectURL(file)
      setDraft({ source, picture: { src, mediaType: file.type || mediaType } })
    }
    if (source instanceof Blob) show(source)
    else {
      void readDraft(source).then((result) => {
        // A file that arrives after the cleanup gets no URL, since nothing would revoke it any
        // more.
        if (!wanted) return
        if (result.ok) return show(result.file)
        const error = mediaFailureText(result.reason, 1, result.detail) ?? tr('读取失败')
        setDraft({ source, error })
      })
    }
    return () => {
      wanted = false
      if (src) URL.revokeObjectURL(src)
    }
  }, [source, mediaType])
  const broken = () => setDraft({ source: draft!.source, error: mediaFailureText('decode_failed') })
  // In the first render with a new source the state still holds the old draft, which mustn't
  // appear under the new one.
  return { ...(draft?.source === source ? draft : undefined), broken }
}

const readDraft = (source: Exclude<DraftSource, Blob>): Promise<DraftRead> =>
  source.readFile().catch(() => ({ ok: false, reason: 'read_failed' }))
