import { changedElsewhere, hostDraftId, hostDrafts, stillMeant, writtenOver } from '#hosts/hostDrafts.ts'
import { fillPlaceholders, tr } from '#i18n/locale.ts'
import { type AiColleague, normalizeColleague } from '#people/roster/colleague.ts'
import { hostDisplayName, hostTooOldMessage } from '#people/roster/hostPresence.ts'
import type { Roster } from '#people/roster/Roster.ts'
import { errorMessage, isUnconfirmed, isUnknownMethodError } from '#relay/errors.ts'
import { computerOf } from '#relay/hosts/computerOf.ts'
import { type SignedIn, signedInTo } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { ensureAiConsent } from '#shared/account/aiConsent.ts'
import {
  type ColleagueProfile,
  colleagueTitleMaxChars,
  validateColleagueProfile,
} from '#shared/colleagues/profile.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import { hostWritesPersonas } from '#shared/hosts/versions.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { truncateCodePoints } from '#shared/text/graphemes.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { type Attempt, attemptOn, readAttempt, resultOf } from './attempt.ts'
import { chosenOver, profileOf, textsOf, type WrittenProfile, writtenIn } from './writtenProfile.ts'

/** Whom the editor is about. */
export type EditorTarget =
  | { kind: 'create' }
  | { kind: 'edit'; colleague: AiColleague }
  /** A conversation that becomes a colleague. */
  | { kind: 'promote'; sessionId: string; host: string; suggestedTitle?: string }

interface ProfileDraftView extends WrittenProfile {
  /** Nobody as long as they are being made. Who exists is changed from then on, whatever else went wrong. */
  colleague?: AiColleague
  /** Another device has changed their persona since the user began to write over it. */
  isPersonaNewer?: boolean
  isSaving: boolean
  isDrafting: boolean
  error: string
}

const mostFallbacks = 3

/** What is being saved: whoever opens the editor meanwhile starts anew. */
const leaving = new Set<string>()

/** Asks the user; a question ends with the sheet. */
type Ask = (question: { message: string; confirmText: string; until: AbortSignal }) => Promise<boolean>

/**
 * What somebody is writing about a colleague. One opening of the editor has one draft, so that nothing late ends up in
 * the next. What isn't saved yet outlives the sheet and the app.
 */
export class ProfileDraft extends Store<ProfileDraftView> {
  readonly #signIn: Pick<SignedIn, 'isCurrent' | 'me'>
  #hosts: readonly HostRow[] = []
  #written: Partial<WrittenProfile>
  #visit = new AbortController()
  #attempt: Attempt | undefined
  /** The persona that a computer wrote last. */
  #drafted: string | undefined
  /** What was to be saved last. */
  #sent: Readonly<Record<string, string>> = {}
  /** What the phone has of it; another opening of the editor may have put its own there. */
  #kept: Readonly<Record<string, string>> | undefined

