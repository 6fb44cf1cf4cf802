/*
 * Checks the image and audio parts that arrive inside messages, and turns a reference to an
 * uploaded image into such a part by writing its bytes to a file.
 */
import type { AudioPart, ImagePart } from '../../assistant/messages.ts'
import type { Computer } from '../../computer/computer.ts'
import { filesOf } from '../../computer/files.ts'
import { anyText, listOf, number, object, oneOf, optional, text } from '../../core/shape.ts'
import { type imageRef, readImage } from './images.ts'

/** An image as it comes with a message. */
export const imagePart = object({
  type: oneOf('image'),
  mediaType: text,
  dataBase64: anyText,
  source: optional(text),
  name: optional(text),
}) satisfies (value: unknown, name: string) => ImagePart

/**
 * Duration and waveform may be missing here, whereas the audio methods require them in the parts
 * they accept.
 */
export const audioPart = object({
  type: oneOf('audio'),
  mediaType: text,
  source: text,
  durationMs: optional(number),
  waveform: optional(listOf(number)),
  name: optional(text),
  transcription: optional(
    object({
      status: oneOf('pending', 'running', 'completed', 'failed'),
      text: optional(anyText),
      error: optional(text),
    }),
  ),
}) satisfies (value: unknown, name: string) => AudioPart

/** An image that was uploaded before its message: kept as a file, which phones read when they show it. */
export function storedImage(computer: Computer, ref: ReturnType<typeof imageRef>): ImagePart {
  const files = filesOf(computer)
  // 'image/png' gives the ending `.png`. The same reference always leads to the same path, so
  // using it twice adds no second file.
  const source = files.inHome(`.pemberlo/images/${ref.id}.${ref.mediaType.replace('image/', '')}`)
  files.write(source, readImage(computer, ref))
  // The bytes are left out of the part; `source` tells where they are.
  return {
    type: 'image',
    mediaType: ref.mediaType,
    dataBase64: '',
    source,
    ...(ref.name && { name: ref.name }),
  }
}
