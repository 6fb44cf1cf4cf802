import { tr } from '#i18n/locale.ts'
import type { PlatformPosition } from '#platform/plugins/geolocation.ts'
import type { Refusal } from '#relay/http/askRelay.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { filledText, idOf, isRecord, readRows } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { withoutDirectionMarks } from '#shared/text/directionMarks.ts'
import { errorMessageOf } from '#ui/texts/share.ts'
import type { Organisation } from '../../Organisation.ts'
import { activePeople } from '../../people/memberRules.ts'
import { NextDayGraceError } from '../rules/nextDayGrace.ts'
import { toldApart } from '../rules/toldApart.ts'
import {
  type AttendanceForm,
  defaultGroupOf,
  memberIdsOf,
  mostPeople,
  type OpenEditor,
  peopleMoving,
  rosterOver,
  startForm,
  targetGroup,
} from './attendanceForm.ts'
import {
  type AttendanceRequest,
  groupPath,
  groupRequest,
  readOfficeArea,
  settingsRequest,
} from './attendanceRequests.ts'
import {
  type AttendanceGroupsReply,
  type OaAttendanceGroup,
  readAttendanceGroups,
  readSpecialDay,
  type SpecialDay,
} from './groupRecords.ts'
import { monthsBefore, regularsOf } from './punchHistory.ts'

/** Somebody who has clocked in today already, by other rules than the new ones. */
interface StartedMember {
  memberId: string
  name: string
}

interface EditingView {
  form: AttendanceForm
  busy: boolean
  /** The fields that are just being filled in by themselves, which saving waits for. */
  awaited?: readonly (keyof AttendanceForm)[] | undefined
  error: string
  /** Nobody knows whether a save has happened: the next one looks first. */
  isUnconfirmed: boolean
  /** What came of looking who clocks in at all. */
  history: string
  /** Saved; the user has yet to say by which rules the day of these people counts. */
  started?: readonly StartedMember[] | undefined
  specialDays: readonly SpecialDay[]
}

interface Parts {
  organisation: Organisation
  reply: AttendanceGroupsReply
  editor: OpenEditor
  /** Today's working day. */
  day: string
  /** The relay can do with next-day grace. */
  knowsGrace: boolean
}

const nextDayGraceErrorText = () =>
  tr(
    '请配置1–10个有效档位：下班时间不能重复，越晚下班不能越早到岗，最晚到岗须在上班至下班时间之间（不含下班）。',
  )

const unconfirmedText = (error: string) => `${error} · ${tr('结果未确认，请重试。')}`

function readStarted(value: unknown): StartedMember | undefined {
  const memberId = isRecord(value) && idOf(value.memberId)
  return isRecord(value) && memberId ? { memberId, name: filledText(value.name) ?? memberId } : undefined
}

/** One opened editor of attendance settings. */
export class AttendanceEditing extends Store<EditingView> {
  /** What the form began with. */
  #baseline: AttendanceForm
  #isExemptTouched = false
  /** The one that is changed. */
  #group: OaAttendanceGroup | undefined
  /** Of a new one, once it is made. */
  #madeId: string | undefined
  /** The name of a new group that was sent, and may be there though no answer came. */
  #lostName: string | undefined
  #reply: AttendanceGroupsReply
  /** Why the form couldn't be saved as it was at the last try. */
  #fault = ''

  constructor(private readonly parts: Parts) {
    const { day, editor, organisation, reply } = parts
    const form = startForm(editor, reply, organisation.snapshot().members, day)
    super({ form, busy: false, error: '', isUnconfirmed: false, history: '', specialDays: [] })
    this.#baseline = form
    this.#group = editor.group
    this.#reply = reply
  }

  get isDirty() {
    return this.#isExemptTouched || JSON.stringify(this.snapshot().form) !== JSON.stringify(this.#baseline)
  }

