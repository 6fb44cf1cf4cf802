import { useContext, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { useController } from '#relay/useController.ts'
import { PaneActiveContext } from '#ui/layers/back.ts'
import { PageStack } from '#ui/panes/PageStack.tsx'
import { useStore } from '#ui/useStore.ts'
import { useVisiblePolling } from '#ui/useVisiblePolling.ts'
import type { OfficeViewProps } from '../OfficeView.ts'
import { dropDraft } from '../papers/dropDraft.ts'
import { keptPapersOf } from '../papers/keptPapers.ts'
import { NewReport } from './NewReport.tsx'
import { ReportDesk } from './ReportDesk.ts'
import { ReportDetail } from './ReportDetail.tsx'
import { ReportList } from './ReportList.tsx'

const refreshMs = 30_000

/** What the members of an organisation tell of their work. */
export function WorkReportsPane({ organisation, say, onBack, onSwitchOrg }: OfficeViewProps) {
  const tr = useTr()
  const [desk] = useState(() => new ReportDesk(organisation))
  const { kind } = useStore(desk)
  const kept = useController(organisation.ctl, keptPapersOf)
  const [isWriting, setIsWriting] = useState(false)
  useVisiblePolling(desk.refresh, refreshMs, useContext(PaneActiveContext))

  const draftKey = `report ${organisation.id}`
  const leave = async (isUnconfirmed = false) => {
    if (isUnconfirmed || (await dropDraft(kept, draftKey, tr('放弃未保存的汇报内容？')))) setIsWriting(false)
  }
  return (
    <>
      <PageStack
        list={
          <ReportList
            organisation={organisation}
            desk={desk}
            onBack={onBack}
            onSwitchOrg={onSwitchOrg}
            onWrite={() => setIsWriting(true)}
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
            onGone={() => desk.pages.close(report)}
          />
        )}
      />
      {isWriting && (
        <NewReport
          organisation={organisation}
          desk={desk}
          kept={kept}
          draftKey={draftKey}
          kind={kind}
          leave={(isUnconfirmed) => void leave(isUnconfirmed)}
          onSent={() => {
            setIsWriting(false)
            say(tr('已提交'))
          }}
        />
      )}
    </>
  )
}
