import { damagedFileText, foreignFormatText, lockedFileText } from '../PreviewError.ts'
import { decodePreviewText } from '../parsing/decodePreviewText.ts'

const compoundFile = '\xd0\xcf\x11\xe0'
const noText = /(?![\t-\r])\p{Cc}|\ufffd/u

/** Why a file can't be shown that begins otherwise than its name says. Other apps read some of them. */
export async function whyUnreadable(name: string, file: Blob, head: Uint8Array): Promise<string> {
  // Web systems call a page or a text a workbook, for then a double click opens it.
  if (/\.xls$/i.test(name) && head.length && !noText.test(decodePreviewText(head).text))
    return foreignFormatText
  if (/\.docx$/i.test(name) && String.fromCharCode(...head.subarray(0, 4)) === compoundFile) {
    const names = new TextDecoder('utf-16le').decode(await file.arrayBuffer())
    return names.includes('EncryptedPackage') ? lockedFileText : foreignFormatText
  }
  return damagedFileText
}
