import { randomUUID } from 'node:crypto'
import type { Account } from '../../core/account.ts'
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import { object, text } from '../../core/shape.ts'
import type { World } from '../../core/world.ts'
import { accountOfBot, type Bot, botsOf, checkBotName } from '../people/bots.ts'
import { botRuntimesOf } from './botRuntimes.ts'
import { type Chat, chatsOf } from './Chats.ts'

const recentPosts = 5

/** The one before stops counting at once. */
function giveToken({ tokens }: World, bot: Bot) {
  if (bot.token) tokens.end(bot.token)
  bot.token = tokens.issueToProgram(() => accountOfBot(bot))
  return bot.token
}

function botNamedBy({ account, path, say }: SignedInVisit<unknown, unknown>): Bot {
  const bot = botsOf(account).find(({ id }) => id === path.id)
  if (!bot) throw new Decline(404, say('没有这个机器人', 'No such bot'), 'bot_unknown')
  return bot
}

const titleOf = ({ group, id }: Chat) => group?.title ?? id

/** What its owner reads of a bot. */
function describe(chats: readonly Chat[], account: Account, { createdAt, id, name }: Bot) {
  const username = name.toLowerCase()
  const own = chats.filter(({ members }) => members.some((member) => member.username === username))
  const posts = own.flatMap((chat) =>
    chat.messages
      .filter(({ sender, type }) => sender === username && type === 'text')
      .map(({ at, body }) => ({ convId: chat.id, convTitle: titleOf(chat), body, at })),
  )
  return {
    id,
    name,
    createdAt,
    runtime: botRuntimesOf(account).find(({ botId }) => botId === id),
    groups: own
      .filter(({ group }) => group)
      .map((chat) => ({ id: chat.id, title: titleOf(chat), memberCount: chat.members.length })),
    recent: posts.sort((one, other) => other.at - one.at).slice(0, recentPosts),
  }
}

export const botAccountEndpoints: Endpoints = {
  'GET /app/im/bots': signedIn({}, ({ account, world }) => ({
    bots: botsOf(account).map((bot) => describe(chatsOf(world).of(account), account, bot)),
  })),

  'POST /app/im/bots': signedIn({ body: object({ name: text }) }, ({ account, body, say, world }) => {
    checkBotName(world, say, body.name)
    const bot: Bot = { id: `bot-${randomUUID()}`, name: body.name, createdAt: world.clock.now() }
    botsOf(account).push(bot)
    world.relay.push(account, { t: 'im', event: 'bots' })
    return { name: body.name, token: giveToken(world, bot) }
  }),

  'POST /app/im/bots/:id/token': signedIn({}, (visit) => ({
    token: giveToken(visit.world, botNamedBy(visit)),
  })),

  'DELETE /app/im/bots/:id': signedIn({}, (visit) => {
    const { account, world } = visit
    const bot = botNamedBy(visit)
    const bots = botsOf(account)
    bots.splice(bots.indexOf(bot), 1)
    if (bot.token) world.tokens.end(bot.token)
    for (const chat of chatsOf(world).of(account))
      chat.members = chat.members.filter(({ username }) => username !== bot.name.toLowerCase())
    world.relay.push(account, { t: 'im', event: 'bots' })
    return { ok: true }
  }),
}
