import { tr } from '#i18n/locale.ts'
import { filledText, finiteNumber, isRecord, readRows } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { type BotRuntime, readBotRuntime } from '../data/live/BotRuntimes.ts'
import type { News } from '../data/news/News.ts'
import type { Asker } from '../data/SignIn.ts'

export interface OwnBot {
  id: string
  name: string
  createdAt: number
  /** Of the coding agent behind it. */
  runtime?: BotRuntime
}

/** Shown once, and kept nowhere else. */
export interface BotTokenCard {
  name: string
  token: string
}

export interface OwnBotsView {
  /** Nothing until they are loaded. */
  bots: readonly OwnBot[] | undefined
  error: string
  card: BotTokenCard | undefined
  /** A bot is being created, or gets another token. */
  isBusy: boolean
}

function readBot(value: unknown): OwnBot | undefined {
  const id = isRecord(value) && filledText(value.id)
  if (!id) return undefined
  const runtime = readBotRuntime(value.runtime)
  const name = filledText(value.name) ?? ''
  return { id, name, createdAt: finiteNumber(value.createdAt) ?? 0, ...(runtime && { runtime }) }
}

/** The user's bots, with everything that is done to their accounts. */
export class OwnBots extends Store<OwnBotsView> {
  #turn = 0
  /** A late token would be one that no longer counts. */
  #tokenTurn = 0

  constructor(private readonly signIn: Asker) {
    super({ bots: undefined, error: '', card: undefined, isBusy: false })
  }

  /** Follows what the relay tells; the answer ends that. */
  start(news: Pick<News, 'on'>) {
    void this.load()
    return news.on('bots', () => void this.load())
  }

  load = async () => {
    const turn = ++this.#turn
    const reply = await this.signIn.ask('GET', '/app/im/bots')
    if (!reply || turn !== this.#turn) return
    if (reply.ok) this.change({ error: '', bots: readRows(reply.ok.bots, readBot) })
    else this.change({ error: reply.error || tr('加载失败') })
  }

  /** True once it is there. */
  create = async (name: string): Promise<boolean> => {
    const wanted = name.trim()
    if (!wanted || this.snapshot().isBusy) return false
    return this.#withToken(wanted, '/app/im/bots', { name: wanted })
  }

  /** The token that it has now stops counting at once. */
  rotateToken = ({ id, name }: OwnBot) =>
    this.snapshot().isBusy
      ? Promise.resolve(false)
      : this.#withToken(name, `/app/im/bots/${encodeURIComponent(id)}/token`)

  async #withToken(name: string, path: string, body?: object) {
    const turn = ++this.#tokenTurn
    this.change({ isBusy: true })
    const reply = await this.signIn.ask('POST', path, body)
    if (turn !== this.#tokenTurn) return false
    this.change({ isBusy: false })
    const token = filledText(reply?.ok?.token)
    if (token === undefined) {
      if (reply) this.change({ error: reply.error || tr('操作失败') })
      return false
    }
    this.change({ error: '', card: { name: filledText(reply?.ok?.name) ?? name, token } })
    void this.load()
    return true
  }

  remove = async ({ id }: OwnBot) => {
    const reply = await this.signIn.ask('DELETE', `/app/im/bots/${encodeURIComponent(id)}`)
    if (reply?.ok) await this.load()
    else if (reply) this.change({ error: reply.error || tr('操作失败') })
  }

  dropCard = () => this.change({ card: undefined })
}