  get #members() {
    return this.parts.organisation.snapshot().members
  }

  edit = (changes: Partial<AttendanceForm>) => {
    if ('exempt' in changes) this.#isExemptTouched = true
    const { awaited, form } = this.snapshot()
    const isFilledIn = awaited?.some((field) => field in changes)
    this.change({ form: { ...form, ...changes }, ...(isFilledIn && { awaited: undefined }) })
    const { error } = this.snapshot()
    if (error && error === this.#fault && this.#request() !== error) this.fail('')
  }

  fail = (error: string) => this.change({ error })

  /** Fills in where the phone is. */
  locate = (find: () => Promise<PlatformPosition>) =>
    this.#whileAwaited(['lat', 'lng'], async (isAwaited) => {
      this.fail('')
      try {
        const { coords } = await find()
        if (isAwaited()) this.edit({ lat: coords.latitude.toFixed(6), lng: coords.longitude.toFixed(6) })
      } catch (error) {
        if (isAwaited()) this.fail(errorMessageOf(error) || tr('定位失败 —— 检查定位权限'))
      }
    })

  /** Loads what the form shows besides. */
  async begin() {
    const { editor, reply } = this.parts
    if (editor.kind === 'holidays') await this.#loadSpecialDays()
    if (editor.kind !== 'roster') return
    if (reply.settings.statsSince) await this.#catchUp()
    else await this.#whileAwaited(['people'], (isAwaited) => this.#preselect(isAwaited))
  }

  /** Whether it is saved, so that the editor may close. `agree` is asked before people leave another group. */
  async save(agree: (names: string) => Promise<boolean>): Promise<boolean> {
    const { editor } = this.parts
    if (!this.#maySave()) return false
    const isShared = editor.kind === 'members' || editor.kind === 'roster' || editor.kind === 'reminders'
    if (isShared || this.snapshot().isUnconfirmed) {
      this.change({ busy: true, error: '' })
      const isCurrent = await this.#catchUp()
      this.change({ busy: false })
      if (!isCurrent) return false
    }
    const request = this.#request()
    if (typeof request === 'string') {
      this.#fault = request
      this.fail(request)
      return false
    }
    const { form } = this.snapshot()
    const isPlacing = editor.kind === 'group' || editor.kind === 'members'
    const target = editor.kind === 'members' ? targetGroup(form, this.#reply) : this.#group?.id
    const reply = { ...this.#reply, members: toldApart(this.#reply.members) }
    const moving = isPlacing ? peopleMoving(form.people, target, reply) : []
    const names = moving.map(({ realName, username }) => realName || username).join('、')
    if (names && !(await agree(names))) return false
    return this.#maySave() && this.#send(request)
  }

  /** Deletes the group, or the special day in the form. */
  async remove(): Promise<boolean> {
    const { group } = this.parts.editor
    if (!this.#maySave()) return false
    if (group) return this.#send({ method: 'DELETE', path: groupPath(group) })
    return this.#send({
      method: 'POST',
      path: '/special-days',
      body: { remove: [this.snapshot().form.day] },
    })
  }

  /** Lets the new rules count today for those who have clocked in already. */
  async recalculate(): Promise<boolean> {
    const { form, started = [] } = this.snapshot()
    if (!this.#maySave()) return false
    const targets = new Set(started.map((member) => this.#groupOf(member)))
    this.change({ busy: true, error: '' })
    for (const group of targets) {
      const memberIds = started.flatMap((member) => (this.#groupOf(member) === group ? member.memberId : []))
      const exempt = this.#isExemptTouched && { exempt: form.exempt }
      const body = { group, memberIds, applyToday: true, ...exempt }
      const answer = await this.#ask('POST', '/members', body)
      if (answer?.ok) continue
      if (answer) this.#refused(answer)
      this.change({ busy: false })
      return false
    }
    this.change({ busy: false })
    return true
  }

  #maySave() {
    const { awaited, busy } = this.snapshot()
    return !busy && !awaited
  }

  /** `work` fills in these fields, unless somebody does so first. */
  async #whileAwaited(
    awaited: readonly (keyof AttendanceForm)[],
    work: (isAwaited: () => boolean) => Promise<void>,
  ) {
    const isAwaited = () => this.snapshot().awaited === awaited
    this.change({ awaited })
    await work(isAwaited)
    if (isAwaited()) this.change({ awaited: undefined })
  }

  #ask(method: string, path: string, body?: object) {
    const { organisation } = this.parts
    return organisation.ask(method, `${organisation.path}/attendance${path}`, { body })
  }

  /** What saving asks for, or why the form can't be saved. */
  #request(): AttendanceRequest | string {
    const { editor } = this.parts
    const { form } = this.snapshot()
    const { day, digestTo, holiday, note, people, remindEmployees } = form
    const exempt = this.#isExemptTouched && { exempt: form.exempt }
    switch (editor.kind) {
      case 'group':
        return this.#groupRequest()
      case 'members': {
        const group = targetGroup(form, this.#reply)
        if (!group) return tr('所选人员不在同一考勤组，请选择考勤组')
        return { method: 'POST', path: '/members', body: { usernames: people, group, ...exempt } }
      }
      case 'roster': {
        const exemptMemberIds = memberIdsOf(people, this.#members)
        return { method: 'POST', path: '/roster', body: { exemptMemberIds, remindEmployees, digestTo } }
      }
      case 'holidays':
        return { method: 'POST', path: '/special-days', body: { set: [{ day, kind: holiday, note }] } }
      default: {
        const geo = readOfficeArea(form)
        if (geo === undefined) return tr('定位无效，请重试')
        return settingsRequest(form, geo, editor, this.#reply.settings)
      }
    }
  }

  #groupRequest(): AttendanceRequest | string {
    const { form } = this.snapshot()
    const group = this.#group
    // Everybody is in the default group, and nobody is chosen for it.
    const isCrowded = !group?.isDefault && form.people.length > mostPeople
    if (!form.name.trim() || form.workdays.length === 0 || isCrowded)
      return tr('请填写组名、工作日，最多选择200人')
    try {
      const { knowsGrace } = this.parts
      return groupRequest(form, { group, reply: this.#reply, members: this.#members, knowsGrace })
    } catch (error) {
      if (error instanceof NextDayGraceError) return nextDayGraceErrorText()
      throw error
    }
  }

  async #send({ body, method, path }: AttendanceRequest): Promise<boolean> {
    // Nothing was changed.
    if (method === 'PATCH' && Object.keys(body ?? {}).length === 0) return true
    this.change({ busy: true, error: '' })
    const answer = await this.#ask(method, path, body)
    this.change({ busy: false })
    if (!answer) return false
    // Browsers follow a request whose line broke with a second one, which finds the group gone.
    if (method === 'DELETE' && answer.status === 404) return true
    if (!answer.ok) {
      const isNew = method === 'POST' && path === '/groups'
      if (isNew && isUncertain(answer))
        this.#lostName = withoutDirectionMarks(this.snapshot().form.name).trim()
      this.#refused(answer)
      return false
    }
    const { alreadyStarted, id } = answer.ok
    this.#madeId = idOf(id)
    const started = method === 'DELETE' ? [] : readRows(alreadyStarted, readStarted)
    if (started.length === 0) return true
    this.change({ started })
    return false
  }

  #refused(answer: Refusal) {
    const error = answer.error || tr('操作未成功，请重试')
    if (isUncertain(answer)) this.change({ isUnconfirmed: true, error: unconfirmedText(error) })
    else this.change({ error })
  }

  /** Where somebody is now that it is saved. */
  #groupOf({ memberId }: StartedMember) {
    const { form } = this.snapshot()
    if (this.parts.editor.kind === 'members') return targetGroup(form, this.#reply)
    const before = this.#reply.members.find((member) => member.memberId === memberId)
    const hasLeft = before?.groupId === this.#group?.id && before && !form.people.includes(before.username)
    return hasLeft ? defaultGroupOf(this.#reply) : (this.#group?.id ?? this.#madeId!)
  }

  /** Takes in what others have saved: where people are by now, and the lists that are replaced as a whole. */
  async #catchUp(): Promise<boolean> {
    const answer = await this.#ask('GET', '/groups')
    const reply = answer?.ok && readAttendanceGroups(answer.ok)
    if (!reply) {
      const error = answer?.error || tr('加载失败')
      if (answer) this.fail(this.snapshot().isUnconfirmed ? unconfirmedText(error) : error)
      return false
    }
    const before = this.#reply
    this.#reply = reply
    // Whatever is there of the last try, what stands in the form now goes over it.
    if (this.snapshot().isUnconfirmed) {
      this.#findGroup(before)
      return true
    }
    // There the people are chosen afresh.
    if (this.parts.editor.kind === 'members') return true
    this.#baseline = rosterOver(this.#baseline, before, reply)
    this.change({ form: rosterOver(this.snapshot().form, before, reply) })
    return true
  }

  /** The group as it is by now; a new one that is there after all is changed from here on. */
  #findGroup(before: AttendanceGroupsReply) {
    const current = this.#group
    const isNew = ({ id }: OaAttendanceGroup) => before.groups.every((group) => group.id !== id)
    const found = this.#reply.groups.find((group) =>
      current ? group.id === current.id : group.name === this.#lostName && isNew(group),
    )
    this.#group = found ?? current
  }

  async #loadSpecialDays() {
    const year = Number(this.parts.day.slice(0, 4))
    // The holidays of the next year are entered before it begins.
    const answers = await Promise.all(
      [year, year + 1].map((asked) => this.#ask('GET', `/special-days?year=${asked}`)),
    )
    this.change({
      specialDays: answers.flatMap((answer) => readRows(answer?.ok?.specialDays, readSpecialDay)),
    })
    const refused = answers.find((answer) => answer && !Array.isArray(answer.ok?.specialDays))
    if (refused) this.fail(refused.error || tr('加载失败'))
  }

  /** Whoever hasn't clocked in for a month is proposed as one who needn't. */
  async #preselect(isAwaited: () => boolean) {
    const { day } = this.parts
    const records: unknown[] = []
    for (const month of monthsBefore(day)) {
      const answer = await this.#ask('GET', `/records?who=all&month=${month}`)
      if (!answer) return
      if (!Array.isArray(answer.ok?.records))
        return this.change({ history: tr('历史记录未加载，未自动推断无需打卡人员。') })
      records.push(...answer.ok.records)
    }
    const regulars = regularsOf(records, day)
    const { form } = this.snapshot()
    if (!isAwaited()) return this.change({ history: tr('历史记录已加载，保留你修改的名单。') })
    // Where nobody has ever clocked in, that says nothing about anybody.
    if (regulars.size === 0) return
    const idle = activePeople(this.#members).flatMap(({ username }) =>
      regulars.has(username) ? [] : username,
    )
    const people = [...new Set([...form.people, ...idle])]
    this.#baseline = { ...this.#baseline, people }
    this.change({
      form: { ...form, people },
      history: tr('过去30天无打卡人员已预选，请核对后保存。'),
    })
  }
}
