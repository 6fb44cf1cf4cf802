import type { OaFormField } from '../../forms/formFields.ts'
import type { ApprovalForm, ApprovalFormView } from './ApprovalForm.ts'

export interface FormFieldProps {
  form: ApprovalForm
  field: OaFormField
  /** The detail row that it belongs to. */
  row?: { group: string; id: number }
}

/** Rows stay as they are while files are on their way to one of them. */
export const isLocked = ({ isSubmitting, uploading }: ApprovalFormView, inGroup: boolean) =>
  isSubmitting || (inGroup && uploading.size > 0)
