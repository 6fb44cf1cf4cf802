import { randomUUID } from 'node:crypto'
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import { anyText, digits, listOf, object, oneOf, optional, ShapeError, text } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'
import { workspacesOf } from '../cloud/state.ts'
import { colleaguesOf } from '../colleagues/state.ts'
import { type Assistant, type Chat, chatsOf, type Message, memberOf, messagesFor } from './Chats.ts'
import { fileBody } from './send.ts'
import { fileRef, messageId, place } from './sendArgs.ts'

const mostFiles = 104
const thinkingMs = 2500

const content = {
  id: messageId,
  text: optional(anyText),
  files: optional(listOf(fileRef)),
  quote: optional(object({ seq: place, selectedText: optional(text) })),
  forwarded: optional(oneOf(true)),
}
type Content = ReturnType<ReturnType<typeof object<typeof content>>>

const page = { after: digits, open: optional(oneOf('1')) }

/** What became of each message: whoever sends it again gets the same answer. */
const storedOf = stateOf((_: Chat) => new Map<string, Message[]>())

/** Chats of an account with its AI colleagues, and with the assistants of its computers. */
export const privateEndpoints: Endpoints = {
  'POST /app/im/colleague-private/send': signedIn(
    { body: object({ ...content, colleagueId: text }) },
    (visit) => send(visit, colleague(visit, visit.body.colleagueId), visit.body),
  ),
  'POST /app/im/assistant-private/send': signedIn({ body: object({ ...content, host: text }) }, (visit) =>
    send(visit, hostAssistant(visit, visit.body.host), visit.body),
  ),
  'GET /app/im/colleague-private/messages': signedIn(
    { query: object({ ...page, colleagueId: text }) },
    (visit) => messages(visit, colleague(visit, visit.query.colleagueId), visit.query.after),
  ),
  'GET /app/im/assistant-private/messages': signedIn({ query: object({ ...page, host: text }) }, (visit) =>
    messages(visit, hostAssistant(visit, visit.query.host), visit.query.after),
  ),
}

type AnyVisit = SignedInVisit<unknown, unknown>

function colleague({ account, say }: AnyVisit, colleagueId: string): Assistant {
  const found = account.computers.flatMap(colleaguesOf).find(({ id }) => id === colleagueId)
  if (!found) throw new Decline(404, say('同事不存在', 'No such colleague'), 'colleague_unknown')
  return { colleagueId, name: found.name }
}

function hostAssistant({ account, say }: AnyVisit, host: string): Assistant {
  const isInCloud = workspacesOf(account).some((cloud) => cloud.isLive && cloud.hostDeviceId === host)
  if (!isInCloud && !account.computerOf(host))
    throw new Decline(404, say('助理不可用', 'This assistant is gone'), 'host_unknown')
  return { host, name: '你的助理' }
}

function messages({ account, world }: AnyVisit, assistant: Assistant, after: number) {
  const chat = chatsOf(world).private(account, assistant)
  const later = chat.messages.filter(({ seq }) => seq > after)
  return { conv: chat.id, messages: messagesFor(memberOf(chat, account), later) }
}

/** Phones name the quoted message only; whoever reads the chat gets its writer and words. */
function wholeQuote({ messages }: Chat, { seq, selectedText }: NonNullable<Content['quote']>) {
  const { body = '', sender = '' } = messages.find((message) => message.seq === seq) ?? {}
  return { seq, sender, excerpt: selectedText ?? body.slice(0, 60), ...(selectedText && { selectedText }) }
}

/** Stores the text first and then each file, all or nothing. */
function send(visit: AnyVisit, assistant: Assistant, { files = [], id, quote, text: said = '' }: Content) {
  const { account, say, world } = visit
  const chat = chatsOf(world).private(account, assistant)
  const known = storedOf(chat).get(id)
  if (known) return { ok: true, conv: chat.id, messages: known }

  if (files.length > mostFiles) throw new ShapeError(`body.files has more than ${mostFiles} files`)
  if (!said.trim() && !files.length) throw new ShapeError('body has neither a text nor files')
  const bodies = files.map((file) => fileBody(world, file))
  if (bodies.includes(undefined)) throw new Decline(404, say('文件不存在', 'No such file'), 'file_unknown')
  const drafts = [
    ...(said.trim() ? [{ type: 'text', body: said }] : []),
    ...bodies.map((body) => ({ type: 'file', body: body! })),
  ]
  const stored = drafts.map((draft, at) =>
    chatsOf(world).post(chat, {
      ...draft,
      id: randomUUID(),
      sender: account.name,
      ...(quote && !at && { quote: wholeQuote(chat, quote) }),
    }),
  )
  storedOf(chat).set(id, stored)
  void letAssistantAnswer(visit, assistant, said)
  return { ok: true, conv: chat.id, messages: stored }
}

/** Lets an assistant react to what the user has sent to its private chat. */
export async function letAssistantAnswer(
  { account, say, world }: AnyVisit,
  assistant: Assistant,
  asked: string,
) {
  await world.clock.wait(thinkingMs)
  const { colleagueId, host } = assistant
  const chat = chatsOf(world).private(account, assistant)
  const agentId = colleagueId ?? `assistant:${host}`
  const about = asked.trim().slice(0, 40)
  const body = about
    ? say(
        `收到：**${about}**\n\n- 我先看一遍\n- 好了告诉你`,
        `Got it: **${about}**\n\n- Having a first look\n- Back soon`,
      )
    : say('收到，我看看。', 'Got it, having a look.')
  chatsOf(world).post(chat, { sender: `agent:${agentId}`, agent: true, agentId, body })
}
