import { definedFields } from '#shared/definedFields.ts'

const noteOpening = '(附件「'
const hintOpening = '可用 private_attachment 工具按需下载该私聊附件（文件 ID：'

/** A line under a message that names one of its files. */
export interface AttachmentNote {
  text: string
  name: string
  fileId?: string
}

/** Takes the notes off the end of a message. */
export function parseAttachmentNotes(text: string): { body: string; notes: AttachmentNote[] } {
  const notes: AttachmentNote[] = []
  let body = text
  while (body) {
    const lineEnd = body.lastIndexOf('\n')
    const note = readNote(body.slice(lineEnd + 1))
    if (!note) break
    notes.push(note)
    body = body.slice(0, Math.max(0, lineEnd))
  }
  return { body, notes: notes.reverse() }
}

function readNote(line: string): AttachmentNote | undefined {
  if (!line.startsWith(noteOpening)) return undefined
  const { text, fileId } = splitHint(line)
  const nameEnd = text.lastIndexOf('」')
  if (nameEnd < noteOpening.length || !text.endsWith(')')) return undefined
  return definedFields({ text, name: text.slice(noteOpening.length, nameEnd), fileId })
}

/** The hint tells the assistant how to fetch the file; people needn't read it. */
function splitHint(line: string): { text: string; fileId?: string } {
  const hintAt = line.lastIndexOf(hintOpening)
  const text = line.slice(0, Math.max(0, hintAt))
  const fileId = /^([^\s）]+)）。$/.exec(line.slice(hintAt + hintOpening.length))?.[1]
  return hintAt > 0 && fileId && /\s/.test(text.at(-1)!) ? { text: text.trimEnd(), fileId } : { text: line }
}
