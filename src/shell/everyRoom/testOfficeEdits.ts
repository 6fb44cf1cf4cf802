/*
 * Changes things that an organisation already has, or decides about them. Each entry first
 * prepares what is to be changed, then returns a `write` that tries one text and tells whether it
 * went through. `there` asks the relay what it holds now, while `shown` and `typed`, where given,
 * tell what the phone has. Comparing them shows whether both sides agree.
 */
import { saveApprovalType } from '#oa/approvals/designer/saveApprovalType.ts'
import { toTypeDraft } from '#oa/approvals/designer/typeDraft.ts'
import { OpenApproval } from '#oa/approvals/detail/OpenApproval.ts'
import { LeaveQuotas } from '#oa/attendance/statistics/LeaveQuotas.ts'
import { MemberDesk } from '#oa/people/MemberDesk.ts'
import { departmentOps, memberOps } from '#oa/people/memberOps.ts'
import { ReportDesk } from '#oa/reports/ReportDesk.ts'
import { office } from './testOfficeOwner.ts'
import type { Writes } from './testWrites.ts'

/** What somebody changes about what is there already, or decides. */
export const officeEdits: Writes = {
  async 'another text of a report'(who) {
    const { list, organisation, path } = await office(who)
    // The report is posted directly, so that the desk has one to open and its title can be
    // changed.
    await organisation.ask('POST', `${path}/reports`, {
      body: { title: '周报', body: '一', kind: 'daily', to: [] },
    })
    const desk = new ReportDesk(organisation)
    await desk.reload()
    // Opening needs a row of the reloaded list, and the report is then the first of the open
    // pages.
    desk.open(desk.list.snapshot().rows[0]!)
    const report = desk.pages.snapshot().open[0]!
    return {
      // Title and body get the same text, and `undefined` stands for a save without trouble.
      write: async (title) => (await report.edit({ title, body: title })) === undefined,
      shown: () => [report.snapshot().report.title],
      there: () => list('/reports?kind=&offset=0&limit=50', 'reports.title'),
    }
  },
  async 'another name of a kind of approval'(who) {
    const { list, organisation } = await office(who)
    const abilities = { formV2: true, icon: true }
    return {
      async write(name) {
        // The type is taken from the snapshot at each write, not once before, so a second write
        // starts from what the organisation knows by then.
        const [initial] = organisation.snapshot().types
        const draft = { ...toTypeDraft(initial), name }
        return (await saveApprovalType(organisation, { draft, initial, abilities })) === undefined
      },
      there: () => list('/types', 'types.name'),
    }
  },
  async 'another name of a department'(who) {
    const { list, organisation } = await office(who)
    let said = ''
    const desk = new MemberDesk(organisation, (text) => (said = text))
    // The id is taken once, since a new name doesn't change which department is meant.
    const { id } = organisation.snapshot().departments[0]!
    return {
      async write(name) {
        // The desk tells of trouble through its callback, so the last message is cleared first.
        // Otherwise one failure would make each later write look like another.
        said = ''
        await desk.runMemberOp(departmentOps.rename(id, name))
        return said === ''
      },
      there: () => list('', 'departments.name'),
    }
  },
  async 'what somebody does at an organisation'(who) {
    const { list, organisation, path } = await office(who)
    let said = ''
    const desk = new MemberDesk(organisation, (text) => (said = text))
    const somebody = organisation.snapshot().members.find(({ username }) => username === 'staff1')!
    return {
      async write(title) {
        said = ''
        await desk.runMemberOp(memberOps(path).setJobTitle(somebody, title))
        return said === ''
      },
      // The empty ending asks for the organisation itself, whose answer lists its members with
      // their titles.
      there: () => list('', 'members.jobTitle'),
    }
  },
  async 'the hours of a day of leave'(who) {
    const { list, organisation } = await office(who)
    const quotas = new LeaveQuotas(organisation, true)
    return {
      // The text has to be a number, such as '7', which is sent as 7 and read back as '7' by both
      // functions below.
      write: async (text) => (await quotas.saveDisplay(Number(text))) === undefined,
      shown: () => [String(quotas.snapshot().display?.hoursPerDay)],
      there: () => list('/leave-quota?unit=hours&who=all&scope=current', 'display.hoursPerDay'),
    }
  },
  async 'an opinion about an approval'(who) {
    const { organisation, told } = await office(who)
    const { signal } = new AbortController()
    // One approval is kept for each text, so that every opinion has its own to decide about.
    const opened = new Map<string, OpenApproval>()
    let current: OpenApproval | undefined
    const file = async (text: string) => {
      const { approval: id } = who.order('seal', { org: organisation.id, paper: text })
      const approval = new OpenApproval(organisation, id!)
      await approval.refresh()
      opened.set(text, approval)
    }
    // Thirty approvals are filed one after another, for the texts '10' to '39'. A text outside
    // that range has no approval, and writing it throws.
    for (let number = 10; number < 40; number++) await file(String(number))
    return {
      async write(text) {
        // `typed` and `there` look at the approval written last, so they can be called only after
        // a write.
        current = opened.get(text)!
        current.write({ opinion: text })
        return (await current.act({ kind: 'approve', comment: text }, signal))?.ok !== undefined
      },
      typed: () => current!.snapshot().opinion,
      there: async () => {
        const { id } = current!
        return told(`/app/oa/approvals/${id}`, 'steps.comment')
      },
    }
  },
}
