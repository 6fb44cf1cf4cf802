import type { ReactNode } from 'react'
import { AssistantLink } from './AssistantLink.tsx'
import { AssistantCodeBlock } from './code/AssistantCodeBlock.tsx'
import { CodeBlock } from './code/CodeBlock.tsx'
import { MarkdownFlavour } from './MarkdownFlavour.ts'
import { pictureUrl, replyHref } from './parsing/allowedUrls.ts'
import { parsePlainReply, parseReply } from './parsing/parse.ts'
import { ReplyPicture } from './ReplyPicture.tsx'
import { ScrollingTable } from './ScrollingTable.tsx'

const table = (drawn: ReactNode) => <ScrollingTable>{drawn}</ScrollingTable>

export const replyFlavour = new MarkdownFlavour(parseReply, {
  link: (url, children, text) => (
    <AssistantLink href={replyHref(url)} text={text}>
      {children}
    </AssistantLink>
  ),
  image: (url, alt) => <ReplyPicture url={pictureUrl(url)} alt={alt} />,
  code: (code, language, isDiagram) => (
    <AssistantCodeBlock code={code} language={language} isDiagram={isDiagram} />
  ),
  table,
  keepsLines: true,
  hasCheckboxes: true,
  hasRules: true,
})

export const plainFlavour = new MarkdownFlavour(parsePlainReply, {
  link: (_, children) => children,
  image: () => null,
  code: (code, language) => <CodeBlock code={code} language={language} />,
  table,
  keepsLines: true,
  hasCheckboxes: false,
  hasRules: true,
})
