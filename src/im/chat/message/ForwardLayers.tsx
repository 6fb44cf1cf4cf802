/*
 * Connects three kinds of layers to the sheets that do the work: each component takes its data
 * from the layer, adds `ctl` and where needed the conversation from context, and passes `onClose`
 * on.
 */
import { ForwardToAiSheet } from '#forward/ai/ForwardToAiSheet.tsx'
import { ForwardMessagesSheet } from '#forward/chat/ForwardMessagesSheet.tsx'
import { ReportSheet } from '#people/reports/ReportSheet.tsx'
import { useIm } from '../../Im.ts'
import { useVisit } from '../ChatContext.ts'
import type { LayerProps } from '../layers/ChatLayersHost.tsx'

/**
 * The selection of messages ends only when the sheet reports a forward; closing the sheet doesn't
 * end it from here.
 */
export function ForwardLayer({ layer: { merge, messages }, onClose }: LayerProps<'forward'>) {
  const { ctl } = useIm()
  const { conv, selection } = useVisit()
  return (
    <ForwardMessagesSheet
      ctl={ctl}
      conv={conv}
      messages={messages}
      merge={merge}
      onClose={onClose}
      onForwarded={selection.end}
    />
  )
}

export const ForwardToAiLayer = ({ layer, onClose }: LayerProps<'forwardToAi'>) => (
  <ForwardToAiSheet ctl={useIm().ctl} conv={useVisit().conv} message={layer.message} onClose={onClose} />
)

/**
 * Needs no visit, because the target built in `MessageActs.report` already names the conversation
 * and the message.
 */
export const ReportLayer = ({ layer, onClose }: LayerProps<'report'>) => (
  <ReportSheet ctl={useIm().ctl} target={layer.target} onClose={onClose} />
)
