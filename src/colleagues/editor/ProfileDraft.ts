import { hostDraftId, hostDrafts } from '#hosts/hostDrafts.ts'
import { whileThere } from '#hosts/whileThere.ts'
import { tr } from '#i18n/locale.ts'
import { type AiColleague, normalizeColleague } from '#people/roster/colleague.ts'
import { hostTooOldMessage } from '#people/roster/hostPresence.ts'
import type { Roster } from '#people/roster/Roster.ts'
import { errorMessage, isHostReplyError, isUnknownMethodError } from '#relay/errors.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import {
  type ColleagueProfile,
  colleagueTitleMaxChars,
  validateColleagueProfile,
} from '#shared/colleagues/profile.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import { isVersionNewer } from '#shared/hosts/versions.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { truncateCodePoints } from '#shared/text/graphemes.ts'
import { textsOf, type WrittenProfile, writtenIn } from './writtenProfile.ts'

/** Whom the editor is about. */
export type EditorTarget =
  | { kind: 'create' }
  | { kind: 'edit'; colleague: AiColleague }
  /** A conversation that becomes a colleague. */
  | { kind: 'promote'; sessionId: string; host: string; suggestedTitle?: string }

export interface ProfileDraftView extends WrittenProfile {
  /** Nobody as long as they are being made. Who exists is changed from then on, whatever else went wrong. */
  colleague?: AiColleague
  isSaving: boolean
  isDrafting: boolean
  error: string
}

/** Up to this version computers can't write a persona. */
const personaFallbackMinVersion = '1.7.4'
const mostFallbacks = 3

/**
 * What somebody is writing about a colleague. One opening of the editor has one draft, so that nothing late ends up in
 * the next. What isn't saved yet outlives the sheet and the app.
 */
export class ProfileDraft extends Store<ProfileDraftView> {
  #hosts: readonly HostRow[] = []
  #written: Partial<WrittenProfile>
  #isOpen = true
  /** Tells a colleague whose making nobody confirmed; another try mustn't make them twice. */
  #isUnconfirmed: ((colleague: AiColleague) => boolean) | undefined

  constructor(
    private readonly ctl: MultiNodeController,
    private readonly target: EditorTarget,
    private readonly roster: Pick<Roster, 'refresh' | 'snapshot'>,
  ) {
    const colleague = target.kind === 'edit' ? target.colleague : undefined
    const suggested = target.kind === 'promote' ? (target.suggestedTitle ?? '') : ''
    super({
      colleague,
      name: colleague?.name ?? '',
      title: colleague?.title ?? truncateCodePoints(suggested, colleagueTitleMaxChars),
      avatar: colleague?.avatar ?? '',
      persona: colleague?.persona ?? '',
      host: colleague?.hostId ?? (target.kind === 'promote' ? target.host : ''),
      cwd: '',
      usesKnowledge: Boolean(colleague?.kbIds?.length),
      kbIds: new Set(colleague?.kbIds),
      isSaving: false,
      isDrafting: false,
      error: '',
    })
    this.#written = writtenIn(hostDrafts.get(this.#place) ?? {})
    this.change(this.#written)
  }

  /** Where the phone keeps it. */
  get #place() {
    const { colleague } = this.snapshot()
    const about = colleague ? colleague.id : this.target.kind === 'promote' ? this.target.sessionId : 'new'
    return hostDraftId(accountKeyOf(this.ctl), 'colleague', about)
  }

  get isOpen() {
    return this.#isOpen
  }

  /** For the sheet, which closes it with the answer. */
  open = () => {
    this.#isOpen = true
    return () => {
      this.#isOpen = false
    }
  }

  /** Computers come and go while somebody writes. Unless they choose, a new colleague lives on the one in use. */
  meetHosts = (hosts: readonly HostRow[]) => {
    this.#hosts = hosts
    if (this.snapshot().host) return
    const online = hosts.filter((host) => host.online)
    const home = online.find(({ device }) => device === this.ctl.host) ?? online[0]
    if (home) this.change({ host: home.device })
  }

