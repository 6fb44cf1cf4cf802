/*
 * Offers two actions on a reply to the components below: keeping it as a picture, and reporting
 * it. A report is built at the moment of the call and opens the report sheet with its target and
 * subject.
 */
import { type ReactNode, useContext, useState } from 'react'
import { HostMediaReaderContext, type ReplyActions, ReplyActionsContext } from '#agent/render/contexts.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { onDemand } from '#ui/onDemand.tsx'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { aiReportTarget, type ReplyReport } from './aiReportTarget.ts'
import { keepReplyPicture } from './keepReplyPicture.ts'

const ReportSheet = onDemand(async () => (await import('#people/reports/ReportSheet.tsx')).ReportSheet)

interface Props {
  ctl: MultiNodeController
  chat: ConversationCoordinator
  children: ReactNode
}

/** Lets the user keep a reply as a picture, and report it. */
export function ReplyActionsProvider({ ctl, chat, children }: Props) {
  const read = useContext(HostMediaReaderContext)
  const reporting = useOver<ReplyReport>()
  // The state initializer runs once, so the context value stays the same object and renders of
  // this provider alone don't redraw its consumers. The actions therefore hold the chat, ctl and
  // reader of the first render; another conversation needs a fresh mount.
  const [actions] = useState<ReplyActions>(() => ({
    keepPicture: (reply) => void keepReplyPicture(chat, ctl.hostedModels, reply, read),
    report: (reply, focus) => reporting.open(aiReportTarget(chat, ctl.hostedModels, { reply, focus })),
  }))
  return (
    <ReplyActionsContext value={actions}>
      {children}
      <Opened over={reporting}>
        {(report, close) => <ReportSheet ctl={ctl} {...report} onClose={close} />}
      </Opened>
    </ReplyActionsContext>
  )
}
