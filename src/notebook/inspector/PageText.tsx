/*
 * Draws the Markdown of a note for reading. The text first goes through noteOutline, and what that
 * returns as markdown is parsed by parseNote and drawn with a flavour that decides how links,
 * pictures, code and tables look. Pictures that are attachments need the request to be loaded,
 * which is why the flavour is built around it.
 */
import { useState } from 'react'
import { CodeBlock } from '#markdown/code/CodeBlock.tsx'
import { Markdown } from '#markdown/Markdown.tsx'
import { MarkdownFlavour } from '#markdown/MarkdownFlavour.ts'
import { parseNote } from '#markdown/parsing/parse.ts'
import { ReplyPicture } from '#markdown/ReplyPicture.tsx'
import { ScrollingTable } from '#markdown/ScrollingTable.tsx'
import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import { InlineLink } from '#ui/links/InlineLink.tsx'
import { opensSafely } from '../editor/document/schema.ts'
import { useNotePicture } from '../list/useNotePicture.ts'
import { useNotebookTr } from '../notebookTr.ts'
import { noteOutline, parseAttachmentRef } from '../notes/links.ts'
import type { NotebookRequest } from '../store/notebookRequest.ts'
import styles from './inspector.module.css'

interface Props {
  markdown: string
  request: NotebookRequest
}

/** The text of a note to read. Other people's words may stand in it: its links lead to the web, mail and phone alone. */
export function PageText({ markdown, request }: Props) {
  const tr = useNotebookTr()
  // The initialiser runs on the first render alone, so Markdown gets the same flavour object each
  // time, with the request of that first render in it.
  const [flavour] = useState(() => flavourWith(request))
  const text = noteOutline(markdown).markdown
  return text.trim() ? <Markdown text={text} flavour={flavour} /> : <p>{tr('（空内容）')}</p>
}

const flavourWith = (request: NotebookRequest) =>
  new MarkdownFlavour(parseNote, {
    link: (url, children, text) => {
      // Links between notes are tested first and become a plain span, so they keep their look but
      // lead nowhere from here.
      if (url.startsWith('#nb:')) return <span className={styles.noteLink}>{children}</span>
      // An address that opensSafely refuses leaves just its words in the text, without a link.
      if (!opensSafely(url)) return children
      return (
        <InlineLink href={url} text={text}>
          {children}
        </InlineLink>
      )
    },
    image: (url, alt) =>
      parseAttachmentRef(url) ? (
        <StoredPicture src={url} alt={alt} request={request} />
      ) : (
        <ReplyPicture url={url} alt={alt} />
      ),
    code: (code, language) => <CodeBlock code={code} language={language} />,
    table: (table) => <ScrollingTable>{table}</ScrollingTable>,
    keepsLines: true,
    hasCheckboxes: true,
    hasRules: true,
  })

function StoredPicture({ src, alt, request }: { src: string; alt: string; request: NotebookRequest }) {
  const address = useNotePicture(src, request)
  // The alternative text stands in for the picture as long as there is no address for it.
  return address ? <GivenPicture src={address} alt={alt} loading="lazy" /> : alt
}
