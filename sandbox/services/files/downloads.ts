/*
 * Serves the files kept on the relay, whole or in part, and hands out short-lived addresses for
 * them. Both routes look the file up in the same way, so an expired file gets neither bytes nor a
 * ticket.
 */
import { Decline, type Endpoints, open, signedIn, type Visit } from '../../core/endpoint.ts'
import { digits, object, optional, ShapeError, text } from '../../core/shape.ts'
import { relayFilesOf } from './relayFiles.ts'

export const downloadEndpoints: Endpoints = {
  /** For whoever is signed in, or has an address with a ticket. */
  'GET /app/im/file/:id': open({ query: object({ ticket: optional(text) }) }, (visit) => {
    const { account, header, path, query, say, world } = visit
    // This comes before the lookup, so a stranger gets 401 for unknown ids too. A ticket opens
    // only the file it was issued for, until its time is up.
    if (!account && !relayFilesOf(world).isOpenedBy(query.ticket, path.id!))
      throw new Decline(401, say('请先登录', 'Sign in first'))
    const { bytes, mediaType } = fileOf(visit)
    return partOf(bytes, mediaType, header('range'))
  }),

  /** `conv` and `seq` name the message that shows the file. */
  'GET /app/im/file/:id/url': signedIn(
    { query: object({ conv: optional(text), seq: optional(digits) }) },
    (visit) => relayFilesOf(visit.world).issueTicket(fileOf(visit).id),
  ),
}

function fileOf({ path, say, world }: Visit) {
  const file = relayFilesOf(world).find(path.id!)
  if (!file) throw new Decline(404, say('文件不存在', 'No such file'), 'file_unknown')
  if (file.isExpired) throw new Decline(410, say('文件已过期', 'This file has expired'), 'FILE_EXPIRED')
  return file
}

/** The whole file, or the bytes that a player asks for: "bytes=0-1023". */
function partOf(bytes: Buffer, mediaType: string, range: string | undefined) {
  const headers = { 'content-type': mediaType, 'accept-ranges': 'bytes' }
  if (!range) return new Response(new Uint8Array(bytes), { headers })
  const [, from = '', to = ''] = /^bytes=(\d*)-(\d*)$/.exec(range) ?? []
  if (!from && !to) throw new ShapeError(`the range ${range} is malformed`)
  // For 10 bytes, "bytes=-3" gives 7 to 9, "bytes=4-" gives 4 to 9, and "bytes=2-50" is cut to 2
  // to 9. "bytes=12-" starts past the end and gets 416.
  const start = from ? Number(from) : Math.max(0, bytes.length - Number(to))
  const end = from && to ? Math.min(Number(to), bytes.length - 1) : bytes.length - 1
  const about = (part: string) => ({ ...headers, 'content-range': `bytes ${part}/${bytes.length}` })
  if (start > end) return new Response(null, { status: 416, headers: about('*') })
  // The end of a range is inclusive, that of subarray isn't.
  const part = new Uint8Array(bytes.subarray(start, end + 1))
  return new Response(part, { status: 206, headers: about(`${start}-${end}`) })
}
