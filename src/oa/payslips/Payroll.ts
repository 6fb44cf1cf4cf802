import { tr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import type { OaPerson } from '#shared/office/members.ts'
import { filledText, finiteNumber, readRows } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { counted } from '#shared/text/translate.ts'
import type { Organisation } from '../Organisation.ts'
import { onPaper } from '../papers/onPaper.ts'
import { currentMonthKey } from '../phoneTimes.ts'
import { certainRows } from './certainRows.ts'
import {
  type OaMyPayslip,
  type OaPayslipBatch,
  type OaPayslipRow,
  payslipRowState,
  readBatch,
  readMyPayslip,
  readPayslipPeople,
  readPayslipRow,
} from './payslip.ts'

interface PayrollView {
  mine: readonly OaMyPayslip[]
  hasLoadedMine: boolean
  isLoadingMine: boolean
  /** Of the last load; what was there before stays. */
  mineError: string
  /** The user sees everybody's. */
  isManager: boolean
  month: string
  months: readonly string[]
  batch?: OaPayslipBatch | undefined
  rows: readonly OaPayslipRow[]
  /** Members who can't be matched for want of a real name. */
  nameless: readonly OaPerson[]
  /** Something is being pushed, revoked, bound or granted. */
  isBusy: boolean
}

/** A notice has no room for all names of a large firm. */
const mostNamed = 8

/** The user's payslips, and for those who may the whole month of an organisation. */
export class Payroll extends Store<PayrollView> {
  /** The month that was asked for last; the relay chooses the first. */
  #wanted: string | undefined
  #turn = 0
  #mineTurn = 0

  constructor(
    private readonly organisation: Organisation,
    private readonly say: (text: string) => void,
  ) {
    const month = currentMonthKey(systemClock.now())
    const lists = { mine: [], months: [], rows: [], nameless: [] }
    const untouched = { hasLoadedMine: false, isLoadingMine: false, mineError: '' }
    super({ ...lists, ...untouched, isManager: false, month, isBusy: false })
  }

  protected override whileHeard() {
    void this.reload()
    // Who may see the salaries, and whose they are, changes with the people.
    return onPaper(this.organisation, ['org', 'payslip'], () => void this.reload())
  }

  reload = async () => {
    const [trouble] = await Promise.all([this.#load(), this.#loadMine()])
    // What is wrong with the user’s own payslips stands beside them.
    if (trouble && !this.isLeft && !this.snapshot().mineError) this.say(trouble)
  }

  choose = async (month: string) => {
    this.#wanted = month
    await this.#show()
  }

  /** Sends payslips of the batch that the user saw to those whom they are about: one row's, or all that are matched. */
  push = async (batch: OaPayslipBatch, row?: OaPayslipRow) => {
    const doubtful = row ? [] : this.#doubtfulNames()
    if (doubtful.length > 0) {
      const names = doubtful.slice(0, mostNamed).join('、')
      const rest = doubtful.length > mostNamed ? '…' : ''
      this.say(`${tr('一条也没推送,这些同名的要先绑定')}:${names}${rest}`)
      return false
    }
    const meant = row ? [row] : this.snapshot().rows.filter((one) => payslipRowState(one) === 'ready')
    const countSent = () => meant.filter(({ id }) => (this.#row(id)?.pushedAt ?? 0) > 0).length
    const outcome = ({ blocked, pushed }: Record<string, unknown>) => {
      const names = readRows(blocked, filledText)
      const count = `${tr('已推送')} ${counted(Math.max(finiteNumber(pushed) ?? 1, countSent()), tr('人'))}`
      const rest = names.length > 0 && `${names.length} ${tr('人没推出去')}:${names.join('、')}`
      return [count, rest].filter(Boolean).join(' · ')
    }
    const body = row ? { item: row.id } : { all: true }
    return this.#change(batch, 'push', body, () => countSent() > 0, outcome)
  }

  revoke = (batch: OaPayslipBatch, { id }: OaPayslipRow) => {
    const isRevoked = () => this.#row(id)?.pushedAt === 0
    return this.#change(batch, 'revoke', { item: id }, isRevoked, () => tr('工资条已撤回'))
  }

  bind = (batch: OaPayslipBatch, { id }: OaPayslipRow, username: string) => {
    const isBound = () => {
      const row = this.#row(id)
      return row?.isBound === true && row.who?.username === username
    }
    return this.#change(batch, 'bind', { item: id, username }, isBound)
  }

  /** Whether somebody may handle the salaries. */
  grant = async (username: string, on: boolean) => {
    if (this.snapshot().isBusy) return
    const { ask, path, reloadRole } = this.organisation
    this.change({ isBusy: true })
    const answer = await ask('POST', `${path}/payroll-admin`, { body: { username, on } })
    if (answer) {
      await reloadRole()
      const member = this.organisation.snapshot().members.find((one) => one.username === username)
      this.say(answer.ok || member?.payroll === on ? tr(on ? '已授予' : '已收回') : answer.error)
    }
    this.change({ isBusy: false })
  }

  #row = (id: string) => this.snapshot().rows.find((row) => row.id === id)

  /** Of rows that the relay would send with all others, though it isn't certain whose they are. */
  #doubtfulNames() {
    const { rows } = this.snapshot()
    const certain = certainRows(rows, this.organisation.snapshot().members)
    return [
      ...new Set(rows.flatMap(({ matched, name }, at) => (matched && !certain[at]!.matched ? name : []))),
    ]
  }

  /**
   * One at a time, and the next only once the list shows what has become of it: with `hasHappened` it was done, though
   * the answer got lost.
   */
  async #change(
    batch: OaPayslipBatch,
    action: string,
    body: object,
    hasHappened: () => boolean,
    outcome?: (answer: Record<string, unknown>) => string,
  ) {
    if (this.snapshot().isBusy) return false
    this.change({ isBusy: true })
    const path = `/app/oa/payslips/${encodeURIComponent(batch.id)}/${action}`
    const answer = await this.organisation.ask('POST', path, { body })
    const trouble = answer && (await this.#load())
    this.change({ isBusy: false })
    if (!answer) return false
    const isDone = answer.ok !== undefined || (!trouble && hasHappened())
    const told = isDone ? outcome?.(answer.ok ?? {}) : answer.error
    // Over another month it would seem to be about that one.
    const isShown = this.snapshot().month === batch.month
    if (told) this.say(isShown ? told : `${batch.month} · ${told}`)
    return isDone
  }

  async #loadMine() {
    const turn = ++this.#mineTurn
    this.change({ isLoadingMine: true })
    const answer = await this.organisation.ask('GET', '/app/oa/payslips/mine')
    if (!answer || turn !== this.#mineTurn) return
    this.change({
      hasLoadedMine: true,
      isLoadingMine: false,
      mineError: answer.error ?? '',
      ...(answer.ok && { mine: readRows(answer.ok.payslips, readMyPayslip) }),
    })
  }

  async #show() {
    const trouble = await this.#load()
    if (trouble && !this.isLeft) this.say(trouble)
  }

  /** Answers with why the month can’t be shown. */
  async #load() {
    const turn = ++this.#turn
    const asked = this.#wanted
    const { ask, path } = this.organisation
    const query = asked ? `?${new URLSearchParams({ month: asked })}` : ''
    const answer = await ask('GET', `${path}/payslips${query}`)
    if (!answer || turn !== this.#turn) return
    if (!answer.ok) {
      const isStranger = answer.status === 403 || /权限|403/.test(answer.error)
      // What is shown is still the month before.
      if (this.snapshot().isManager) this.#wanted = this.snapshot().month
      return isStranger ? this.#forget() : answer.error
    }
    const { items, months, noRealName } = answer.ok
    const batch = readBatch(answer.ok.batch)
    const month = asked ?? (batch?.month || this.snapshot().month)
    this.#wanted = month
    this.change({
      isManager: true,
      month,
      months: readRows(months, filledText),
      batch,
      rows: readRows(items, readPayslipRow),
      nameless: readPayslipPeople(noRealName),
    })
  }

  /** Whoever has lost the right sees no salaries of others any more. */
  #forget() {
    this.change({ isManager: false, batch: undefined, rows: [], nameless: [], months: [] })
  }
}
