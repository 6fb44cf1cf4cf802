import type { OaOrgStore } from '#people/organisations/OaOrgStore.ts'
import type { OaEvent } from '#relay/socket/frames.ts'
import { filledText } from '#shared/records.ts'
import type { Translate } from '#shared/text/translate.ts'
import type { Notice } from '../imNotices.ts'

interface Services {
  orgs: Pick<OaOrgStore, 'onFrame' | 'snapshot' | 'subscribe'>
  tr: Translate
  isHidden(): boolean
  /** The same person is still signed in. */
  isCurrent(): boolean
  /** How an approval went on; nothing when that doesn't concern the user. */
  progressOf(approval: string): Promise<string | undefined>
  notify(notice: Notice): Promise<unknown>
  withdraw(tag: string): void
  /** What follows the start in the tags that the phone shows, also from an earlier run of the app. */
  shown(start: string): readonly string[]
}

const todoTag = 'oa-todo'
const progressTag = (approval: string) => `oa-mine-${approval}`
const routeTo = (org?: string, approval?: string) => (org && approval ? `oa:${org}:${approval}` : 'oa')

/** Notifies of approvals while the app is out of sight, until they were seen anywhere. */
export class OfficeNotices {
  /** The newest state of the organisations in which nothing waited, and in which each had no news. */
  #idleAt = -1
  readonly #quietAt = new Map<string, number>()
  readonly #told = new Map<string, Set<string>>()

  constructor(private readonly services: Services) {}

  follow() {
    const { orgs } = this.services
    const stops = [
      orgs.onFrame((event) => void this.#take(event).catch(() => {})),
      orgs.subscribe(this.#look),
    ]
    this.#look()
    return () => {
      for (const stop of stops) stop()
    }
  }

  async #take({ event, org, approval: about }: OaEvent) {
    if (!this.services.isHidden()) return
    const approval = filledText(about)
    if (event === 'todo') await this.#tellOfTodo(routeTo(org, approval))
    else if (event === 'update' && approval) await this.#tellOfProgress(approval, org)
  }

  async #tellOfTodo(route: string) {
    const { isCurrent, notify, orgs, tr, withdraw } = this.services
    const { revision } = orgs.snapshot()
    const body = tr('有新的审批流转到你这里,点开处理')
    await notify({ title: tr('审批提醒'), body, tag: todoTag, route })
    if (!isCurrent() || this.#idleAt > revision) withdraw(todoTag)
  }

  async #tellOfProgress(approval: string, org = '') {
    const { isCurrent, notify, orgs, progressOf, tr, withdraw } = this.services
    const { revision } = orgs.snapshot()
    const isWanted = () => isCurrent() && (this.#quietAt.get(org) ?? -1) <= revision
    const body = await progressOf(approval)
    if (!body || !isWanted()) return
    this.#told.set(org, (this.#told.get(org) ?? new Set()).add(approval))
    const tag = progressTag(approval)
    await notify({ title: tr('审批进度'), body, tag, route: routeTo(org, approval) })
    if (!isWanted()) withdraw(tag)
  }

  /** Takes back what has been seen or dealt with. */
  #look = () => {
    const { orgs, shown, withdraw } = this.services
    const { count, error, loaded, loading, orgs: all, revision } = orgs.snapshot()
    if (!loaded || loading || error) return
    if (count === 0) {
      this.#idleAt = revision
      withdraw(todoTag)
    }
    for (const { ccUpdated, id, mineUpdated } of all) {
      if (mineUpdated || ccUpdated) continue
      this.#quietAt.set(id, revision)
      for (const approval of this.#told.get(id) ?? []) withdraw(progressTag(approval))
      this.#told.delete(id)
    }
    if (all.some(({ ccUpdated, mineUpdated }) => mineUpdated || ccUpdated)) return
    for (const approval of shown(progressTag(''))) withdraw(progressTag(approval))
  }
}
