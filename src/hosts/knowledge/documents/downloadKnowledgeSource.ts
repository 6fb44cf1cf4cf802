/*
 * Asks the host where the original of a document lies, then copies that file into a download sink
 * on the phone. Aborting is checked before and after the request, and the same callback goes on to
 * the sink and the transfer. An opened sink is finished on success and discarded on failure.
 */
import { downloadFileFromHost } from '#files/computer/downloadFileFromHost.ts'
import { openDownloadSink } from '#files/phone/downloadSink.ts'
import { stopIfAborted } from '#shared/aborted.ts'
import { filledText, isRecord } from '#shared/records.ts'
import type { KnowledgeCommand } from '../knowledgeBaseScope.ts'

/** Brings the file that a document was made from to this phone, and hands it to the user. */
export async function downloadKnowledgeSource(
  call: KnowledgeCommand,
  document: { kbId: string; id: string },
  shouldAbort: () => boolean,
  onProgress: (done: number, total: number) => void,
) {
  stopIfAborted(shouldAbort)
  const reply = await call('kb.docOriginal', document)
  stopIfAborted(shouldAbort)
  const path = isRecord(reply) && filledText(reply.path)
  const filename = isRecord(reply) && filledText(reply.filename)
  if (!path || !filename) throw new Error('无法读取文档原件，请更新电脑端后重试。')
  // Opened only when the reply holds both a path and a name, so a refused request leaves nothing
  // to discard.
  const sink = openDownloadSink(filename, { shouldAbort })
  try {
    await downloadFileFromHost(call, path, { write: sink.write, onProgress, shouldAbort })
    await sink.finish()
  } catch (error) {
    await sink.discard()
    throw error
  }
}
