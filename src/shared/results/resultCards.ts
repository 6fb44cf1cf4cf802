/*
 * Cuts a message into text and result cards, reading a line either as a bare link or as one whole
 * Markdown link; a line without a valid share stays text.
 */
import { cutAtCards } from '../text/cardLines.ts'
import { parseResultShareLink, type ResultShare, resultShareLinkStart } from './resultShare.ts'

export type MessagePart = { type: 'text'; text: string } | { type: 'result'; share: ResultShare }

/**
 * Escaped brackets, parentheses and backslashes count as part of the label.
 */
const markdownLink = /^\[(?:\\[\\[\]()]|[^\]\\\r\n]){1,260}\]\((pemberlo:\/\/result\/[^\s()]{1,16000})\)$/

/** Cuts a message into text and result cards. */
export const splitResultShares = (text: string): MessagePart[] =>
  cutAtCards(text, resultShareLinkStart, shareIn).map((part) =>
    part.card ? { type: 'result', share: part.card } : { type: 'text', text: part.text },
  )

/**
 * The label is dropped: the card's title comes from the link's data.
 */
const shareIn = (line: string) => parseResultShareLink(markdownLink.exec(line)?.[1] ?? line)

export const resultShareSummary = ({ title }: Pick<ResultShare, 'title'>, english: boolean) =>
  `${english ? '[Result]' : '[成果]'} ${title}`
