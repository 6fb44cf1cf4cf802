import type { ReactNode } from 'react'

/** How one place of the app draws what isn't plain text; the rest of Markdown looks the same everywhere. */
export interface MarkdownElements {
  /** `text` is what can be read of the children. */
  link(url: string, children: ReactNode, text: string): ReactNode
  image(url: string, alt: string): ReactNode
  /** `isDiagram` for a closed block that describes a picture. */
  code(code: string, language: string | undefined, isDiagram: boolean): ReactNode
  table(table: ReactNode): ReactNode
  text?(text: string): ReactNode
  /** A line ends where its writer has ended it. */
  keepsLines?: boolean
  hasCheckboxes: boolean
  hasRules: boolean
}
