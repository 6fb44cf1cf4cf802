/*
 * Joins the list, the opened reports and the form for a new one around a single `ReportDesk`. The
 * list changes the desk's choices and opens reports, `desk.pages` feeds the stack, and the form
 * gets the same desk. Drafts come from the organisation's controller instead, so they aren't tied
 * to this pane being mounted.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { useController } from '#relay/useController.ts'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { PageStack } from '#ui/panes/PageStack.tsx'
import { useStore } from '#ui/useStore.ts'
import { useVisiblePolling } from '#ui/useVisiblePolling.ts'
import type { OfficeViewProps } from '../OfficeView.ts'
import { keptPapersOf } from '../papers/keptPapers.ts'
import { NewReport } from './NewReport.tsx'
import { ReportDesk } from './ReportDesk.ts'
import { ReportDetail } from './ReportDetail.tsx'
import { ReportList } from './ReportList.tsx'

const refreshMs = 30_000

/** What the members of an organisation tell of their work. */
export function WorkReportsPane({ organisation, say, onBack, onSwitchOrg }: OfficeViewProps) {
  const tr = useTr()
  // The initialiser runs once per mount, so a changed `organisation` prop alone doesn't make a new
  // desk.
  const [desk] = useState(() => new ReportDesk(organisation))
  // The kind the list is filtered by is handed to the new report. It can be '', when no kind is
  // chosen.
  const { kind } = useStore(desk)
  const kept = useController(organisation.ctl, keptPapersOf)
  const writing = useOver()
  // `refresh` is passed without its desk, so it has to work when called on its own.
  useVisiblePolling(desk.refresh, refreshMs)

  return (
    <>
      <PageStack
        list={
          <ReportList
            organisation={organisation}
            desk={desk}
            onBack={onBack}
            onSwitchOrg={onSwitchOrg}
            onWrite={() => writing.open(true)}
          />
        }
        pages={desk.pages}
        render={(report, back) => (
          <ReportDetail
            organisation={organisation}
            report={report}
            kept={kept}
            say={say}
            onBack={back}
            onGone={back}
          />
        )}
      />
      <Opened over={writing}>
        {(_, close) => (
          <NewReport
            organisation={organisation}
            desk={desk}
            kept={kept}
            draftKey={`report ${organisation.id}`}
            kind={kind}
            close={close}
            onSent={() => say(tr('已提交'))}
          />
        )}
      </Opened>
    </>
  )
}
