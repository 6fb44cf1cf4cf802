import type { ReactNode } from 'react'
import { AssistantLink } from './AssistantLink.tsx'
import { AssistantCodeBlock } from './code/AssistantCodeBlock.tsx'
import { CodeBlock } from './code/CodeBlock.tsx'
import { MarkdownFlavour } from './MarkdownFlavour.ts'
import { parsePlainReply, parseReply } from './parse.ts'
import { ScrollingTable } from './ScrollingTable.tsx'
import { chatUrl, replyHref } from './urls.ts'

const table = (drawn: ReactNode) => <ScrollingTable>{drawn}</ScrollingTable>

export const replyFlavour = new MarkdownFlavour(parseReply, {
  link: (url, children) => <AssistantLink href={replyHref(url)}>{children}</AssistantLink>,
  image: (url, alt) => {
    const src = chatUrl(url)
    return src ? <img src={src} alt={alt} loading="lazy" referrerPolicy="no-referrer" /> : alt
  },
  code: (code, language, isDiagram) => (
    <AssistantCodeBlock code={code} language={language} isDiagram={isDiagram} />
  ),
  table,
  hasCheckboxes: true,
  hasRules: true,
})

export const plainFlavour = new MarkdownFlavour(parsePlainReply, {
  link: (_, children) => children,
  image: () => null,
  code: (code, language) => <CodeBlock code={code} language={language} />,
  table,
  hasCheckboxes: false,
  hasRules: true,
})
