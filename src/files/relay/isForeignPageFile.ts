import { isForeignPage } from '#relay/http/isForeignPage.ts'

/** Whether a page of somebody in between came in place of a file, which may have any type: whoever sent it chose that. */
export const isForeignPageFile = async (file: Blob) =>
  file.type.startsWith('text/html') && isForeignPage(await file.slice(0, 999).text())
