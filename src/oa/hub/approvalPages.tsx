/*
 * Gives the inbox, the form and the types of approvals a component each, all drawn by
 * OaApprovalsView with a fixed view.
 */
import { OaApprovalsView } from '../approvals/OaApprovalsView.tsx'
import type { OfficeViewProps } from '../OfficeView.ts'

export const ApprovalInboxPage = (props: OfficeViewProps) => <OaApprovalsView {...props} view="inbox" />
export const NewApprovalPage = (props: OfficeViewProps) => <OaApprovalsView {...props} view="compose" />
export const ApprovalTypesPage = (props: OfficeViewProps) => <OaApprovalsView {...props} view="types" />