  edit = (changes: Partial<WrittenProfile>) => {
    this.change({ ...changes, error: '' })
    // A folder and knowledge bases say nothing without their computer.
    const home = this.target.kind === 'create' && { host: this.snapshot().host }
    this.#written = { ...this.#written, ...home, ...changes }
    hostDrafts.keep(this.#place, textsOf(this.#written))
  }

  fail = (error: string) => this.change({ error })

  /** What was chosen there means nothing on another computer. */
  chooseHost = (host: string) => {
    if (host !== this.snapshot().host) this.edit({ host, cwd: '', kbIds: new Set() })
  }

  toggleKnowledge = (id: string) => {
    const kbIds = new Set(this.snapshot().kbIds)
    if (!kbIds.delete(id)) kbIds.add(id)
    this.edit({ kbIds })
  }

  giveUp = () => hostDrafts.drop(this.#place)

  /** Whether all of it is stored, or only some; nothing when none is. */
  save = async (): Promise<'all' | 'some' | undefined> => {
    const view = this.snapshot()
    const isHomeless = this.target.kind === 'create' && !view.colleague && !this.#isOnline(view.host)
    if (view.isSaving || isHomeless) return undefined
    const profile = validateColleagueProfile(view)
    if (!profile.value) {
      this.fail(tr(profile.error))
      return undefined
    }
    const kbIds = view.usesKnowledge ? [...view.kbIds] : []
    const kept = hostDrafts.get(this.#place)
    // Whoever opens the editor meanwhile starts anew.
    this.giveUp()
    this.change({ isSaving: true, error: '' })
    const known = new Set(this.roster.snapshot().rows.map(({ id }) => id))
    try {
      await this.#findUnconfirmed()
      const { host } = this.snapshot()
      const reply = await this.#ask(host, ...this.#request(profile.value, kbIds))
      const saved = isRecord(reply) && isRecord(reply.colleague) ? reply.colleague : {}
      const stored = normalizeColleague({ ...profile.value, ...saved, hostId: host })
      if (stored.id) this.change({ colleague: stored })
      this.#written = {}
      const attached = new Set(stored.kbIds)
      if (attached.size === kbIds.length && kbIds.every((id) => attached.has(id))) return 'all'
      this.fail(tr('知识库挂载没有存上——中继或那台电脑版本过旧，更新后再保存一次'))
      return 'some'
    } catch (error) {
      if (kept && !hostDrafts.has(this.#place)) hostDrafts.keep(this.#place, kept)
      if (!isHostReplyError(error))
        this.#isUnconfirmed ??= ({ hostId, id, name }) =>
          !known.has(id) && hostId === view.host && name === profile.value.name
      this.fail(this.#explain(error, view.host))
      return undefined
    } finally {
      this.change({ isSaving: false })
    }
  }

  async #findUnconfirmed() {
    if (this.snapshot().colleague || !this.#isUnconfirmed) return
    await this.roster.refresh()
    const { errored, rows } = this.roster.snapshot()
    if (errored) throw new Error('暂时读不到名册')
    const colleague = rows.find(this.#isUnconfirmed)
    if (colleague) this.change({ colleague, host: colleague.hostId })
    this.#isUnconfirmed = undefined
  }

  #isOnline = (host: string) => this.#hosts.some(({ device, online }) => online && device === host)

  #ask = (host: string, method: string, params: object) =>
    whileThere(this.ctl, host, this.ctl.command(method, params, undefined, host))

  #request(profile: ColleagueProfile, kbIds: readonly string[]): [method: string, params: object] {
    const { target } = this
    const { colleague, cwd } = this.snapshot()
    if (colleague) return ['colleagues.update', { id: colleague.id, ...profile, kbIds }]
    const attached = kbIds.length > 0 && { kbIds }
    if (target.kind === 'promote')
      return ['colleagues.promote', { sessionId: target.sessionId, ...profile, ...attached }]
    return ['colleagues.create', { ...profile, ...(cwd.trim() && { cwd: cwd.trim() }), ...attached }]
  }

  #explain(error: unknown, host: string) {
    if (isUnknownMethodError(error)) return hostTooOldMessage(this.#hosts, host, tr)
    return tr(errorMessage(error))
  }

  /** Has a computer write the persona; another one helps out where the colleague's own is too old. */
  draftPersona = async () => {
    const { host, isDrafting, name, persona: before, title } = this.snapshot()
    if (isDrafting) return
    const profile = validateColleagueProfile({ name, title })
    if (!profile.value) return this.fail(tr(profile.error))
    this.change({ isDrafting: true, error: '' })
    const { persona, error } = await this.#askForPersona(host, {
      name: profile.value.name,
      title: profile.value.title,
    })
    this.change({ isDrafting: false })
    if (!this.#isOpen) return
    if (error) this.fail(error)
    // What was written meanwhile is worth more.
    else if (this.snapshot().persona === before) this.edit({ persona })
  }

  async #askForPersona(
    own: string,
    params: { name: string; title: string },
  ): Promise<{ persona?: string; error?: string }> {
    let tooOld = ''
    for (const host of [own, ...this.#fallbacks(own)]) {
      try {
        const reply = await this.#ask(host, 'colleagues.draftPersona', params)
        const persona = isRecord(reply) ? filledText(reply.persona) : undefined
        return persona ? { persona } : { error: tr('没能生成，稍后再试或自己写几句') }
      } catch (error) {
        if (!isUnknownMethodError(error)) return { error: tr(errorMessage(error)) }
        tooOld ||= this.#explain(error, host)
      }
    }
    return { error: tooOld + tr('（也没有别的在线电脑能替它生成）') }
  }

  #fallbacks(own: string): string[] {
    if (isCloudHostId(own)) return []
    const others = this.#hosts.filter(
      ({ device, online }) => online && device !== own && !isCloudHostId(device),
    )
    const able = others.filter(({ version }) => version && isVersionNewer(version, personaFallbackMinVersion))
    const silent = others.filter(({ version }) => !version)
    return [...able, ...silent].slice(0, mostFallbacks).map(({ device }) => device)
  }
}
