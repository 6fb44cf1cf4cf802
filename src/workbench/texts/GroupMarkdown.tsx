import { Fragment, type MouseEvent, type ReactNode } from 'react'
import { CodeBlockOrDiagram } from '#markdown/code/CodeBlockOrDiagram.tsx'
import { Markdown } from '#markdown/Markdown.tsx'
import { MarkdownFlavour } from '#markdown/MarkdownFlavour.ts'
import type { MarkdownElements } from '#markdown/parsing/elements.ts'
import { parseNote } from '#markdown/parsing/parse.ts'
import { ScrollingTable } from '#markdown/ScrollingTable.tsx'
import type { Person } from '#shared/im/mentions.ts'
import { isHttpUrl } from '#shared/text/autolinks.ts'
import { plainTextSummary } from '#shared/text/plainTextSummary.ts'
import { InlineLink } from '#ui/links/InlineLink.tsx'
import styles from './GroupMarkdown.module.css'
import { textPieces } from './textPieces.ts'

interface Props {
  text: string
  /** One line of plain text, for cards and excerpts. */
  summary?: boolean
  /** Whose names stand out after an "@". */
  recipients?: readonly Person[]
  interactiveLinks?: boolean
  /** Opens links in place of the browser. */
  onOpenUrl?: (url: string) => void
  /** More text follows. */
  growing?: boolean
}

const longestSummary = 1000
const nobody: readonly Person[] = []

/**
 * Whatever people, colleagues and bots write in a workbench. Links lead to the web alone, and only when that is wanted;
 * pictures are told by their words.
 */
export function GroupMarkdown({
  text,
  summary = false,
  recipients = nobody,
  interactiveLinks = false,
  onOpenUrl,
  growing,
}: Props) {
  if (summary) return plainTextSummary(text, longestSummary) || text
  const flavour = flavourOf(recipients, interactiveLinks || onOpenUrl !== undefined, onOpenUrl)
  return <Markdown text={text} flavour={flavour} growing={growing} />
}

const flavourOf = (recipients: readonly Person[], isLive: boolean, onOpenUrl: Props['onOpenUrl']) =>
  new MarkdownFlavour(parseNote, elementsOf(recipients, isLive, onOpenUrl))

function elementsOf(
  recipients: readonly Person[],
  isLive: boolean,
  onOpenUrl: Props['onOpenUrl'],
): MarkdownElements {
  const liveLink = (url: string, children: ReactNode, text: string) => {
    const open = (event: MouseEvent) => {
      event.preventDefault()
      event.stopPropagation()
      onOpenUrl?.(url)
    }
    return (
      <InlineLink href={url} text={text} tellsHost onClick={onOpenUrl && open}>
        {children}
      </InlineLink>
    )
  }
  const plainLink = (url: string, children: ReactNode, text: string) =>
    url === text ? (
      children
    ) : (
      <>
        {children} ({url})
      </>
    )
  const link = isLive ? liveLink : plainLink
  return {
    link: (url, children, text) => (isHttpUrl(url) ? link(url, children, text) : children),
    image: (_, alt) => alt,
    code: (code, language, isDiagram) => (
      <CodeBlockOrDiagram lang={language} code={code} diagram={isDiagram} />
    ),
    table: (table) => <ScrollingTable>{table}</ScrollingTable>,
    text: (text) =>
      textPieces(text, recipients, isLive).map((piece, at) => {
        const key = `${at}:${piece.kind}`
        if (piece.kind === 'link')
          return <Fragment key={key}>{liveLink(piece.text, piece.text, piece.text)}</Fragment>
        if (piece.kind === 'text') return piece.text
        return (
          <span key={key} className={styles.mention}>
            {piece.text}
          </span>
        )
      }),
    keepsLines: true,
    hasCheckboxes: true,
    hasRules: true,
  }
}
