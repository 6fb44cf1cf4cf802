import { fetchRealNameRequirement } from '#account/security/realName.ts'
import { tr } from '#i18n/locale.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import { sameAccount } from '#shared/account/names.ts'
import { realNameRequiredCode } from '#shared/account/realName.ts'
import { definedFields } from '#shared/definedFields.ts'
import { isValidDissolveDays } from '#shared/im/groups.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { filledText, finiteNumber, readRows, textOf } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { writtenDigits } from '#shared/text/numbers.ts'
import { Over } from '#ui/layers/Over.tsx'
import type { Chats } from '../chats/Chats.ts'
import type { KeptForms } from '../keptForms.ts'
import type { MessagingSignIn } from '../MessagingSignIn.ts'
import type { Notice } from '../Notice.ts'
import type { Surroundings } from '../surroundings.ts'
import type { Threads } from '../threads/Threads.ts'
import { dissolveDaysRefusal } from './Group.ts'
import { type ImGroupInfo, readGroupInfo } from './groupRecord.ts'

/** What the user has filled in for a new group. */
export interface GroupForm {
  kind: 'personal' | 'org' | 'temp'
  orgId: string
  /** How long a temporary group lives, as typed. */
  days: string
  title: string
  /** What the list of people is searched for. */
  search: string
}

export interface GroupCreationView extends GroupForm {
  /** The accounts of people and the names of bots. */
  members: ReadonlySet<string>
  /** The ids of AI colleagues. */
  agents: ReadonlySet<string>
  error: string
  isTitleMissing: boolean
  isBusy: boolean
}

interface Parts {
  chats: Pick<Chats, 'lookAgain' | 'refreshConversations' | 'snapshot'>
  forms: KeptForms
  notice: Pick<Notice, 'showImNotice'>
  signIn: Pick<MessagingSignIn, 'ask' | 'ctl' | 'isCurrent' | 'me'>
  surroundings: Pick<Surroundings, 'clock'>
  threads: Pick<Threads, 'catchUp'>
}

const blankForm = { title: '', search: '', members: new Set<string>(), agents: new Set<string>() }
const firstKind = { kind: 'personal', orgId: '', days: '7' } as const

function filledIn(forms: KeptForms) {
  const { agents, members, title } = forms.get('group') ?? {}
  return {
    title: textOf(title),
    members: new Set(readRows(members, filledText)),
    agents: new Set(readRows(agents, filledText)),
  }
}

const toggled = (chosen: ReadonlySet<string>, one: string) =>
  new Set(chosen.has(one) ? [...chosen].filter((other) => other !== one) : [...chosen, one])

const areDaysValid = (typed: string) => isValidDissolveDays(Number(writtenDigits(typed)))

interface GroupRequest {
  title: string
  members: readonly string[]
  agents: readonly string[]
  groupKind: GroupForm['kind']
  orgId: string | undefined
  dissolveDays: number | undefined
}

/** A request that nobody knows the end of: the relay may have made the group. It outlives the app. */
interface UnansweredRequest {
  askedAt: number
  /** Groups that had the name before, as far as the phone knew them. */
  before: readonly string[]
  error: string
}

const unansweredForm = 'group asked'

/** By so much the clocks of the relay and the phone may differ. */
const clockErrorMs = 3_600_000

/** Whether a group of that name can be the one that was asked for: the user's own, new, and with nobody else in it. */
function isAskedFor({ members }: ImGroupInfo, group: GroupRequest, askedAt: number, me: string) {
  const owner = members.find(({ role }) => role === 'owner')
  return (
    owner !== undefined &&
    sameAccount(owner.username, me) &&
    owner.joinedAt > askedAt - clockErrorMs &&
    members.every((one) => one === owner || group.members.some((name) => sameAccount(name, one.username)))
  )
}

/** Makes a new group. What was filled in outlives its sheets, until the group is there. */
export class GroupCreation extends Store<GroupCreationView> {
  readonly sheet = new Over<'kind' | 'members'>()
  /** The user has to prove their name before it goes on. */
  readonly realName = new Over<{ reason: string; next: 'open' | 'retry-create' }>()

  constructor(private readonly parts: Parts) {
    super({
      ...blankForm,
      ...filledIn(parts.forms),
      ...firstKind,
      error: '',
      isTitleMissing: false,
      isBusy: false,
    })
  }

  /** Another window of the app may have filled in more, or made the group. */
  protected override whileHeard() {
    const { forms } = this.parts
    const follow = () => this.takeLoaded(filledIn(forms))
    follow()
    return forms.subscribe(follow)
  }

  /** Opens the first sheet, or asks for the user's real name where the law wants it, if `isWanted` then. */
  startGroupCreation = async (isWanted: () => boolean) => {
    if (this.snapshot().isBusy) return
    this.change({ isBusy: true })
    const { reason, required } = await fetchRealNameRequirement(this.parts.signIn.ctl)
    this.change({ isBusy: false })
    if (!this.parts.signIn.isCurrent() || !isWanted()) return
    if (required) this.realName.open({ reason, next: 'open' })
    else this.openGroupTypeSheet()
  }

  openGroupTypeSheet = () => {
    this.change({ ...firstKind, error: '', isTitleMissing: false })
    this.sheet.open('kind')
  }

  /** What is searched for leaves a complaint as it is. */
  edit = (changes: Partial<GroupForm>) =>
    this.#fill({ ...changes, ...(changes.search === undefined && { error: '', isTitleMissing: false }) })

