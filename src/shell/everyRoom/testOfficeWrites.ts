/*
 * Makes new things in an organisation, and takes in the edits from `officeEdits`. Each entry
 * prepares an organisation and returns a `write` that sends one text and tells whether it went
 * through, and a `there` that asks the relay for the texts it holds. A text that was reported as
 * sent can so be looked for, and one sent twice be counted. `paper` and `attendance` keep what a
 * failed try leaves behind, so the next try can take it into account.
 */
import { expect, vi } from 'vitest'
import { AnnouncementBoard } from '#oa/announcements/AnnouncementBoard.ts'
import { saveApprovalType } from '#oa/approvals/designer/saveApprovalType.ts'
import { toTypeDraft } from '#oa/approvals/designer/typeDraft.ts'
import { OpenApproval } from '#oa/approvals/detail/OpenApproval.ts'
import { Filing } from '#oa/approvals/submit/Filing.ts'
import type { LostFiling } from '#oa/approvals/submit/keptForms.ts'
import { AttendanceEditing } from '#oa/attendance/groups/AttendanceEditing.ts'
import { AttendanceGroups } from '#oa/attendance/groups/AttendanceGroups.ts'
import type { AttendanceForm, EditorKind } from '#oa/attendance/groups/attendanceForm.ts'
import { LeaveQuotas } from '#oa/attendance/statistics/LeaveQuotas.ts'
import { Joining } from '#oa/hub/Joining.ts'
import type { PaperDraft } from '#oa/papers/keptPapers.ts'
import type { Trouble } from '#oa/papers/sendOnce.ts'
import { Payroll } from '#oa/payslips/Payroll.ts'
import { MemberDesk } from '#oa/people/MemberDesk.ts'
import { memberOps } from '#oa/people/memberOps.ts'
import { Recipients } from '#oa/reports/Recipients.ts'
import { ReportDesk } from '#oa/reports/ReportDesk.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import { officeEdits } from './testOfficeEdits.ts'
import { office } from './testOfficeOwner.ts'
import type { Writes } from './testWrites.ts'

/** A form that remembers, as those on the phone do, what it has sent in vain. */
function paper(
  send: (draft: PaperDraft, keep: (lost: PaperDraft['lost']) => void) => Promise<Trouble | undefined>,
  hasTitle = true,
) {
  // This outlives a single call: what one try reports through `keep` is part of the draft of the
  // next, so whoever sends it can recognise the same text again.
  let lost: PaperDraft['lost']
  return async (text: string) => {
    // Where there is no title, it is left empty and the text goes into the body alone.
    const draft = { title: hasTitle ? text : '', body: text, original: { title: '', body: '' }, lost }
    return (await send(draft, (next) => (lost = next))) === undefined
  }
}

/** An editor of attendance settings that is opened anew, once what is there now was read, where it can’t go on. */
function attendance(kind: EditorKind, fill: (text: string) => Partial<AttendanceForm>) {
  // The outer call fixes the kind and how a text fills the form, the next one the organisation,
  // and the last writes a text. The editor in between is shared by all writes to that
  // organisation.
  return async ({ organisation }: Awaited<ReturnType<typeof office>>) => {
    const groups = new AttendanceGroups(organisation)
    let editing: AttendanceEditing | undefined
    return async (text: string) => {
      // An editor is kept after a plain refusal and just filled in again. After an unconfirmed
      // save nobody knows what the relay has, so the settings are read anew.
      if (!editing || editing.snapshot().isUnconfirmed) {
        await groups.reload()
        const reply = groups.snapshot().reply!
        // If a group of that name is there after reading again, the unconfirmed save was carried
        // out after all. Saving once more would make a second one, so this counts as done.
        if (kind === 'group' && reply.groups.some(({ name }) => name === text)) return true
        editing = new AttendanceEditing({
          organisation,
          reply,
          editor: { kind },
          day: '2026-05-04',
          knowsGrace: true,
        })
      }
      editing.edit(fill(text))
      // Whatever the editor asks before saving is answered with yes.
      const isSaved = await editing.save(async () => true)
      // A saved editor holds settings from before the save, so the next text gets a new one.
      if (isSaved) editing = undefined
      return isSaved
    }
  }
}

