/** A picture inside a message to an AI. */
export interface ImagePayload {
  mediaType: 'image/png' | 'image/jpeg' | 'image/webp' | 'image/gif'
  dataBase64: string
}

const signatures: readonly [ImagePayload['mediaType'], RegExp][] = [
  ['image/png', /^\x89PNG/],
  ['image/jpeg', /^\xff\xd8\xff/],
  ['image/gif', /^GIF8/],
  ['image/webp', /^RIFF.{4}WEBP/s],
]

/** What a picture is by its first bytes: names and labels from outside are often wrong. */
export function pictureTypeOf(bytes: Uint8Array): ImagePayload['mediaType'] | undefined {
  const start = String.fromCharCode(...bytes.subarray(0, 12))
  return signatures.find(([, pattern]) => pattern.test(start))?.[0]
}
