import { HandoverSheet } from '#colleagues/moving/HandoverSheet.tsx'
import { useIm } from '../../Im.ts'
import { useConv } from '../ChatContext.ts'
import type { LayerProps } from '../layers/ChatLayersHost.tsx'

/** An AI colleague's way from one of the two in a chat to the other. */
export function HandoverLayer({ layer: { id, messageId }, onClose }: LayerProps<'handover'>) {
  const { ctl } = useIm()
  const conv = useConv()
  return <HandoverSheet ctl={ctl} id={id} origin={{ conv, messageId }} onClose={onClose} />
}
