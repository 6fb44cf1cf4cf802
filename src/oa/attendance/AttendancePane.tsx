/*
 * Puts the clock screen and the approval form into one page stack. A request to refile brings an
 * approval type and its starting values, which become a page; once that is filed, every page
 * closes, the user is told and the organisation is notified of the change.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { OpenPages } from '#ui/panes/OpenPages.ts'
import { PageStack } from '#ui/panes/PageStack.tsx'
import { ApprovalSubmitForm } from '../approvals/submit/ApprovalSubmitForm.tsx'
import type { OaApprovalType } from '../approvalType.ts'
import type { FormValues } from '../forms/computedFields.ts'
import type { OfficeViewProps } from '../OfficeView.ts'
import { AttendanceScreen } from './clock/AttendanceScreen.tsx'

interface Filing {
  type: OaApprovalType
  seed: FormValues
}

/** Clocking in, with the form that makes up for a missed punch. */
export function AttendancePane(props: OfficeViewProps) {
  const { organisation, say } = props
  const tr = useTr()
  // Created once and kept across renders. The key is the type's id alone, whatever the seed.
  const [pages] = useState(() => new OpenPages<Filing>(({ type }) => type.id))
  const filed = () => {
    pages.closeAll()
    say(tr('审批已发起'))
    organisation.changed()
  }
  return (
    <PageStack
      pages={pages}
      list={<AttendanceScreen {...props} onRefile={(type, seed) => pages.open({ type, seed })} />}
      render={(page, back) => (
        <ApprovalSubmitForm
          organisation={organisation}
          type={page.type}
          seed={page.seed}
          close={back}
          done={filed}
        />
      )}
    />
  )
}
