import { readAttentionItem } from '#shared/hosts/attentionItems.ts'
import { isRecord, readRows } from '#shared/records.ts'
import type { CodeHost } from './CodeHost.ts'

/** The computer notes only after the deletion that a task was interrupted by it. */
const notedWithinMs = 10_000

type Host = Pick<CodeHost, 'clock' | 'command' | 'device'> & { ctl: Pick<CodeHost['ctl'], 'watchHost'> }

/** Takes away what waits for the user in a session that was deleted: it leads nowhere any more. */
export function clearSessionNotices(session: string, { clock, command, ctl, device }: Host) {
  const clear = async () => {
    const reply = await command('attention.list')
    const items = readRows(isRecord(reply) ? reply.items : [], readAttentionItem)
    for (const { id, revision, sessionId, state } of items)
      if (sessionId === session && state === 'interrupted')
        await command('attention.answer', { id, revision })
  }
  // Nobody misses anything where it can't be done: the notice can be cleared by hand.
  const look = () => void clear().catch(() => {})
  const stop = ctl.watchHost(device, { attention: look })
  clock.after(notedWithinMs, () => {
    stop()
    look()
  })
  look()
}
