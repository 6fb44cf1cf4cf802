import { isPassing } from '#shared/isUncertain.ts'
import { throwNetworkError } from '../networkError.ts'
import { fetchImFileTicket, type SignedIn } from '../relay/chatFiles.ts'
import { fetchPatiently } from '../relay/fetchPatiently.ts'
import { withoutPlace } from './withoutPlace.ts'

const stillMs = 120_000

/**
 * Whether a file that the relay has says where it was taken. Only the parts that would say it are fetched; it throws if
 * the line is too bad for that.
 */
export async function tellsPlace(ctl: SignedIn, fileId: string): Promise<boolean> {
  const ticket = await fetchImFileTicket(ctl, fileId).catch((error: Error) => {
    // Only a refusal has no cause; else whether the file may be read is still unknown.
    if (error.cause) throw error
  })
  if (!ticket) return false
  const slice = async (start: number, end: number) => {
    const headers = { range: `bytes=${start}-${end - 1}` }
    const reply = await fetchPatiently(ticket.url, { headers }, stillMs)
    if (reply.status === 206) return new Uint8Array(await reply.arrayBuffer())
    await reply.body?.cancel()
    const isPage = reply.ok && reply.headers.get('content-type')?.startsWith('text/html')
    if (isPage || isPassing(reply)) throw new Error(`HTTP ${reply.status}`)
    return new Uint8Array()
  }
  // How large it is shows only where it ends.
  const file = { name: '', type: '', size: Number.MAX_SAFE_INTEGER, slice }
  return (await withoutPlace(file).catch(throwNetworkError)) !== file
}
