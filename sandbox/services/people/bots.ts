/*
 * Keeps the bots that belong to accounts, finds them by user name, and lets owners rename them and
 * change their pictures. Bots live in the state of their owner, so a lookup by name goes through
 * all accounts. To take part in chats a bot gets an Account of its own, made when it is first
 * needed. People and bots share one space of lower-case names, which checkBotName keeps free of
 * clashes.
 */
import { Account } from '../../core/account.ts'
import { bytes, Decline, type Endpoints, signedIn } from '../../core/endpoint.ts'
import { object, text } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'
import { chatsOf } from '../messaging/Chats.ts'

export interface Bot {
  id: string
  /** Its messaging user name is this name in lower case. */
  name: string
  createdAt: number
  /** With which its program signs in. */
  token?: string
  picture?: Buffer
  /** As which it takes part in chats. */
  account?: Account
}

/** The programs that chat under an account's care. */
export const botsOf = stateOf(({ name }: Account): Bot[] =>
  name === 'demo' ? [{ id: 'bot-wiki', name: 'Wiki', createdAt: Date.UTC(2026, 9, 12) }] : [],
)

/**
 * The username must already be in lower case, since only the bot's name is lowered here: "wiki"
 * finds the bot Wiki, "Wiki" finds nothing.
 */
export const botNamed = (world: World, username: string) =>
  [...world.accounts.values()].flatMap(botsOf).find(({ name }) => name.toLowerCase() === username)

export const ownerOfBot = (world: World, username: string) =>
  [...world.accounts.values()].find((account) =>
    botsOf(account).some(({ name }) => name.toLowerCase() === username),
  )

/**
 * The account is kept on the bot, so repeated calls give the same object and state tied to it
 * stays reachable. Once the bot has been renamed the names differ, and the next call makes a new
 * account.
 */
export function accountOfBot(bot: Bot) {
  const name = bot.name.toLowerCase()
  if (bot.account?.name !== name) bot.account = new Account(name, '')
  return bot.account
}

/** Whoever can be written to under a user name. */
export function writerNamed(world: World, name: string): Account | undefined {
  const username = name.trim().toLowerCase()
  const bot = botNamed(world, username)
  // A registered account wins over a bot, and a bot's account is made only when no registered one
  // matches. The result is undefined when neither exists.
  return world.accounts.get(username) ?? (bot && accountOfBot(bot))
}

/** Refuses a name that a bot can't have. */
export function checkBotName(world: World, say: (chinese: string, english: string) => string, name: string) {
  // Allows 1 to 24 characters without white space and without the plain or the full-width colon.
  // The u flag counts by code point, so an emoji made of one code point counts as one.
  if (!/^[^\s:：]{1,24}$/u.test(name))
    throw new Decline(400, say('名字里不能有空格或冒号', 'A name has no spaces or colons'), 'name_invalid')
  if (botNamed(world, name.toLowerCase()) || world.accounts.has(name.toLowerCase()))
    throw new Decline(409, say('这个名字已被使用', 'This name is taken'), 'name_taken')
}

export const botEndpoints: Endpoints = {
  'POST /app/im/bots/:id/name': signedIn({ body: object({ name: text }) }, (visit) => {
    const { account, body, path, say, world } = visit
    const bot = botsOf(account).find(({ id }) => id === path.id)
    if (!bot) throw new Decline(404, say('没有这个机器人', 'No such bot'), 'bot_unknown')
    checkBotName(world, say, body.name)
    // The chats have to be renamed first, because the old name is read from the bot, and the next
    // line overwrites it.
    chatsOf(world).rename(bot.name.toLowerCase(), body.name.toLowerCase())
    bot.name = body.name
    world.relay.push(account, { t: 'im', event: 'bots' })
  }),

  'POST /app/im/bots/:id/avatar': signedIn({ body: bytes }, ({ account, body, path, say, world }) => {
    const bot = botsOf(account).find(({ id }) => id === path.id)
    if (!bot) throw new Decline(404, say('没有这个机器人', 'No such bot'), 'bot_unknown')
    bot.picture = body
    // A picture is announced to all accounts, whereas a new name goes only to the owner's.
    for (const other of world.accounts.values())
      world.relay.push(other, { t: 'im', event: 'avatar', username: bot.name.toLowerCase() })
  }),
}
