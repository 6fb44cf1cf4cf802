import { tr } from '#i18n/locale.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { Asker } from '#relay/http/SignedIn.ts'
import { normalizeAccount, sameAccount } from '#shared/account/names.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { filledText, finiteNumber, isRecord, readRows } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { FreshChanges, laterLooks } from '#shared/sync/late.ts'
import { outcomeWithinMs } from '#shared/sync/outcomeWithinMs.ts'
import { type BotRuntime, readBotRuntime } from '../data/live/BotRuntimes.ts'
import type { News } from '../data/news/News.ts'

export interface OwnBot {
  id: string
  name: string
  createdAt: number
  /** Of the coding agent behind it. */
  runtime?: BotRuntime
}

/** Shown once, and kept nowhere else. */
interface BotTokenCard {
  name: string
  token: string
}

interface OwnBotsView {
  /** Nothing until they are loaded. */
  bots: readonly OwnBot[] | undefined
  /** Why they can't be loaded now. */
  loadError: string
  /** Why the last thing that the user did failed; news of the bots doesn't take it away. */
  error: string
  /** One for each bot, the newest first. */
  cards: readonly BotTokenCard[]
  /** A bot is being created, or gets another token. */
  isBusy: boolean
  /** The bot that gets another token. */
  rotating: string | undefined
}

function readBot(value: unknown): OwnBot | undefined {
  const id = isRecord(value) && filledText(value.id)
  if (!id) return undefined
  const runtime = readBotRuntime(value.runtime)
  const name = filledText(value.name) ?? ''
  return { id, name, createdAt: finiteNumber(value.createdAt) ?? 0, ...(runtime && { runtime }) }
}

/** The user's bots, with everything that is done to their accounts, also after the sheet for it was closed. */
export class OwnBots extends Store<OwnBotsView> {
  #turn = 0
  /** Names of bots that may have been made without an answer: nobody has seen their tokens. */
  readonly #awaited = new Set<string>()
  readonly #fresh: FreshChanges<readonly OwnBot[]>
  readonly #lookLater: () => void

  constructor(
    private readonly signIn: Asker,
    clock: Clock = systemClock,
  ) {
    super({ bots: undefined, loadError: '', error: '', cards: [], isBusy: false, rotating: undefined })
    this.#fresh = new FreshChanges(clock, this.load)
    this.#lookLater = laterLooks(clock, this.load)
  }

  /** Follows what the relay tells; the answer ends that. What comes after that waits for the next time. */
  start(news: Pick<News, 'on'>) {
    void this.load()
    const stop = news.on('bots', () => void this.load())
    return () => {
      stop()
      this.change({ cards: [], error: '' })
    }
  }

  /** The answer is what the relay told, also when another load has begun meanwhile. */
  load = () => this.#load()

  async #load(timeoutMs?: number) {
    const turn = ++this.#turn
    const reply = await this.signIn.ask('GET', '/app/im/bots', { timeoutMs })
    const told = reply?.ok && readRows(reply.ok.bots, readBot)
    const bots = told && this.#fresh.over(told)
    if (!reply || turn !== this.#turn) return bots
    this.change(bots ? { loadError: '', bots } : { loadError: reply.error || tr('加载失败') })
    return bots
  }

  /** True once it is there. */
  create = async (name: string): Promise<boolean> => {
    const wanted = name.trim()
    return wanted !== '' && this.#withToken(wanted, () => this.#make(wanted))
  }

  async #make(name: string) {
    // Relays may keep names in lower case.
    const isIt = (bot: OwnBot) => sameAccount(bot.name, name)
    const key = normalizeAccount(name)
    // One that is there already may be at work, and keeps its token.
    const before = await this.load()
    if (before && !before.some(isIt)) this.#awaited.add(key)
    const reply = await this.signIn.ask('POST', '/app/im/bots', { body: { name } })
    const after = reply?.ok ? [] : await this.#load(outcomeWithinMs)
    const made = after?.find(isIt)
    if (made && this.#awaited.has(key)) return this.#askForToken(made)
    if (after) this.#awaited.delete(key)
    return reply
  }

  /** The token that it has now stops counting at once. */
  rotateToken = (bot: OwnBot) => this.#withToken(bot.name, () => this.#askForToken(bot), bot.id)

  async #askForToken({ id, name }: OwnBot) {
    const reply = await this.signIn.ask('POST', `/app/im/bots/${encodeURIComponent(id)}/token`)
    if (reply?.ok) this.#awaited.delete(normalizeAccount(name))
    return reply
  }

  /** One at a time: the token that shows is always the one that counts. */
  async #withToken(name: string, ask: () => ReturnType<Asker['ask']>, rotating?: string) {
    if (this.snapshot().isBusy) return false
    this.change({ isBusy: true, rotating, error: '' })
    const reply = await ask()
    this.change({ isBusy: false, rotating: undefined })
    if (!reply) return false
    const token = filledText(reply.ok?.token)
    if (token !== undefined) {
      this.#showCard({ name: filledText(reply.ok?.name) ?? name, token })
      this.#lookLater()
    } else this.change({ error: reply.error || tr('操作失败') })
    const isOldTokenVoid = token === undefined && rotating !== undefined && (reply.ok || isUncertain(reply))
    if (isOldTokenVoid) this.#doubtToken(name)
    void this.load()
    return token !== undefined
  }

  /** The relay may have made another one that nobody has seen. */
  #doubtToken(name: string) {
    this.dropCard(name)
    this.change({ error: `${this.snapshot().error} · ${tr('旧的 Token 可能已失效,请再轮换一次')}` })
  }

  /** The answer is why it failed. A second request, with which browsers follow one whose line broke, finds the name taken. */
  rename = async (id: string, name: string): Promise<string | undefined> => {
    const reply = await this.signIn.ask('POST', `/app/im/bots/${encodeURIComponent(id)}/name`, {
      body: { name },
    })
    if (reply?.error === undefined) return undefined
    const isDone = (await this.#load(outcomeWithinMs))?.some(
      (bot) => bot.id === id && sameAccount(bot.name, name),
    )
    return isDone ? undefined : reply.error || tr('操作失败')
  }

  remove = async ({ id, name }: OwnBot) => {
    this.dropError()
    const reply = await this.signIn.ask('DELETE', `/app/im/bots/${encodeURIComponent(id)}`)
    if (!reply) return
    const left = reply.ok ? [] : await this.#load(outcomeWithinMs)
    const isGone = left?.every((bot) => bot.id !== id)
    if (!isGone) this.change({ error: reply.error || tr('操作失败') })
    else this.dropCard(name)
    if (!reply.ok) return
    this.#fresh.add((bots) => bots.filter((bot) => bot.id !== id))
    await this.load()
  }

  dropError = () => this.change({ error: '' })

  #showCard(card: BotTokenCard) {
    this.dropCard(card.name)
    this.change({ cards: [card, ...this.snapshot().cards] })
  }

  dropCard = (name: string) =>
    this.change({ cards: this.snapshot().cards.filter((card) => !sameAccount(card.name, name)) })
}

export const ownBotsFor = perSignIn((_, _account, signIn) => new OwnBots(signIn))
