import type { OaFormField } from '../../forms/formFields.ts'
import type { ApprovalForm } from './ApprovalForm.ts'

export interface FormFieldProps {
  form: ApprovalForm
  field: OaFormField
  /** The detail row that it belongs to. */
  row?: { group: string; id: number }
}
