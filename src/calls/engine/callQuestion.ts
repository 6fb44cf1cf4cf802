/*
 * Prepares text in both directions between the call and the assistant on the computer: a request
 * gets the latest turns as context on its way there, and a result is shortened on its way back to
 * the speech model.
 */
import { buildCallTaskPrompt, type CallSnippet, type CallTaskHeader } from '#shared/calls/taskPrompts.ts'
import { countCodePoints, firstCodePoints } from '#shared/text/codePoints.ts'
import type { CallTranscript } from './callTranscript.ts'

const snippetTurns = 10
const snippetChars = 600
const snippetsChars = 2400
const resultChars = 900

/** A request of the call as the assistant on the computer gets it, with what was said just before. */
export function callQuestionPrompt(
  question: string,
  transcript: CallTranscript,
  header?: CallTaskHeader,
): string {
  const snippets = latestSnippets(transcript)
  return snippets.length || header ? buildCallTaskPrompt({ question, snippets, header }) : question
}

function latestSnippets({ turns }: CallTranscript): CallSnippet[] {
  let snippets: CallSnippet[] = []
  // Walks from the newest turn back and puts each in front, so the result is in spoken order
  // again.
  for (const { who, text } of turns.slice(-snippetTurns).reverse()) {
    const whole = text.trim()
    if (!whole) continue
    const start = firstCodePoints(whole, snippetChars)
    const role = who === 'user' ? 'user' : 'assistant'
    const longer: CallSnippet[] = [
      { role, text: start, ...(start !== whole && { truncated: true }) },
      ...snippets,
    ]
    // Measures the JSON, with its quotes and escapes. It stops at the first turn that doesn't fit
    // instead of trying older ones, so no gap arises in the middle.
    if (countCodePoints(JSON.stringify(longer)) > snippetsChars) break
    snippets = longer
  }
  return snippets
}

/** A result as the speech model gets it. */
export function clipCallResult(text: string): string {
  const result = text.trim()
  if (!result) return '我这次没拿到结果，还不能确认。'
  const start = firstCodePoints(result, resultChars)
  return start === result ? result : `${start}……(以下略)`
}
