/*
 * Checks how a chosen file is sorted into image, video or plain file.
 */
import { expect, test } from 'vitest'
import { fileAttachment } from './draftAttachment.ts'

// A media type decides by itself, so audio stays a file despite ".mp4". An empty or general type
// leaves it to the name.
test.each([
  ['a photo', '东门.jpg', 'image/jpeg', 'image'],
  ['a photo from a file manager', '东门.HEIC', 'application/octet-stream', 'image'],
  ['a video without a type', '瀑布.mov', '', 'video'],
  ['a recording, whatever it is called', '口述.mp4', 'audio/mp4', 'file'],
  ['a document', '路线.pdf', 'application/pdf', 'file'],
])('%s goes along as what it is', (_, name, type, kind) => {
  const attachment = fileAttachment({ httpAuth: () => null }, new File(['a'], name, { type }))
  expect(attachment.kind).toBe(kind)
  attachment.release()
})