/** Where one of two is chosen, the texts take turns. */
export function inTurn(...options: readonly [string, string]) {
  // Remembers for each option the text that chose it last, so that a relay's answer, which knows
  // only options, can be turned back into texts.
  const texts = new Map<string, string>()
  return {
    choose(text: string) {
      // Even numbers take the first option and odd ones the second: with staff1 and staff2, '10'
      // chooses staff1 and '11' staff2. Two texts in a row thus make a real change.
      const option = options[Number(text) % 2 === 0 ? 0 : 1]
      texts.set(option, text)
      return option
    },
    // An option that no text has chosen yet is returned as it is.
    textOf: (option: string) => texts.get(option) ?? option,
  }
}

export const officeWrites: Writes = {
  ...officeEdits,
  async 'an announcement'(who) {
    const { list, organisation } = await office(who)
    const board = new AnnouncementBoard(organisation)
    await board.reload()
    return {
      write: paper(board.publish),
      there: () => list('/announcements?offset=0&limit=50', 'announcements.title'),
    }
  },
  async 'another title of an announcement'(who) {
    const { list, organisation } = await office(who)
    const board = new AnnouncementBoard(organisation)
    // There has to be an announcement before its title can be changed. `publish` is handed over
    // without its board, so it must not rely on being called as a method.
    await paper(board.publish)('公告')
    await board.reload()
    // The list was just reloaded and has only this announcement, so the first row is the right
    // one.
    const { id } = board.list.snapshot().rows[0]!
    return {
      write: async (title) => (await board.edit(id, { title, body: title })) === undefined,
      there: () => list('/announcements?offset=0&limit=50', 'announcements.title'),
    }
  },
  async 'a report'(who) {
    const { list, organisation } = await office(who)
    const desk = new ReportDesk(organisation)
    await desk.reload()
    return {
      write: paper((draft, keep) => desk.submit(draft, [], keep)),
      there: () => list('/reports?kind=&offset=0&limit=50', 'reports.title'),
    }
  },
  async 'a department'(who) {
    const { list, organisation, path } = await office(who)
    const desk = new MemberDesk(organisation, () => {})
    return {
      async write(text) {
        // Success is told by the second callback and not by a result, so this stays false when the
        // operation ends without it.
        let isDone = false
        await desk.runMemberOp(memberOps(path).createDepartment(text), () => (isDone = true))
        return isDone
      },
      there: () => list('', 'departments.name'),
    }
  },
  async 'a group of attendance'(who) {
    const at = await office(who)
    return {
      write: await attendance('group', (name) => ({ name }))(at),
      there: () => at.list('/attendance/groups', 'groups.name'),
    }
  },
  async 'a holiday'(who) {
    const at = await office(who)
    // The day stays the same and only the note differs, so later texts are about the same holiday.
    return {
      write: await attendance('holidays', (text) => ({ day: '2026-05-05', note: text }))(at),
      there: () => at.list('/attendance/special-days?year=2026', 'specialDays.note'),
    }
  },
  async 'the leave that somebody has'(who) {
    const { list, organisation } = await office(who)
    const quotas = new LeaveQuotas(organisation, true)
    return {
      // The text has to be a number, which becomes the hours of 调休 that staff1 has.
      write: async (text) => (await quotas.set('staff1', '调休', Number(text))) === undefined,
      there: () => list('/leave-quota?unit=hours&who=all&scope=current', 'quotas.totalHours'),
    }
  },
  async 'whose a payslip is'(who) {
    const { list, organisation } = await office(who)
    // The payslips of that month must exist before it is chosen, or there would be no row to bind.
    who.control({ action: 'payroll', org: organisation.id, month: '2026-05' })
    const payroll = new Payroll(organisation, () => {})
    await payroll.choose('2026-05')
    const { batch, rows } = payroll.snapshot()
    const turns = inTurn('staff1', 'staff2')
    return {
      write: (text) => payroll.bind(batch!, rows[0]!, turns.choose(text)),
      // Only the first payslip is looked at, because that is the one being bound. Its username is
      // turned back into the text that chose it.
      there: async () =>
        (await list('/payslips?month=2026-05', 'items.who.username')).slice(0, 1).map(turns.textOf),
    }
  },
  async 'who gets the reports'(who) {
    const { list, organisation } = await office(who)
    const recipients = new Recipients(organisation)
    const turns = inTurn('staff1', 'staff2')
    return {
      async write(text) {
        recipients.choose([turns.choose(text)])
        // Choosing gives no promise to wait for. The expectation throws while the choice is being
        // saved, which makes `waitFor` try again until it is finished.
        await vi.waitFor(() => expect(recipients.snapshot().isSaving).toBe(false))
        return recipients.snapshot().saveError === ''
      },
      there: async () => (await list('/report-prefs', 'to.username')).map(turns.textOf),
    }
  },
  async 'an organisation'({ ctl, told }) {
    const joining = new Joining(signedInTo(ctl))
    return {
      write: async (text) => (await joining.create(text)) === undefined,
      there: () => told('/app/oa/orgs', 'orgs.name'),
    }
  },
  async 'a request for approval'(who) {
    const { organisation, told } = await office(who)
    const type = `${organisation.id}-seal`
    let lost: LostFiling | undefined
    // The filing reports what it lost through `keep`, and the same filing is used for all texts,
    // so it can carry on from a failed try.
    const filing = new Filing({ organisation, type, lost, keep: (next) => (lost = next) })
    return {
      write: async (paper) => (await filing.send({ form: { paper }, approvers: ['staff1'] })) === undefined,
      async there() {
        const filed = `/app/oa/approvals?org=${organisation.id}&box=mine&type=${type}&offset=0&limit=50`
        // The list gives only ids, so each approval is asked for its paper, and the separate
        // answers are joined into one list.
        const ids = await told(filed, 'approvals.id')
        return (await Promise.all(ids.map((id) => told(`/app/oa/approvals/${id}`, 'form.paper')))).flat()
      },
    }
  },
  async 'a word about an approval'(who) {
    const { organisation, told } = await office(who)
    const body = {
      org: organisation.id,
      type: `${organisation.id}-seal`,
      form: { paper: '合同' },
      approvers: ['staff1'],
    }
    // The approval is filed by a direct request, since only the comment on it is what gets tried
    // here.
    const id = String((await organisation.ask('POST', '/app/oa/approvals', { body }))?.ok?.id)
    const approval = new OpenApproval(organisation, id)
    await approval.refresh()
    const { signal } = new AbortController()
    return {
      async write(text) {
        // The comment is put into the field before it is sent, so `typed` can tell whether it is
        // still there after a failure.
        approval.write({ comment: text })
        return (await approval.act({ kind: 'comment', body: text }, signal))?.ok !== undefined
      },
      typed: () => approval.snapshot().comment,
      there: () => told(`/app/oa/approvals/${id}`, 'comments.body'),
    }
  },
  async 'a word about a report'(who) {
    const { organisation, path, told } = await office(who)
    const desk = new ReportDesk(organisation)
    // A report is submitted and the list reloaded first, so that there is a row to open and
    // comment on.
    await paper((draft, keep) => desk.submit(draft, [], keep))('周报')
    await desk.reload()
    desk.open(desk.list.snapshot().rows[0]!)
    const report = desk.pages.snapshot().open[0]!
    return {
      write: paper(report.comment, false),
      there: () => told(`${path}/reports/${report.id}/comments?offset=0&limit=50`, 'comments.body'),
    }
  },
  async 'a kind of approval'(who) {
    const { list, organisation } = await office(who)
    // One step with an approver is filled in beforehand, so a text has to supply only the name.
    // `as const` keeps the mode from widening to any string.
    const draft = { ...toTypeDraft(), steps: [{ id: 0, approvers: ['staff1'], mode: 'all' as const }] }
    const abilities = { formV2: true, icon: true }
    return {
      // No `initial` is given, unlike when an existing type is renamed, so each write is about a
      // new type.
      write: async (name) =>
        !(await saveApprovalType(organisation, { draft: { ...draft, name }, abilities })),
      there: () => list('/types', 'types.name'),
    }
  },
}
