import { createElement, Fragment, type ReactNode } from 'react'
import { InlineLink } from '#ui/links/InlineLink.tsx'
import { CodeBlockOrDiagram } from './code/CodeBlockOrDiagram.tsx'
import { drawMarkdown } from './drawMarkdown.tsx'
import { Markdown } from './Markdown.tsx'
import { MarkdownBoundary } from './MarkdownBoundary.tsx'
import { MarkdownFlavour } from './MarkdownFlavour.ts'
import styles from './markdown.module.css'
import { type MentionToken, mentionSegments } from './mentions/mentionSegments.ts'
import { chatUrl } from './parsing/allowedUrls.ts'
import type { MarkdownElements } from './parsing/elements.ts'
import { parseChat } from './parsing/parse.ts'
import { targetsIn } from './parsing/targets.ts'
import { isComputerPath } from './replyForPeople.ts'
import { ScrollingTable } from './ScrollingTable.tsx'

type Variant = 'bubble' | 'doc'

interface Props {
  text: string
  tokens: readonly MentionToken[]
  /** "doc" for a document that is shown on its own. */
  variant?: Variant
  /** Each line stays one, as in other messages that people type. */
  keepsLines?: boolean
}

/** What people write to each other: less may be drawn than in a reply, and names after an "@" stand out. */
export function ChatMarkdown({ text, tokens, variant = 'bubble', keepsLines = false }: Props) {
  return (
    <MarkdownBoundary source={text}>
      <Drawn text={text} tokens={tokens} variant={variant} keepsLines={keepsLines} />
    </MarkdownBoundary>
  )
}

/** Longer messages are drawn block by block, as replies are. */
const longFrom = 4000

function Drawn({ text, tokens, variant, keepsLines }: Required<Props>) {
  const elements = { ...chatMarkdownElements(variant, tokens), keepsLines }
  if (text.length > longFrom)
    return <Markdown text={text} flavour={new MarkdownFlavour(parseChat, elements)} />
  const drawn = drawMarkdown(parseChat(text), text, elements, { targets: targetsIn([text]) })
  return (
    <div className={styles.markdown} data-lines={keepsLines || undefined}>
      <div className={styles.group}>{drawn}</div>
    </div>
  )
}

export const chatMarkdownElements = (
  variant: Variant,
  tokens: readonly MentionToken[],
): MarkdownElements => ({
  link: (url, children, text) => (
    <InlineLink
      href={isComputerPath(url) ? '' : chatUrl(url)}
      text={text}
      plain={variant === 'doc'}
      tellsHost
    >
      {children}
    </InlineLink>
  ),
  image: (_, alt) => alt || '[图片]',
  code: (code, language, isDiagram) => <CodeBlockOrDiagram lang={language} code={code} diagram={isDiagram} />,
  table: (table) => <ScrollingTable plain>{table}</ScrollingTable>,
  text: (text) => highlightMentions(text, tokens),
  hasCheckboxes: false,
  hasRules: variant === 'doc',
})

function highlightMentions(text: string, tokens: readonly MentionToken[]): ReactNode {
  const segments = mentionSegments(text, tokens)
  if (segments.length === 1 && segments[0]?.kind === 'text') return text
  const drawn = segments.map((segment) =>
    segment.kind === 'text'
      ? segment.text
      : createElement('span', { className: styles.mention, 'data-me': segment.me }, segment.text),
  )
  return createElement(Fragment, null, ...drawn)
}
