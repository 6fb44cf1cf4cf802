import { chatMarkdownElements } from './ChatMarkdown.tsx'
import { Markdown } from './Markdown.tsx'
import { MarkdownFlavour } from './MarkdownFlavour.ts'
import { parseChat } from './parsing/parse.ts'

const documentFlavour = new MarkdownFlavour(parseChat, chatMarkdownElements('doc', []))

/** A Markdown file of any length, drawn as carefully as what strangers write in chats. */
export const DocumentMarkdown = ({ text }: { text: string }) => (
  <Markdown text={text} flavour={documentFlavour} />
)
