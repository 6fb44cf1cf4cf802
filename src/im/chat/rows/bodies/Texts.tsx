import { useTr } from '#i18n/locale.ts'
import { ChatMarkdown } from '#markdown/ChatMarkdown.tsx'
import { CodeBlockOrDiagram } from '#markdown/code/CodeBlockOrDiagram.tsx'
import { mentionSegments } from '#markdown/mentions/mentionSegments.ts'
import { resultShareSummary, splitResultShares } from '#shared/results/resultCards.ts'
import { extractUrls, isBareUrlMessage } from '#shared/text/links.ts'
import { type LocationSegment, parseLocationSegments } from '#shared/text/locationBlocks.ts'
import { InlineLink } from '#ui/links/InlineLink.tsx'
import { ReferenceList } from '#ui/links/ReferenceList.tsx'
import { copyToClipboard } from '#ui/texts/copyToClipboard.ts'
import { LongText } from '#ui/texts/LongText.tsx'
import { hasFormulaOrDiagram, linkPieces } from '../linkPieces.ts'
import { useMentionTokens } from '../mentionTokens.ts'
import styles from './bodies.module.css'
import { PlaceBubble } from './Cards.tsx'
import type { BodyProps } from './MessageBody.tsx'

/** Longer texts of others are folded too, so that nobody can fill the thread or stop the app. */
const foldFrom = 8000

export function ExpiredMessage() {
  const tr = useTr()
  return <span className={styles.dim}>{tr('文件已过期')}</span>
}

export const CodeMessage = ({ content: { code, lang } }: BodyProps<'code'>) => (
  <CodeBlockOrDiagram lang={lang} code={code} />
)

/** What an AI wrote, or a person as Markdown. */
export function MarkdownMessage({ content: { text } }: BodyProps<'markdown'>) {
  const tr = useTr()
  const tokens = useMentionTokens()
  const urls = extractUrls(text, Number.POSITIVE_INFINITY)
  const isBare = isBareUrlMessage(text, urls)
  return (
    <>
      {!isBare && (
        <InPieces text={readable(text, tr)} draw={(part) => <ChatMarkdown text={part} tokens={tokens} />} />
      )}
      <Links urls={urls} isBare={isBare} />
    </>
  )
}

export function PersonText({ content: { text }, mine }: BodyProps<'text'>) {
  const tr = useTr()
  const tokens = useMentionTokens()
  const urls = extractUrls(text, Number.POSITIVE_INFINITY)
  const isBare = isBareUrlMessage(text, urls)
  if (isBare) return <Links urls={urls} isBare />
  const shown = readable(text, tr)
  const draw = (part: string) =>
    hasFormulaOrDiagram(part) ? (
      <ChatMarkdown text={part} tokens={tokens} />
    ) : (
      <span className={styles.text}>
        {mentionSegments(part, tokens).map((segment, at) =>
          segment.kind === 'at' ? (
            // biome-ignore lint/suspicious/noArrayIndexKey: the text never changes
            <span key={at} className={styles.mention} data-me={segment.me}>
              {segment.text}
            </span>
          ) : (
            // biome-ignore lint/suspicious/noArrayIndexKey: the text never changes
            <LinkedText key={at} text={segment.text} />
          ),
        )}
      </span>
    )
  const body = <InPieces text={shown} draw={draw} />
  return (
    <>
      {mine || text.length > foldFrom ? (
        <LongText text={shown} tr={tr}>
          {body}
        </LongText>
      ) : (
        body
      )}
      <Links urls={urls} />
    </>
  )
}

/** A shared result is a link that nobody can read; its title says what it is. */
function readable(text: string, tr: (text: string) => string) {
  const isEnglish = tr('成果') !== '成果'
  return splitResultShares(text)
    .map((part) => (part.type === 'text' ? part.text : `${resultShareSummary(part.share, isEnglish)}\n`))
    .join('')
}

interface Pieces {
  text: string
  draw: (text: string) => React.ReactNode
}

/** Places in a text stand between its parts. */
function InPieces({ text, draw }: Pieces) {
  const segments: LocationSegment[] = parseLocationSegments(text)
  if (segments.every(({ type }) => type === 'text')) return draw(text)
  return segments.map((segment, at) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the text never changes
    <div key={at}>
      {segment.type === 'text' ? draw(segment.text.trim()) : <PlaceBubble place={segment.location} />}
    </div>
  ))
}

const LinkedText = ({ text }: { text: string }) =>
  linkPieces(text).map((piece, at) =>
    piece.href ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: the text never changes
      <InlineLink key={at} href={piece.href}>
        {piece.text}
      </InlineLink>
    ) : (
      piece.text
    ),
  )

function Links({ urls, isBare = false }: { urls: readonly string[]; isBare?: boolean }) {
  const tr = useTr()
  return (
    <ReferenceList
      links={urls}
      heading={isBare ? undefined : tr('参考链接：')}
      copyLabel={tr('复制链接')}
      copiedLabel={tr('已复制')}
      copy={copyToClipboard}
    />
  )
}