  toggleMember = (username: string) => this.#choose({ members: toggled(this.snapshot().members, username) })

  toggleAgent = (id: string) => this.#choose({ agents: toggled(this.snapshot().agents, id) })

  /** Somebody is in it now, or somebody else than the relay refused; a missing name stays missing. */
  #choose(changes: Pick<GroupCreationView, 'agents'> | Pick<GroupCreationView, 'members'>) {
    this.#fill({ ...changes, ...(!this.snapshot().isTitleMissing && { error: '' }) })
  }

  #fill(changes: Partial<GroupCreationView>) {
    this.change(changes)
    const { agents, members, title } = this.snapshot()
    this.parts.forms.keep('group', { title, members: [...members], agents: [...agents] })
  }

  /** Days that can't be are put right where they are typed. */
  next = () => {
    const { days, kind } = this.snapshot()
    if (kind === 'temp' && !areDaysValid(days)) return this.change({ error: dissolveDaysRefusal() })
    this.change({ error: '', isTitleMissing: false })
    this.sheet.open('members')
  }

  /** The answer is the new group, unless the user has closed the sheet meanwhile. */
  createGroupChat = async (): Promise<string | undefined> => {
    const { agents, days, isBusy, kind, members, orgId } = this.snapshot()
    const title = this.snapshot().title.trim()
    const isMissing = members.size + agents.size === 0
    if (isBusy) return undefined
    if (!title) this.change({ error: tr('请设置群名'), isTitleMissing: true })
    else if (isMissing) this.change({ error: tr('至少选一位成员或 AI 同事') })
    else if (kind === 'temp' && !areDaysValid(days)) this.change({ error: dissolveDaysRefusal() })
    else if (kind === 'org' && !orgId) this.change({ error: tr('请选择这个群属于哪家企业') })
    else
      return this.#create({
        title,
        members: [...members],
        agents: [...agents],
        groupKind: kind,
        orgId: kind === 'org' ? orgId : undefined,
        dissolveDays: kind === 'temp' ? Number(writtenDigits(days)) : undefined,
      })
    return undefined
  }

  async #create(group: GroupRequest) {
    const { chats, notice, threads } = this.parts
    const opened = this.sheet.snapshot()
    this.change({ isBusy: true, error: '' })
    const reply = (await this.#answerToLast(group)) ?? (await this.#ask(group))
    this.change({ isBusy: false })
    if (!reply) return undefined
    const isAwaited = this.sheet.snapshot() === opened
    if (!reply.ok) {
      const { code, error: reason } = reply
      if (code === realNameRequiredCode && isAwaited) this.realName.open({ reason, next: 'retry-create' })
      else if (!this.sheet.snapshot().now) notice.showImNotice(reason)
      else this.change({ error: reason })
      return undefined
    }
    this.#fill(blankForm)
    this.sheet.clear()
    await chats.refreshConversations()
    const conv = filledText(reply.ok.conv)
    if (conv) void threads.catchUp(conv)
    return isAwaited ? conv : undefined
  }

  async #ask(group: GroupRequest) {
    const { chats, forms, signIn, surroundings } = this.parts
    const asked = {
      group: JSON.stringify(group),
      askedAt: surroundings.clock.now(),
      before: chats.snapshot().rows.flatMap(({ id, title }) => (title === group.title ? id : [])),
    }
    forms.keep(unansweredForm, asked)
    const reply = await signIn.ask('POST', '/app/im/groups', { body: definedFields(group) })
    if (reply?.error !== undefined && isUncertain(reply)) {
      forms.keep(unansweredForm, { ...asked, error: reply.error })
      return (await this.#answerToLast(group, chats.lookAgain)) ?? reply
    }
    if (reply) forms.drop(unansweredForm)
    return reply
  }

  #unanswered(group: GroupRequest): UnansweredRequest | undefined {
    const { askedAt, before, error, group: asked } = this.parts.forms.get(unansweredForm) ?? {}
    if (asked !== JSON.stringify(group)) return undefined
    return {
      askedAt: finiteNumber(askedAt) ?? 0,
      before: readRows(before, filledText),
      error: filledText(error) ?? tr('操作失败'),
    }
  }

  /** It may have been made though the answer got lost, and mustn't be made twice: it is looked for. */
  async #answerToLast(
    group: GroupRequest,
    listChats = this.parts.chats.refreshConversations,
  ): Promise<Answer | undefined> {
    const { forms, signIn } = this.parts
    const last = this.#unanswered(group)
    if (!last) return undefined
    const { askedAt, before, error } = last
    const rows = await listChats()
    if (!rows) return { error }
    for (const { id, kind, title } of rows) {
      if (kind !== 'group' || title !== group.title || before.includes(id)) continue
      const reply = await signIn.ask('GET', `/app/im/groups/${encodeURIComponent(id)}`)
      if (!reply || isUncertain(reply)) return { error }
      const info = readGroupInfo(reply.ok, id)
      if (!info || !isAskedFor(info, group, askedAt, signIn.me)) continue
      forms.drop(unansweredForm)
      return { ok: { conv: id } }
    }
    return undefined
  }

  /** Goes on where the user was stopped; the answer is the new group, when it came to that. */
  realNameVerified = async () => {
    const { now } = this.realName.snapshot()
    this.realName.clear()
    this.parts.notice.showImNotice(tr('实名认证已完成'))
    if (now?.what.next === 'retry-create') return this.createGroupChat()
    this.openGroupTypeSheet()
    return undefined
  }
}
