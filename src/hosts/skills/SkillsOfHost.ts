import { tr } from '#i18n/locale.ts'
import { errorMessage, isUnconfirmed, isUnknownMethodError } from '#relay/errors.ts'
import { computerOf } from '#relay/hosts/computerOf.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { lateWord } from '#ui/layers/lateWord.ts'
import { type SkillPlace, skillPlaceKey } from './skillPlace.ts'
import {
  readSkillsListing,
  readStoreCatalogue,
  type SkillsListing,
  type SkillWorld,
  type StoreSkill,
} from './skillRecords.ts'
import { type SkillRow, worldScopeLabel } from './skillRows.ts'

const catalogueTimeoutMs = 30_000

interface SkillsView {
  /** What all of this is about, from `skillPlaceKey`. */
  key: string
  /** By world; on a computer both are the same. Nothing until they are loaded, null when the host is too old. */
  listings?: Partial<Record<SkillWorld, SkillsListing>> | null
  listingError?: string
  catalogue?: readonly StoreSkill[]
  catalogueError?: string
  /** What is being changed: the id of a store entry, the group or the name of a skill. */
  busy?: string
  /** How the last change ended. */
  note?: string
}

const unloaded: Partial<SkillsView> = {
  listings: undefined,
  listingError: undefined,
  catalogue: undefined,
  catalogueError: undefined,
}

/** The change that is under way in a place, also for whoever left the page and is back before its end. */
const running = new Map<string, { busy: string; ended: Promise<unknown> }>()

export const busyKeyOf = ({ members: [first] }: SkillRow) => first.group ?? first.name

/** The skills of one computer or cloud assistant after the other. Nothing of the one is ever shown for the next. */
export class SkillsOfHost extends Store<SkillsView> {
  #place: SkillPlace | undefined
  /** Grows with each place, and when the page is left. */
  #visit = 0
  #generation = 0
  /** The note says only that an answer got lost, which the list makes good. */
  #isAnswerLost = false
  #unfollow = () => {}

  constructor(private readonly ctl: MultiNodeController) {
    super({ key: '' })
  }

  /** Goes over to another place, or to another account's. */
  show(place: SkillPlace | undefined, account: string) {
    const key = place ? skillPlaceKey(place, account) : account
    this.#visit++
    this.#place = place
    this.change({ ...unloaded, key, busy: undefined, note: undefined })
    void this.#awaitRunning(key)
    this.#unfollow()
    if (place) this.#unfollow = computerOf(this.ctl, place.device).onBack(this.#catchUp)
    void this.load()
  }

  async #awaitRunning(key: string) {
    const visit = this.#visit
    const change = running.get(key)
    if (!change) return
    this.change({ busy: change.busy })
    await change.ended
    if (visit !== this.#visit) return
    this.change({ busy: undefined })
    void this.load(true)
  }

  /** While the computer was out of reach another device may have changed its skills. */
  #catchUp = () => {
    if (this.#isAnswerLost) this.clearNote()
    void this.load(true)
  }

  leave = () => {
    this.#unfollow()
    this.#visit++
    this.#generation++
  }

  clearNote = () => this.change({ note: undefined })

  /** Asks for the skills and for those of the store anew; after a change the old ones stay in sight meanwhile. */
  async load(isAfterChange = false) {
    const generation = ++this.#generation
    const place = this.#place
    if (!isAfterChange) this.change(unloaded)
    if (!place || place.trouble) return
    const isCurrent = () => generation === this.#generation
    await Promise.all([this.#loadInstalled(place, isCurrent), this.#loadCatalogue(place, isCurrent)])
  }

  async #loadInstalled(place: SkillPlace, isCurrent: () => boolean) {
    try {
      const worlds = (['code', 'workspace'] as const).filter(
        (world) => !place.isCloud || place.identities[world],
      )
      const asked = place.isCloud ? worlds : [place.world]
      const found = await Promise.all(
        asked.map((world) => this.#ask(place, world, (ctl) => ctl.skillsList(place.device))),
      )
      if (!isCurrent()) return
      this.change({ listingError: undefined })
      const listings = found.map((listing) => listing && readSkillsListing(listing))
      if (listings.some((listing) => !listing)) return this.change({ listings: null })
      this.change({
        listings: Object.fromEntries(worlds.map((world, at) => [world, listings[place.isCloud ? at : 0]!])),
      })
    } catch (error) {
      if (isCurrent()) this.change({ listingError: `${tr('技能加载失败')}: ${tr(errorMessage(error))}` })
    }
  }

  async #loadCatalogue(place: SkillPlace, isCurrent: () => boolean) {
    const { world, device } = place
    try {
      const reply = await this.#ask(place, world, (ctl) =>
        ctl.command('skills.storeCatalog', { world }, catalogueTimeoutMs, device),
      )
      if (isCurrent()) this.change({ catalogue: readStoreCatalogue(reply, world), catalogueError: undefined })
    } catch (error) {
      if (!isCurrent()) return
      const text = isUnknownMethodError(error) ? '请升级所选宿主后再读取技能商店。' : errorMessage(error)
      this.change({ catalogueError: tr(text || '技能加载失败') })
    }
  }

