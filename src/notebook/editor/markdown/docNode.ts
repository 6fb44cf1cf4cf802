/** What stands on a piece of text. "escaped" keeps the backslash with which a mark was written as itself. */
export type Mark =
  | { readonly type: 'bold' | 'italic' | 'strike' | 'code' | 'underline' | 'escaped' }
  | { readonly type: 'link'; readonly attrs: { readonly href: string } }

/** The document of the editor as plain data. */
export interface DocNode {
  readonly type: string
  readonly attrs?: Readonly<Record<string, unknown>>
  readonly content?: readonly DocNode[]
  readonly text?: string
  readonly marks?: readonly Mark[]
}

/** Without the key where there is nothing inside. */
export const withContent = (node: Omit<DocNode, 'content'>, content: readonly DocNode[]): DocNode =>
  content.length ? { ...node, content } : node

export const sameMark = (one: Mark, other: Mark) =>
  one.type === other.type &&
  (one.type !== 'link' || other.type !== 'link' || one.attrs.href === other.attrs.href)

export const sameMarks = (one: readonly Mark[] = [], other: readonly Mark[] = []) =>
  one.length === other.length && one.every((mark, index) => sameMark(mark, other[index]!))
