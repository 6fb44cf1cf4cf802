import type { Account } from './account.ts'
import { stateOf } from './stateOf.ts'

interface Answer {
  text: string
  /** When the news of it went out. */
  since: number
}

const toldTo = stateOf((_: Account) => ({ newsAt: 0, lists: new Map<string, Answer[]>() }))

/** The account hears that something has changed. */
export const noteNews = (account: Account, now: number) => {
  toldTo(account).newsAt = now
}

type Page = { messages: ({ at: number; seq: number } | null)[]; latest?: number }

const isPage = (answer: object): answer is Page => 'messages' in answer && Array.isArray(answer.messages)

/** Each page is asked for under another address, but messages tell their age. */
function withoutNewest(page: Page, until: number): Page {
  const first = page.messages.findIndex((message) => message && message.at > until)
  if (first < 0) return page
  const { latest } = page
  const end = page.messages[first]!.seq - 1
  return {
    ...page,
    messages: page.messages.slice(0, first),
    ...(latest !== undefined && { latest: Math.min(latest, end) }),
  }
}

/** What the relay answers to an account whose lists lag: as it was some seconds ago, whatever was told since. */
export function asItWas(account: Account, request: string, answer: unknown, now: number): unknown {
  const { lagMs } = account.plain
  const isList = typeof answer === 'object' && answer !== null && Object.values(answer).some(Array.isArray)
  if (!lagMs || !isList) return answer
  const until = now - lagMs
  if (isPage(answer)) return withoutNewest(answer, until)
  const { lists, newsAt } = toldTo(account)
  const told = lists.get(request) ?? []
  lists.set(request, told)
  const text = JSON.stringify(answer)
  if (told.at(-1)?.text !== text) told.push({ text, since: newsAt })
  while (told[1] && told[1].since <= until) told.shift()
  return JSON.parse(told[0]!.text)
}