  /** The controller that reaches one world of the place. */
  #ask<Answer>(
    { device, isCloud, identities }: SkillPlace,
    world: SkillWorld,
    ask: (ctl: MultiNodeController) => Promise<Answer>,
  ) {
    const identity = identities[world]
    if (!isCloud) return computerOf(this.ctl, device).whileThere(ask(this.ctl))
    if (!identity) throw new Error('云 Nimbra 暂时不可用，请重新连接后重试。')
    const isTarget = this.ctl.cloudAssistTargets.some(({ hostDeviceId }) => hostDeviceId === device)
    const scope =
      world === 'workspace' && isTarget
        ? this.ctl.cloudScope(identity)
        : this.ctl.moduleScope(identity, world)
    return computerOf(scope, device, world).whileThere(ask(scope))
  }

  switch = (row: SkillRow) =>
    this.#change(row.label, busyKeyOf(row), async (place) => {
      const [first] = row.members
      try {
        await this.#ask(place, row.world, (ctl) =>
          ctl.skillsSetEnabled(first.name, row.enabled !== 'all', [row.world], place.device),
        )
        return {}
      } catch (error) {
        return { note: failureNote(`${tr('操作失败')}: `, error), error }
      }
    })

  delete = (row: SkillRow) =>
    this.#change(row.label, busyKeyOf(row), async (place) => {
      try {
        const answers = await Promise.all(
          row.members.map(({ name }) =>
            this.#ask(place, row.world, (ctl) => ctl.skillsDelete(name, place.device)),
          ),
        )
        return { note: deletionNote(row, answers) }
      } catch (error) {
        const text = errorMessage(error)
        return {
          note: /unknown method/i.test(text)
            ? tr('这台电脑的 Pemberlo 版本还不支持在手机上删技能 —— 升级电脑端后再试。')
            : failureNote(tr('删除失败:'), error),
          error,
        }
      }
    })

  /** True once it is installed. */
  install = (entry: StoreSkill, worlds: readonly SkillWorld[], hostName: string) =>
    this.#change(entry.name, entry.id, async (place) => {
      const { id, name, url, version } = entry
      try {
        const installed = await this.#ask(place, place.world, (ctl) =>
          ctl.skillsInstall(url, worlds, { id, version }, place.device),
        )
        const where = `「${name}」→ ${hostName} · ${tr(worldScopeLabel(worlds))}。${namesOf(installed)}。`
        return { note: tr('已安装') + where + tr('首次使用时 AI 会自动初始化环境。') }
      } catch (error) {
        return { note: failureNote(`${tr('安装失败')}: `, error), error, isUndone: true }
      }
    })

  /**
   * Changes one thing at a time; afterwards the host says how things are. The answer is true for a change that was
   * carried out; one that ends after the page went on to another place tells only that it was refused.
   */
  async #change(
    name: string,
    busy: string,
    run: (place: SkillPlace) => Promise<{ note?: string; error?: unknown; isUndone?: true }>,
  ) {
    const place = this.#place
    if (!place || place.trouble || this.snapshot().busy !== undefined) return false
    const visit = this.#visit
    const tell = lateWord(name)
    this.change({ busy, note: undefined })
    const { key } = this.snapshot()
    const ended = run(place)
    running.set(key, { busy, ended })
    const { note, error, isUndone } = await ended
    running.delete(key)
    if (visit !== this.#visit) {
      if (note && error !== undefined && !isUnconfirmed(error)) tell(note)
      return false
    }
    this.#isAnswerLost = isUnconfirmed(error)
    this.change({ busy: undefined, note })
    void this.load(true)
    return !isUndone
  }
}

/** Without an answer nobody knows whether it has failed: the list that is read next shows it. */
const failureNote = (what: string, error: unknown) =>
  (isUnconfirmed(error) ? '' : what) + tr(errorMessage(error))

/** What the host said of each skill that it was to delete. */
function deletionNote({ label, members }: SkillRow, answers: readonly unknown[]) {
  const count = answers.length
  const areAll = (answer: string) => answers.every((one) => one === answer)
  if (areAll('deleted'))
    return count > 1 ? `${tr('已卸载「')}${label}」（${count}）` : `${tr('已删除「')}${label}」`
  if (areAll('official')) return tr('官方内置技能仅支持停用。')
  if (areAll('missing')) return tr('它已经不在了(可能在电脑上删过)—— 列表已刷新。')
  const deleted = answers.filter((answer) => answer === 'deleted').length
  return `${label}:${members.length} ${tr('个模块里删掉了')} ${deleted} ${tr('个,其余是官方内置或已不存在。')}`
}

const namesOf = (installed: unknown) =>
  (Array.isArray(installed) ? (installed as unknown[]) : [])
    .flatMap((skill) => (isRecord(skill) && typeof skill.name === 'string' ? skill.name : []))
    .join('、')
