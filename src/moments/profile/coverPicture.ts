/*
 * Builds a picture loader that answers from the kept preview when it can, and otherwise fetches
 * the whole picture, shrinks it and keeps the copy.
 */
import type { SignedIn } from '#files/relay/chatFiles.ts'
import { imageUrlFor } from '#files/relay/chatMedia.ts'
import { scaledPicture } from '#files/relay/scaledPicture.ts'
import { chatPicture } from '#media/cards/chatPictures.ts'
import type { PictureLoader } from '#media/cards/PictureLoader.ts'
import { bytesToBase64 } from '#shared/text/base64.ts'
import type { CoverPreviews } from './CoverPreviews.ts'

const name = 'cover.jpg'
const longestSide = 840

/**
 * A data URL carries the bytes themselves, so it can be stored as text.
 */
async function smallCopy(url: string) {
  const picture = await scaledPicture(url, longestSide)
  const bytes = new Uint8Array(await picture.arrayBuffer())
  return `data:${picture.type};base64,${bytesToBase64(bytes)}`
}

/** Somebody's cover; the phone keeps a small copy of it. */
export const coverPicture = (
  ctl: SignedIn,
  previews: CoverPreviews,
  owner: string,
  file: string,
): PictureLoader => ({
  ...chatPicture(ctl, file, name),
  // A copy of another file of this owner doesn't count, so a changed cover is loaded anew.
  known() {
    const kept = previews.of(owner)
    return kept?.file === file ? kept.url : undefined
  },
  async load() {
    const whole = await imageUrlFor(ctl, file, name)
    // When shrinking fails, nothing is kept and the whole picture is shown.
    const url = whole && (await smallCopy(whole).catch(() => undefined))
    if (url) previews.keep({ owner, file, url })
    return url || whole || undefined
  },
  forget: () => previews.drop(owner),
})
