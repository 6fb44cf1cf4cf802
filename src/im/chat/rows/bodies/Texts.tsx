/*
 * Draws everything that consists of words: code, Markdown and what people type. A text is first
 * checked for being nothing but links; otherwise it is cut into words and embedded cards, and its
 * links are listed again below. The words go through a draw function, so Markdown and plain text
 * share the same cutting. Very long content is folded, with separate limits for Markdown and the
 * rest.
 */
import { useTr } from '#i18n/locale.ts'
import { ChatMarkdown } from '#markdown/ChatMarkdown.tsx'
import { CodeBlockOrDiagram } from '#markdown/code/CodeBlockOrDiagram.tsx'
import { mentionSegments } from '#markdown/mentions/mentionSegments.ts'
import { MiniAppShareCard } from '#miniapps/host/MiniAppShareCard.tsx'
import { extractUrls, isBareUrlMessage } from '#shared/text/links.ts'
import { InlineLink } from '#ui/links/InlineLink.tsx'
import { ReferenceList } from '#ui/links/ReferenceList.tsx'
import { copyToClipboard } from '#ui/texts/copyToClipboard.ts'
import { LongText } from '#ui/texts/LongText.tsx'
import { hasFormulaOrDiagram, linkPieces } from '../linkPieces.ts'
import { useMentionTokens } from '../mentionTokens.ts'
import { textParts, wordsToFold } from '../textParts.ts'
import styles from './bodies.module.css'
import { PlaceBubble } from './Cards.tsx'
import type { BodyProps } from './MessageBody.tsx'
import { ResultCard } from './SharedCards.tsx'

/** So long a text is folded with all that belongs to it: nobody can fill the thread with it, or stop the app. */
const foldFrom = 8000
/**
 * Counts line breaks plus one: a text with 199 breaks has 200 lines and stays open, one more break
 * folds it.
 */
const foldFromLines = 200
/** What an AI reports is long as a rule. */
const foldReportFrom = 40_000

/**
 * Either limit is enough, so a short text made of many line breaks is folded as well as a single
 * endless line.
 */
const isHuge = (text: string) => text.length > foldFrom || text.split('\n').length > foldFromLines

export function ExpiredMessage() {
  const tr = useTr()
  return <span className={styles.dim}>{tr('文件已过期')}</span>
}

export function CodeMessage({ content: { code, lang } }: BodyProps<'code'>) {
  const tr = useTr()
  const block = <CodeBlockOrDiagram lang={lang} code={code} />
  // Only a huge block gets the bubble around it, as the frame for the folded text.
  if (!isHuge(code)) return block
  return (
    <div className={styles.bubble}>
      <LongText text={code} tr={tr}>
        {block}
      </LongText>
    </div>
  )
}

/** What an AI wrote, or a person as Markdown. */
export function MarkdownMessage({ content: { text }, message }: BodyProps<'markdown'>) {
  const tr = useTr()
  // Documents that people paste may have wrapped lines.
  const words = <MarkdownText text={text} keepsLines={message.type !== 'code'} />
  // Only the length counts here, not the lines: exactly 40,000 characters still stay open. The
  // fold takes in the cards and the link list too.
  if (text.length <= foldReportFrom) return words
  return (
    <LongText text={text} tr={tr}>
      {words}
    </LongText>
  )
}

function MarkdownText({ text, keepsLines }: { text: string; keepsLines: boolean }) {
  const tokens = useMentionTokens()
  // No upper bound, so the list below names all links found and the check for a bare link sees the
  // full set.
  const urls = extractUrls(text, Number.POSITIVE_INFINITY)
  if (isBareUrlMessage(text, urls)) return <Links urls={urls} isBare />
  return (
    <>
      <MessageTextWithLocations
        text={text}
        draw={(part) => <ChatMarkdown text={part} tokens={tokens} keepsLines={keepsLines} />}
      />
      <Links urls={urls} />
    </>
  )
}

export function PersonText({ content: { text }, mine }: BodyProps<'text'>) {
  const tr = useTr()
  // The length is judged by these words, not by the raw text. If they are huge, everything is
  // folded together, cards and links included. Otherwise only a person's own message asks for
  // folding, and there the link list stays outside the fold.
  const words = wordsToFold(text)
  if (!isHuge(words)) return <Words text={text} folds={mine} />
  return (
    <LongText text={words} tr={tr}>
      <Words text={text} />
    </LongText>
  )
}

/**
 * Folds is left off when PersonText has already put a fold around everything, so that one fold
 * doesn't sit inside another.
 */
function Words({ text, folds = false }: { text: string; folds?: boolean }) {
  const tr = useTr()
  const urls = extractUrls(text, Number.POSITIVE_INFINITY)
  // Returns before any words are drawn, or the address would appear twice: once as text and once
  // in the list.
  if (isBareUrlMessage(text, urls)) return <Links urls={urls} isBare />
  const body = <MessageTextWithLocations text={text} draw={(part) => <Written text={part} />} />
  return (
    <>
      {folds ? (
        <LongText text={wordsToFold(text)} tr={tr}>
          {body}
        </LongText>
      ) : (
        body
      )}
      <Links urls={urls} />
    </>
  )
}

function Written({ text }: { text: string }) {
  const tokens = useMentionTokens()
  // One formula or diagram turns the whole part into Markdown. Line breaks are kept, since a
  // person typed them as they should appear.
  if (hasFormulaOrDiagram(text)) return <ChatMarkdown text={text} tokens={tokens} keepsLines />
  return (
    <span className={styles.text}>
      {mentionSegments(text, tokens).map((segment, at) =>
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
}

interface Parts {
  text: string
  /**
   * Called once with the whole text if nothing is embedded, otherwise once for each stretch of
   * words.
   */
  draw: (text: string) => React.ReactNode
}

/** Places, results and small apps in a text stand between its words. */
function MessageTextWithLocations({ text, draw }: Parts) {
  const parts = textParts(text)
  // Plain words are drawn as they came, untrimmed and without a wrapper. Only a text with a card
  // in it is split into blocks.
  if (parts.every(({ kind }) => kind === 'text')) return draw(text)
  return parts.map((part, at) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the text never changes
    <div key={at} className={styles.part}>
      {part.kind === 'text' && draw(part.text.trim())}
      {part.kind === 'place' && <PlaceBubble place={part.place} />}
      {part.kind === 'result' && <ResultCard share={part.share} />}
      {part.kind === 'miniApp' && <MiniAppShareCard share={part.share} />}
    </div>
  ))
}

/**
 * Pieces without an address are returned as bare strings, which need no key in React.
 */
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

/**
 * A message made only of links has no words for the list to refer to, so the heading is dropped.
 */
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