  constructor(
    private readonly ctl: MultiNodeController,
    private readonly target: EditorTarget,
    private readonly roster: Pick<Roster, 'refreshColleagueList' | 'snapshot'>,
    private readonly confirm: Ask,
  ) {
    const colleague = target.kind === 'edit' ? target.colleague : undefined
    const suggested = target.kind === 'promote' ? (target.suggestedTitle ?? '') : ''
    super({
      colleague,
      ...profileOf(colleague ?? { name: '', title: truncateCodePoints(suggested, colleagueTitleMaxChars) }),
      host: colleague?.hostId ?? (target.kind === 'promote' ? target.host : ''),
      cwd: '',
      isSaving: false,
      isDrafting: false,
      error: '',
    })
    this.#signIn = signedInTo(ctl)
    this.#kept = leaving.has(this.#place) ? undefined : hostDrafts.get(this.#place)
    const { attempt, ...texts } = this.#kept ?? {}
    const earlier = readAttempt(attempt)
    // Who is there by now was made of this draft, and the next one is somebody else. What was written since is kept.
    const isSent = target.kind === 'create' && earlier && !earlier.isOutdated
    const isMade = isSent && resultOf(earlier, roster.snapshot().rows)
    this.#attempt = isMade ? undefined : earlier
    this.#written = isMade ? {} : writtenIn(stillMeant(texts, this.#storedTexts))
    this.change(this.#written)
  }

  /** Where the phone keeps it. */
  get #place() {
    const { colleague } = this.snapshot()
    const about = colleague?.id ?? this.#sessionId ?? 'new'
    return hostDraftId(this.#signIn.me, 'colleague', about)
  }

  get isOpen() {
    return !this.#visit.signal.aborted
  }

  /** For the sheet, which closes it with the answer. */
  open = () => {
    const visit = new AbortController()
    this.#visit = visit
    return () => visit.abort()
  }

  /** Computers come and go while somebody writes. Unless they choose, a new colleague lives on the one in use. */
  meetHosts = (hosts: readonly HostRow[]) => {
    const { host } = this.snapshot()
    const wasAway = !this.#isOnline(host)
    this.#hosts = hosts
    // That it was away is no news any more.
    if (wasAway && this.#isOnline(host)) this.change({ error: '' })
    if (host) return
    const online = hosts.filter((host) => host.online)
    const home = online.find(({ device }) => device === this.ctl.host) ?? online[0]
    if (home) this.change({ host: home.device })
  }

  edit = (changes: Partial<WrittenProfile>) => {
    this.change({ ...changes, error: '' })
    // A folder and knowledge bases say nothing without their computer.
    const { cwd, host, kbIds } = this.snapshot()
    const home = this.target.kind === 'create' && (cwd || kbIds.size > 0) && { host }
    this.#written = { ...this.#written, ...home, ...changes }
    if (this.#attempt) this.#attempt = { ...this.#attempt, isOutdated: true }
    this.#keep()
  }

  #keep() {
    const attempt = this.#attempt && { attempt: JSON.stringify(this.#attempt) }
    this.#kept = { ...writtenOver(textsOf(this.#written), this.#storedTexts, this.#sent), ...attempt }
    hostDrafts.keep(this.#place, this.#kept)
  }

  /** What there is to be replaced. */
  get #storedTexts() {
    const { colleague } = this.snapshot()
    return colleague ? textsOf(profileOf(colleague)) : {}
  }

  #isKept = () => hostDrafts.get(this.#place) === this.#kept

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

  giveUp = () => {
    this.#attempt = undefined
    hostDrafts.drop(this.#place)
  }

  /** Whether all of it is stored, or only some; nothing when none is. */
  save = async (): Promise<'all' | 'some' | undefined> => {
    const view = this.snapshot()
    const isHomeless = this.target.kind === 'create' && !view.colleague && !this.#isOnline(view.host)
    // A persona that is on its way is to be saved, too.
    if (view.isSaving || view.isDrafting || isHomeless) return undefined
    const place = this.#place
    leaving.add(place)
    this.change({ isSaving: true, error: '' })
    try {
      this.#validProfile()
      if (await this.#isMadeAlready()) return undefined
      await this.#takeNews()
      const profile = this.#validProfile()
      const { usesKnowledge, kbIds: chosen } = this.snapshot()
      const kbIds = usesKnowledge ? [...chosen] : []
      const stored = await this.#store(profile, kbIds)
      const attached = new Set(stored.kbIds)
      if (attached.size === kbIds.length && kbIds.every((id) => attached.has(id))) return 'all'
      this.#written = { usesKnowledge, kbIds: chosen }
      this.fail(tr('知识库挂载没有存上——中继或那台电脑版本过旧，更新后再保存一次'))
      return 'some'
    } catch (error) {
      this.fail(this.#explain(error, this.snapshot().host))
      return undefined
    } finally {
      leaving.delete(place)
      this.change({ isSaving: false })
    }
  }

  #validProfile() {
    const { value, error } = validateColleagueProfile(this.snapshot())
    if (!value) throw new Error(error)
    return value
  }

  /**
   * Whoever an earlier try has made is changed from now on. If they live on another computer than the one that is chosen
   * now, the user says whether there shall be two.
   */
  async #isMadeAlready() {
    const { colleague, host } = this.snapshot()
    if (colleague || !this.#attempt) return false
    const made = resultOf(this.#attempt, await this.#freshRows(), this.#sessionId)
    if (!made) return false
    if (this.#sessionId || made.hostId === host) {
      this.#forgetDraft()
      this.change({ colleague: made, host: made.hostId })
      this.#keep()
      return false
    }
    const message = fillPlaceholders(
      tr('「{name}」已经在「{host}」上创建好了。要在「{other}」上再创建一位吗？'),
      {
        name: made.name,
        host: hostDisplayName(this.#hosts, made.hostId, tr),
        other: hostDisplayName(this.#hosts, host, tr),
      },
    )
    const { signal: until } = this.#visit
    const isWanted = await this.confirm({ message, confirmText: tr('再创建一位'), until })
    if (until.aborted) this.fail(message)
    return !isWanted
  }

  /** What was left alone here is sent as it is by now. A persona of another device is read before it is replaced. */
  async #takeNews() {
    const { colleague } = this.snapshot()
    if (!colleague) return
    const { errored, rows } = await this.#freshRoster()
    const now = rows.find(({ id }) => id === colleague.id)
    if (!now || errored) return
    const { kbIds, persona } = this.#written
    const read = [colleague.persona ?? '', persona, this.#sent.persona]
    const isPersonaNewer = persona !== undefined && !read.includes(now.persona ?? '')
    if (kbIds) this.#written = { ...this.#written, kbIds: chosenOver(now.kbIds, colleague.kbIds, kbIds) }
    this.change({ colleague: now, ...profileOf(now), ...this.#written, isPersonaNewer })
    if (!isPersonaNewer) return
    if (this.#isKept()) this.#keep()
    throw new Error(changedElsewhere)
  }

  async #store(profile: ColleagueProfile, kbIds: readonly string[]) {
    const { colleague, host } = this.snapshot()
    if (!colleague) {
      this.#attempt = attemptOn(this.#sessionId ? [] : await this.#freshRows(), host, profile.name)
      if (this.#isKept()) this.#keep()
    }
    this.#sent = colleague ? textsOf(profile) : {}
    const reply = await this.#ask(host, ...this.#request(profile, kbIds)).catch((error: unknown) => {
      if (!isUnconfirmed(error)) this.#attempt = undefined
      if (this.#isKept()) this.#keep()
      throw error
    })
    const saved = isRecord(reply) && isRecord(reply.colleague) ? reply.colleague : {}
    const stored = normalizeColleague({ ...profile, ...saved, hostId: host })
    this.#forgetDraft()
    this.#written = {}
    if (stored.id) this.change({ colleague: stored })
    return stored
  }

  /** Leaves what another opening of the editor has put in its place. */
  #forgetDraft() {
    this.#attempt = undefined
    if (this.#isKept()) hostDrafts.drop(this.#place)
  }

  async #freshRoster() {
    await this.roster.refreshColleagueList()
    if (!this.#signIn.isCurrent()) throw new Error('设备连接已变化，请重试。')
    return this.roster.snapshot()
  }

  async #freshRows() {
    const { errored, rows } = await this.#freshRoster()
    if (errored) throw new Error('暂时读不到名册')
    return rows
  }

  get #sessionId() {
    return this.target.kind === 'promote' ? this.target.sessionId : undefined
  }

  #isOnline = (host: string) => this.#hosts.some(({ device, online }) => online && device === host)

  #ask = (host: string, method: string, params: object) =>
    computerOf(this.ctl, host, 'code').command(method, params)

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
    // What somebody has written themselves and not saved exists nowhere else.
    const { persona: own = '' } = this.#written
    const isOwn = !isBlank(own) && own !== this.#drafted
    if (isOwn && !(await this.#mayReplacePersona())) return
    this.change({ isDrafting: true, error: '' })
    const asked = { name: profile.value.name, title: profile.value.title }
    const drafted = (await ensureAiConsent()) && (await this.#askForPersona(host, asked))
    this.change({ isDrafting: false })
    if (!this.isOpen || !drafted) return
    const { persona, error } = drafted
    if (error) this.fail(error)
    // What was written meanwhile is worth more.
    else if (this.snapshot().persona === before) {
      this.#drafted = persona
      this.edit({ persona })
    }
  }

  #mayReplacePersona() {
    const message = fillPlaceholders(tr('覆盖「{name}」？'), { name: tr('人设') })
    return this.confirm({ message, confirmText: tr('覆盖'), until: this.#visit.signal })
  }

  async #askForPersona(
    own: string,
    params: { name: string; title: string },
  ): Promise<{ persona?: string; error?: string }> {
    let tooOld = ''
    for (const host of [own, ...this.#personaFallbackHosts(own)]) {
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

  #personaFallbackHosts(own: string): string[] {
    if (isCloudHostId(own)) return []
    const others = this.#hosts.filter(({ device, online }) => online && device !== own)
    const able = others.filter(({ version }) => hostWritesPersonas(version))
    const silent = others.filter(({ version }) => !version)
    return [...able, ...silent].slice(0, mostFallbacks).map(({ device }) => device)
  }
}
