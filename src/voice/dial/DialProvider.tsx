import { type ReactNode, useEffect } from 'react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { DialClientContext, dialClientFor } from './DialClient.ts'

/** Lets the call cards within follow their calls and take part in them. */
export function DialProvider({ ctl, children }: { ctl: MultiNodeController; children: ReactNode }) {
  const client = useController(ctl, dialClientFor)
  useEffect(() => ctl.onLinkRestored(client.dials.retry), [ctl, client])
  return <DialClientContext value={client}>{children}</DialClientContext>
}
