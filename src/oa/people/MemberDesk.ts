import { tr } from '#i18n/locale.ts'
import { leftCompanyGroupsText } from '#shared/im/groups.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { isOaAdmin } from '#shared/office/members.ts'
import { isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { Over } from '#ui/layers/Over.tsx'
import { OpenPages } from '#ui/panes/OpenPages.ts'
import type { Organisation, OrganisationView } from '../Organisation.ts'
import type { OaMemberOp } from './memberOps.ts'
import { findDepartment, findMember, type OaDirectoryPage, oaMemberActions } from './memberRules.ts'

/** What lies over the members. Whom it is about is remembered by their key, since rows come anew with each load. */
export type OaMemberSheet =
  | { kind: 'ops' | 'realName' | 'job' | 'dept'; member: string }
  | { kind: 'deptOps' | 'deptRename' | 'deptLeader'; dept: string }
  | { kind: 'invite' | 'directoryOps' | 'deptCreate' | 'agentAdd' }

interface DeskView {
  /** A change is on its way; no other may begin. */
  busy: boolean
  /** What was typed for somebody or something new outlives its sheet. */
  invitee: string
  newDepartment: string
}

type Office = Pick<Organisation, 'ask' | 'changed' | 'reloadRole' | 'snapshot' | 'subscribe'>

const actionOf = { realName: 'realName', job: 'jobTitle', dept: 'dept' } as const

function isStillTrue(sheet: OaMemberSheet, view: OrganisationView) {
  if ('member' in sheet) {
    const member = findMember(view.members, sheet.member)
    if (!member || sheet.kind === 'ops') return member !== undefined
    return oaMemberActions(view, member).includes(actionOf[sheet.kind])
  }
  return isOaAdmin(view.myRole) && (!('dept' in sheet) || findDepartment(view.departments, sheet.dept))
}

/** Where the members of an organisation are managed: what is open there, and the one change that is under way. */
export class MemberDesk extends Store<DeskView> {
  readonly sheet = new Over<OaMemberSheet>()
  readonly pages = new OpenPages<OaDirectoryPage>((page) =>
    page.kind === 'department' ? `department:${page.id}` : page.kind,
  )

  /** The change whose answer got lost: before it is asked for again one looks whether it has come about. */
  #lost: string | undefined

  constructor(
    private readonly organisation: Office,
    private readonly say: (text: string) => void,
  ) {
    super({ busy: false, invitee: '', newDepartment: '' })
  }

  type = (typed: Partial<Pick<DeskView, 'invitee' | 'newDepartment'>>) => this.change(typed)

  openPage = (page: OaDirectoryPage) => this.pages.openFrom(undefined, page)

  /**
   * Sends a change. `done` hears the answer if the sheet that sent it is still open. Where none came, or the repetition
   * of a request was refused, the change has come about all the same if its `isDone` turns true.
   */
  runMemberOp = async (
    { body, isDone, method, path }: OaMemberOp,
    done?: (reply: Record<string, unknown>) => void,
  ) => {
    if (this.snapshot().busy) return
    const { now: sender } = this.sheet.snapshot()
    this.change({ busy: true })
    const asked = JSON.stringify([method, path, body])
    const isRepeated = this.#lost === asked
    if (isRepeated) await this.organisation.reloadRole()
    const wasDone = isDone(this.organisation.snapshot())
    const reply = isRepeated && wasDone ? { ok: {} } : await this.organisation.ask(method, path, { body })
    this.#lost = isUncertain(reply) ? asked : undefined
    if (reply && !reply.ok) await this.organisation.reloadRole()
    this.change({ busy: false })
    if (!reply) return
    if (!reply.ok && (wasDone || !isDone(this.organisation.snapshot()))) return this.say(reply.error)
    const isStillOpen = this.sheet.snapshot().now === sender
    sender?.close()
    const { groups } = reply.ok ?? {}
    const left = isRecord(groups) && leftCompanyGroupsText(readLeftGroups(groups), tr)
    if (left) this.say(left)
    if (isStillOpen) done?.(reply.ok ?? {})
    this.organisation.changed()
  }

  /** Closes what is about somebody or something that has gone, or isn't allowed any longer; the answer ends that. */
  stayTrue = () =>
    this.organisation.subscribe(() => {
      const view = this.organisation.snapshot()
      const { now } = this.sheet.snapshot()
      if (now && !isStillTrue(now.what, view)) this.sheet.clear()
      if (!view.detail.isReady) return
      for (const page of this.pages.snapshot().open) {
        if (page.kind !== 'department' || findDepartment(view.departments, page.id)) continue
        this.sheet.clear()
        this.pages.close(page)
      }
    })
}

const readLeftGroups = ({ removed, transferred }: Record<string, unknown>) => ({
  removed: typeof removed === 'number' ? removed : 0,
  transferred: (Array.isArray(transferred) ? transferred : []).flatMap((row) =>
    isRecord(row) && typeof row.to === 'string' ? { to: row.to } : [],
  ),
})
