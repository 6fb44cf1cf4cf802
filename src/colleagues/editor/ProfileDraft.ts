import { tr } from '#i18n/locale.ts'
import type { AiColleague } from '#people/roster/colleague.ts'
import { hostTooOldMessage } from '#people/roster/hostPresence.ts'
import { errorMessage, isUnknownMethodError } from '#relay/errors.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import {
  type ColleagueProfile,
  colleagueTitleMaxChars,
  validateColleagueProfile,
} from '#shared/colleagues/profile.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import { isVersionNewer } from '#shared/hosts/versions.ts'
import { filledText, isRecord, readRows } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { truncateCodePoints } from '#shared/text/graphemes.ts'

/** Whom the editor is about. */
export type EditorTarget =
  | { kind: 'create' }
  | { kind: 'edit'; colleague: AiColleague }
  /** A conversation that becomes a colleague. */
  | { kind: 'promote'; sessionId: string; host: string; suggestedTitle?: string }

export interface ProfileDraftView extends ColleagueProfile {
  /** Where a new colleague lives and works. */
  host: string
  cwd: string
  usesKnowledge: boolean
  kbIds: ReadonlySet<string>
  isSaving: boolean
  isDrafting: boolean
  error: string
}

/** Up to this version computers can't write a persona. */
const personaFallbackMinVersion = '1.7.4'
const mostFallbacks = 3

/** What somebody is writing about a colleague. One opening of the editor has one draft: nothing late ends up in the next. */
export class ProfileDraft extends Store<ProfileDraftView> {
  /** A colleague who exists is changed from then on, whatever else went wrong with them. */
  #colleague: AiColleague | undefined

  constructor(
    private readonly ctl: MultiNodeController,
    readonly target: EditorTarget,
    private readonly hosts: () => readonly HostRow[],
  ) {
    const colleague = target.kind === 'edit' ? target.colleague : undefined
    const suggested = target.kind === 'promote' ? (target.suggestedTitle ?? '') : ''
    const online = hosts().filter((host) => host.online)
    super({
      name: colleague?.name ?? '',
      title: colleague?.title ?? truncateCodePoints(suggested, colleagueTitleMaxChars),
      avatar: colleague?.avatar ?? '',
      persona: colleague?.persona ?? '',
      host:
        colleague?.hostId ??
        (target.kind === 'promote'
          ? target.host
          : ((online.find(({ device }) => device === ctl.host) ?? online[0])?.device ?? '')),
      cwd: '',
      usesKnowledge: Boolean(colleague?.kbIds?.length),
      kbIds: new Set(colleague?.kbIds),
      isSaving: false,
      isDrafting: false,
      error: '',
    })
    this.#colleague = colleague
  }

  get colleague() {
    return this.#colleague
  }

  edit = (changes: Partial<ColleagueProfile & Pick<ProfileDraftView, 'cwd' | 'usesKnowledge'>>) =>
    this.change(changes)

  fail = (error: string) => this.change({ error })

  /** What was chosen there means nothing on another computer. */
  chooseHost = (host: string) => this.change({ host, cwd: '', kbIds: new Set() })

  toggleKnowledge = (id: string) => {
    const kbIds = new Set(this.snapshot().kbIds)
    if (!kbIds.delete(id)) kbIds.add(id)
    this.change({ kbIds })
  }

  isHostOnline = () => {
    const { host } = this.snapshot()
    return this.hosts().some(({ device, online }) => online && device === host)
  }

  /** The colleague as their computer has them now; nothing while something has to be mended first. */
  save = async (): Promise<AiColleague | undefined> => {
    const view = this.snapshot()
    if (view.isSaving || (this.target.kind === 'create' && !this.isHostOnline())) return undefined
    const profile = validateColleagueProfile(view)
    if (!profile.value) {
      this.change({ error: tr(profile.error) })
      return undefined
    }
    const kbIds = view.usesKnowledge ? [...view.kbIds] : []
    this.change({ isSaving: true, error: '' })
    try {
      const [method, params] = this.#request(profile.value, kbIds)
      const reply = await this.ctl.command(method, params, undefined, view.host || this.ctl.host)
      const saved = isRecord(reply) && isRecord(reply.colleague) ? reply.colleague : undefined
      if (saved && !this.#colleague)
        this.#colleague = { ...emptyColleague, ...profile.value, ...saved, hostId: view.host }
      const stored = new Set(readRows(saved?.kbIds, filledText))
      const isWhole = stored.size === kbIds.length && kbIds.every((id) => stored.has(id))
      if (isWhole) return this.#colleague
      this.change({ error: tr('知识库挂载没有存上——中继或那台电脑版本过旧，更新后再保存一次') })
    } catch (error) {
      this.change({ error: this.#explain(error, view.host) })
    } finally {
      this.change({ isSaving: false })
    }
    return undefined
  }

  #request(profile: ColleagueProfile, kbIds: readonly string[]): [method: string, params: object] {
    const { target } = this
    const attached = kbIds.length > 0 && { kbIds }
    if (this.#colleague) return ['colleagues.update', { id: this.#colleague.id, ...profile, kbIds }]
    if (target.kind === 'promote')
      return ['colleagues.promote', { sessionId: target.sessionId, ...profile, ...attached }]
    const cwd = this.snapshot().cwd.trim()
    return ['colleagues.create', { ...profile, ...(cwd && { cwd }), ...attached }]
  }

  #explain(error: unknown, host: string) {
    if (isUnknownMethodError(error)) return hostTooOldMessage(this.hosts(), host, tr)
    return tr(errorMessage(error))
  }

  /** Has a computer write the persona; another one helps out where the colleague's own is too old. */
  draftPersona = async () => {
    const { host, isDrafting, name, persona: before, title } = this.snapshot()
    if (isDrafting) return
    const profile = validateColleagueProfile({ name, title })
    if (!profile.value) return this.change({ error: tr(profile.error) })
    this.change({ isDrafting: true, error: '' })
    const error = await this.#askForPersona(
      host,
      { name: profile.value.name, title: profile.value.title },
      before,
    )
    this.change({ isDrafting: false, ...(error && { error }) })
  }

  async #askForPersona(own: string, params: { name: string; title: string }, before: string) {
    let tooOld = ''
    for (const host of [own, ...this.#fallbacks(own)]) {
      try {
        const reply = await this.ctl.command('colleagues.draftPersona', params, undefined, host)
        const persona = isRecord(reply) ? filledText(reply.persona) : undefined
        if (!persona) return tr('没能生成，稍后再试或自己写几句')
        // What was written meanwhile is worth more.
        if (this.snapshot().persona === before) this.change({ persona })
        return ''
      } catch (error) {
        if (!isUnknownMethodError(error)) return tr(errorMessage(error))
        tooOld ||= hostTooOldMessage(this.hosts(), host, tr)
      }
    }
    return tooOld + tr('（也没有别的在线电脑能替它生成）')
  }

  #fallbacks(own: string): string[] {
    if (isCloudHostId(own)) return []
    const others = this.hosts().filter(
      ({ device, online }) => online && device !== own && !isCloudHostId(device),
    )
    const able = others.filter(({ version }) => version && isVersionNewer(version, personaFallbackMinVersion))
    const silent = others.filter(({ version }) => !version)
    return [...able, ...silent].slice(0, mostFallbacks).map(({ device }) => device)
  }
}

const emptyColleague: AiColleague = {
  id: '',
  name: '',
  title: '',
  hostId: '',
  sessionId: '',
  createdAt: 0,
  updatedAt: 0,
}
