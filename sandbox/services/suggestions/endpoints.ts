/*
 * Suggests what an account may say next after an assistant's reply. A POST with the end of a
 * conversation picks a ready-made sentence by the script of the reply and its question mark, and
 * stores it under scope and turn with the time from which it may be told. Until then the answer is
 * 'pending'; a later GET with the same scope and turn returns the sentence. Each account has a
 * preference that switches this on or off.
 */
import type { Account } from '../../core/account.ts'
import { type Endpoints, signedIn } from '../../core/endpoint.ts'
import { flag, listOf, object, oneOf, type Reader, ShapeError, text } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'

const writingMs = 2500
const lifeMs = 10 * 60_000
const mostMessages = 12
const mostCharacters = 6000
const longestScope = 240

interface Guess {
  suggestion: string
  readyAt: number
}

/**
 * Switched off at first, so a POST is answered with 'disabled' until a PATCH enables it.
 */
const stateOfAccount = stateOf((_: Account) => ({
  preference: { enabled: false, generation: 1 },
  guesses: new Map<string, Guess>(),
}))

/** '["pc-studio","workspace","workspace-main"]' */
const scope: Reader<string> = (value, name) => {
  const read = text(value, name)
  // The text itself is matched, not parsed as JSON, so a space after a comma is refused. Spreading
  // the string counts code points, which makes a surrogate pair one character.
  if (!/^\["[^"]+","(code|workspace|colleague)","[^"]+"\]$/.test(read) || [...read].length > longestScope)
    throw new ShapeError(`${name} must name a conversation`)
  return read
}

const keyOf = (scopeKey: string, turn: string) => `${scopeKey} ${turn}`

/** What somebody may well say after such a reply. */
const guessFrom = (reply: string) =>
  /\p{Script=Han}/u.test(reply)
    ? reply.includes('？')
      ? '好，就这么办'
      : '再举一个具体的例子'
    : reply.includes('?')
      ? 'Yes, go ahead'
      : 'Give me one concrete example'

export const suggestionEndpoints: Endpoints = {
  'GET /account/next-message-suggestion': signedIn({}, ({ account }) => stateOfAccount(account).preference),

  'PATCH /account/next-message-suggestion': signedIn(
    { body: object({ enabled: flag }) },
    ({ account, body }) => {
      const state = stateOfAccount(account)
      // The generation rises even if enabled keeps its value, and the guesses are cleared along
      // with it, so an old guess is never told with a new generation.
      state.preference = { ...body, generation: state.preference.generation + 1 }
      state.guesses.clear()
      return state.preference
    },
  ),

  'GET /app/next-message-suggestion': signedIn(
    { query: object({ scope, turn: text }) },
    ({ account, query, world }) => {
      const { guesses, preference } = stateOfAccount(account)
      const guess = guesses.get(keyOf(query.scope, query.turn))
      if (!guess) return { suggestion: null, reason: 'none' }
      return answer(guess, preference.generation, world.clock.now())
    },
  ),

  'POST /app/next-message-suggestion': signedIn(
    {
      body: object({
        scopeKey: scope,
        turnId: text,
        messages: listOf(object({ role: oneOf('user', 'assistant'), content: text })),
      }),
    },
    ({ account, body, world }) => {
      const { scopeKey, turnId, messages } = body
      const { guesses, preference } = stateOfAccount(account)
      const length = messages.reduce((sum, { content }) => sum + [...content].length, 0)
      const last = messages.at(-1)
      // The guess is made from the last message, so that must be the assistant's. An empty list
      // fails here as well, because last is undefined.
      if (messages.length > mostMessages || length > mostCharacters || last?.role !== 'assistant')
        throw new ShapeError('body.messages must be the end of a conversation, within the limits')
      if (!preference.enabled) return { suggestion: null, reason: 'disabled' }
      // The clock's speed shortens the wait: at speed 10 the guess is ready after 250 instead of
      // 2500.
      const guess = {
        suggestion: guessFrom(last.content),
        readyAt: world.clock.now() + writingMs / world.clock.speed,
      }
      // Asking again for the same scope and turn replaces the guess and starts the wait anew.
      guesses.set(keyOf(scopeKey, turnId), guess)
      return answer(guess, preference.generation, world.clock.now())
    },
  ),
}

/**
 * The ten minutes of life count from the moment the guess became ready, not from the request.
 */
const answer = ({ suggestion, readyAt }: Guess, generation: number, now: number) =>
  now < readyAt
    ? { suggestion: null, reason: 'pending', generation }
    : { suggestion, generation, createdAt: readyAt, expiresAt: readyAt + lifeMs }
