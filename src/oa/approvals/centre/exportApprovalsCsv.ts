/*
 * Gathers the rows of a filtered list page by page, then reads each approval in turn for its form
 * and writes it as one CSV line. A shared check runs between these steps and throws GivenUp once
 * the export is aborted, an answer is missing or the user isn't a known admin any more. The outer
 * catch turns that into silence and other failures into a text, and nothing is saved before the
 * last line is complete.
 */
import { saveFileFromBase64 } from '#files/phone/smallFiles.ts'
import { tr } from '#i18n/locale.ts'
import type { Page } from '#shared/sync/Pages.ts'
import { blobToBase64 } from '#shared/text/base64.ts'
import { counted } from '#shared/text/translate.ts'
import { isShareCancelled } from '#ui/texts/share.ts'
import { attendanceCsvCell } from '../../kit/attendanceCsvCell.ts'
import type { Organisation } from '../../Organisation.ts'
import type { OaApproval } from '../approval.ts'
import { isKnownAdmin } from '../approvalActions.ts'
import { approvalStatusLabel, oaPersonWithAccount } from '../approvalTexts.ts'
import { fetchApproval } from '../fetchApproval.ts'
import { approvalFormView, formFieldText } from '../form/formDisplay.ts'
import { type ApprovalListFilter, fetchApprovals } from './ApprovalInbox.ts'

const pageSize = 100
/**
 * With 100 rows a page this allows 2000; a list that goes on after that fails as a whole.
 */
const mostPages = 20
const trouble = '导出失败，未保存不完整数据'

class GivenUp extends Error {}

/**
 * Saves all approvals that the filter finds as one table, or none of them. The answer is what to tell; nothing when
 * nobody waits for it any more.
 */
export async function exportApprovalsCsv(
  organisation: Organisation,
  filter: ApprovalListFilter,
  wanted: AbortSignal,
  save = saveFileFromBase64,
): Promise<string | undefined> {
  /** What was awaited, if it is still wanted. */
  const still = <Value>(value: Value | undefined): Value => {
    if (value === undefined || wanted.aborted || !isKnownAdmin(organisation.snapshot())) throw new GivenUp()
    return value
  }
  try {
    const rows = await collect(organisation, filter, still)
    if (rows.length === 0) return tr('没有可导出的单据')
    const header = ['单号', '类型', '发起人', '状态', '发起时间', '表单'].map(tr)
    const lines = [header.map(attendanceCsvCell).join(',')]
    for (const row of rows) {
      const { approval, error } = still(await fetchApproval(organisation, row.id, wanted, trouble))
      if (error !== undefined) throw new Error(error)
      lines.push(recordOf(row, formText(organisation, approval)))
    }
    // The byte order mark in front lets spreadsheet programs recognise UTF-8, which the Chinese
    // text needs.
    const file = new Blob([`\uFEFF${lines.join('\n')}`], { type: 'text/csv' })
    const base64 = still(await blobToBase64(file))
    await save(base64, `${tr('审批导出')}-${filter.month || 'all'}.csv`, 'text/csv')
    // Saving may take long; if the export was given up meanwhile, nothing is told.
    still(true)
    return `${tr('已导出')} ${counted(rows.length, tr('单'))}`
  } catch (error) {
    if (error instanceof GivenUp || isShareCancelled(error) || wanted.aborted) return
    return (error instanceof Error && error.message) || tr(trouble)
  }
}

async function collect(
  organisation: Organisation,
  filter: ApprovalListFilter,
  still: <Value>(value: Value | undefined) => Value,
) {
  const rows = new Map<string, OaApproval>()
  let offset: number | undefined = 0
  for (let page = 0; page < mostPages && offset !== undefined; page++) {
    const found: Page<OaApproval, number> = still(
      await fetchApprovals(organisation, filter, offset, pageSize, trouble),
    )
    // A list can shift between pages: a new approval on top moves the row at offset 99 to 100,
    // where the next page brings it again. The first copy stays.
    for (const row of found.rows) if (!rows.has(row.id)) rows.set(row.id, row)
    offset = found.next
  }
  // An offset left over means that there are more rows than pages allowed.
  if (offset !== undefined) throw new Error(tr(trouble))
  return [...rows.values()]
}

const formText = (organisation: Organisation, approval: OaApproval) =>
  approvalFormView(approval, organisation.snapshot().types)
    .map((entry) => `${entry.label}:${formFieldText(entry, tr)}`)
    .join(' | ')

const recordOf = ({ createdAt, initiator, sn, status, typeName }: OaApproval, form: string) =>
  [
    sn,
    typeName,
    oaPersonWithAccount(initiator),
    approvalStatusLabel(status, tr),
    new Date(createdAt).toLocaleString(),
    form,
  ]
    .map(attendanceCsvCell)
    .join(',')
