/** What a worker is given to make a small picture of a document. */
export interface DocThumbnailRequest {
  /** Its ending tells how the file is read. */
  name: string
  bytes: Uint8Array<ArrayBuffer>
}

/** What a document looks like in small. */
export type DocThumbnail =
  /** A picture; it is never put into the page as markup. */
  | { kind: 'html'; svg: string }
  | { kind: 'word'; paragraphs: readonly WordParagraph[] }
  | { kind: 'sheet'; name: string; rows: readonly (readonly string[])[] }

export interface WordParagraph {
  heading: boolean
  text: string
}
