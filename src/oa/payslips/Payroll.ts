import { tr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { isPassing } from '#shared/isUncertain.ts'
import type { OaPerson } from '#shared/office/members.ts'
import { filledText, finiteNumber, readRows } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { calmly } from '#shared/sync/calmly.ts'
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

/** Of the relay, to one request; nothing if it wasn't done. */
type Answer = Record<string, unknown> | undefined

/** A notice has no room for all names of a large firm. */
const mostNamed = 8

/** The one that has changed something last. */
const lastAtWork = new WeakMap<Organisation, Payroll>()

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
    return onPaper(this.organisation, ['org', 'payslip'], calmly(systemClock, this.reload))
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

  /** Sends payslips of the batch that the user saw to those whom they are about: one row's, or all that are certain. */
  push = async (batch: OaPayslipBatch, row?: OaPayslipRow) => {
    const { rows } = this.snapshot()
    const certain = certainRows(rows, this.organisation.snapshot().members)
    const meant = row ? [row] : certain.filter((one) => payslipRowState(one) === 'ready')
    const doubtful = row ? [] : rows.filter(({ matched }, at) => matched && !certain[at]!.matched)
    // With "all" the relay would send the doubtful as well, and nobody can bind what belongs to nobody in the roster.
    const isApart = row !== undefined || doubtful.length > 0
    const isSent = ({ id }: OaPayslipRow) => (this.#row(id)?.pushedAt ?? 0) > 0
    const countSent = () => meant.filter(isSent).length
    const outcome = (answers: readonly Answer[]) => {
      const counts = answers.map((answer) => answer && (finiteNumber(answer.pushed) ?? 1))
      const sent = counts.reduce<number>((sum, count = 0) => sum + count, 0)
      const unsent = isApart ? meant.filter((one, at) => !answers[at] && !isSent(one)) : []
      const names = [
        ...[...doubtful, ...unsent].map(({ name }) => name),
        ...answers.flatMap((answer) => readRows(answer?.blocked, filledText)),
      ]
      const count = `${tr('已推送')} ${counted(Math.max(sent, countSent()), tr('人'))}`
      if (names.length === 0) return count
      const shown = names.slice(0, mostNamed).join('、') + (names.length > mostNamed ? '…' : '')
      return `${count} · ${names.length} ${tr('人没推出去')}:${shown}`
    }
    const bodies = isApart ? meant.map(({ id }) => ({ item: id })) : [{ all: true }]
    return this.#change(batch, 'push', bodies, () => countSent() > 0, outcome)
  }

  revoke = (batch: OaPayslipBatch, { id }: OaPayslipRow) => {
    const isRevoked = () => this.#row(id)?.pushedAt === 0
    return this.#change(batch, 'revoke', [{ item: id }], isRevoked, () => tr('工资条已撤回'))
  }

  bind = (batch: OaPayslipBatch, { id }: OaPayslipRow, username: string) => {
    const isBound = () => {
      const row = this.#row(id)
      return row?.isBound === true && row.who?.username === username
    }
    return this.#change(batch, 'bind', [{ item: id, username }], isBound)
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

  /**
   * One at a time, and the next only once the list shows what has become of it: with `hasHappened` it was done, though
   * the answer got lost.
   */
  async #change(
    batch: OaPayslipBatch,
    action: string,
    bodies: readonly object[],
    hasHappened: () => boolean,
    outcome?: (answers: readonly Answer[]) => string,
  ) {
    if (this.snapshot().isBusy) return false
    this.change({ isBusy: true })
    lastAtWork.set(this.organisation, this)
    const path = `/app/oa/payslips/${encodeURIComponent(batch.id)}/${action}`
    const answers: Answer[] = []
    let error = ''
    for (const body of bodies) {
      const answer = await this.organisation.ask('POST', path, { body })
      if (!answer) {
        this.change({ isBusy: false })
        return false
      }
      answers.push(answer.ok)
      error = answer.error ?? ''
      // Whoever is refused holds up nobody else.
      if (isPassing(answer)) break
    }
    const trouble = await this.#load()
    this.change({ isBusy: false })
    const isDone = answers.some(Boolean) || (!trouble && hasHappened())
    const told = isDone ? outcome?.(answers) : error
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

/** Whoever comes back while payslips are still leaving sees that, and sends none of them twice. */
export function payrollFor(organisation: Organisation, say: (text: string) => void) {
  const known = lastAtWork.get(organisation)
  return known?.snapshot().isBusy ? known : new Payroll(organisation, say)
}
