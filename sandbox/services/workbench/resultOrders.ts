/*
 * Carries out the orders that change a group's results: making one, editing it, deleting it and
 * commenting on it. Each order finds the group by its conv and hands the change to once, together
 * with the request id. Versions stand newest first, so an edit puts a new one in front and
 * versions[0] is the current state for all that read a result. Edits and deletions must name the
 * revision they start from, which currentResult compares with the newest. What a version holds
 * comes from contentOf for typed words and from fromMessage for something posted in the chat.
 */
import { Decline, type SignedInVisit } from '../../core/endpoint.ts'
import { anyText, count, listOf, object, optional, ShapeError, text } from '../../core/shape.ts'
import { relayFilesOf } from '../files/relayFiles.ts'
import { attachmentsOf } from './attachments.ts'
import { choice } from './choices.ts'
import { commentBy } from './commentBy.ts'
import { commentRow, discuss } from './discussion.ts'
import { checkParticipants, memberCalled, participant, saverOf } from './participants.ts'
import type { GroupChat, Result, Version } from './records.ts'
import { resultRow } from './resultRows.ts'
import { groupOf, newId, once, resultOf, tell, workbenchOf } from './state.ts'

const longestTitle = 160
const longestText = 20_000

const write = { conv: text, requestId: text }

export const resultOrders = {
  create: choice(
    object({
      ...write,
      text: optional(text),
      title: optional(text),
      workbenchId: optional(anyText),
      sourceSeq: optional(count),
      selectedText: optional(text),
    }),
    (visit, { conv, requestId, selectedText, sourceSeq, workbenchId = '', ...typed }) => {
      const chat = groupOf(visit, conv)
      // The two tests are equal when both fields are missing and when both are there, so exactly
      // one of them passes. The comparison is with undefined, so a seq of 0 would count as given.
      if ((typed.text === undefined) === (sourceSeq === undefined))
        throw new ShapeError('body needs either a text or the seq of a message')
      return once(chat, requestId, () => {
        // The check above makes typed.text certain when there is no sourceSeq. A title counts only
        // with typed text, and selectedText only with a message.
        const content =
          sourceSeq === undefined
            ? contentOf(typed.text!, typed.title)
            : fromMessage(visit, chat, sourceSeq, selectedText)
        const maker = memberCalled(visit.world, visit.account.name)
        const now = visit.world.clock.now()
        const result: Result = {
          id: newId('r'),
          createdBy: saverOf(maker),
          createdName: maker.name,
          createdAt: now,
          workbenchId,
          versions: [{ ...content, revision: 1, updatedAt: now }],
          comments: [],
          ...(sourceSeq !== undefined && { sourceSeq }),
        }
        // Goes in front, because the list and its pages are read newest first.
        workbenchOf(chat).results.unshift(result)
        tell(visit.world, chat, 'workbenches')
        return { result: resultRow(chat, result) }
      })
    },
  ),

  edit: choice(
    object({ ...write, id: text, revision: count, text: anyText, title: anyText }),
    (visit, { conv, requestId, ...edit }) => {
      const chat = groupOf(visit, conv)
      return once(chat, requestId, () => {
        const result = currentResult(visit, chat, edit)
        const [newest] = result.versions
        // Empty words are fine for a file, which is itself the content, but would leave a text or
        // a link with nothing.
        if (!edit.text && !newest!.attachment) throw new ShapeError('body.text must not be empty')
        // A file stays what it is; its words may change.
        const content = newest!.attachment
          ? { ...newest!, title: edit.title, text: edit.text }
          : contentOf(edit.text, edit.title)
        const updatedAt = visit.world.clock.now()
        const editedName = visit.account.name
        // The spread comes first, so that a file's old editedName, updatedAt and revision are
        // replaced. currentResult has made sure that edit.revision is the newest, so an edit of
        // revision 3 becomes 4.
        result.versions.unshift({ ...content, editedName, updatedAt, revision: edit.revision + 1 })
        tell(visit.world, chat, 'workbenches')
        return { result: resultRow(chat, result) }
      })
    },
  ),

  delete: choice(object({ ...write, id: text, revision: count }), (visit, { conv, requestId, ...which }) => {
    const chat = groupOf(visit, conv)
    return once(chat, requestId, () => {
      const result = currentResult(visit, chat, which)
      const bench = workbenchOf(chat)
      // Gives the bench a new array, so a reference to the old bench.results still has the deleted
      // one.
      bench.results = bench.results.filter((other) => other !== result)
      tell(visit.world, chat, 'workbenches')
      return {}
    })
  }),

  comment: choice(
    object({
      ...write,
      id: text,
      viewedRevision: count,
      text: anyText,
      targetId: optional(text),
      mentions: listOf(participant),
      fileIds: optional(listOf(text)),
    }),
    (visit, { conv, id, requestId, ...draft }) => {
      const { account, world } = visit
      const chat = groupOf(visit, conv)
      const result = resultOf(visit, chat, id)
      // This and the next two checks run before the comment is made, so a refused draft leaves the
      // result as it was.
      checkParticipants(world, chat, draft.mentions)
      if (!draft.text.trim() && !draft.fileIds?.length) throw new ShapeError('a comment needs words or files')
      // An answer can only point at a comment on this same result.
      if (draft.targetId && !result.comments.some((comment) => comment.id === draft.targetId))
        throw new ShapeError(`there is no comment ${draft.targetId}`)
      return once(chat, requestId, () => {
        const comment = commentBy(world, memberCalled(world, account.name), draft)
        discuss(world, chat, result, comment)
        return { comment: commentRow(world, chat, account.name, comment) }
      })
    },
  ),
}

/** The result, unless somebody has changed it since. */
function currentResult(visit: SignedInVisit, chat: GroupChat, which: { id: string; revision: number }) {
  const result = resultOf(visit, chat, which.id)
  // When two people both edit revision 3, the first one makes revision 4 and the second, still
  // naming 3, is declined with 409.
  if (result.versions[0]!.revision === which.revision) return result
  throw new Decline(409, visit.say('内容已被其他人修改', 'Somebody else has changed this'), 'revision')
}

/**
 * What a version takes from its source. The orders add the revision, the times and the name of the
 * editor.
 */
type Content = Pick<Version, 'attachment' | 'kind' | 'text' | 'title' | 'url'>

function contentOf(words: string, title = ''): Content {
  // Spreading counts code points, so a sign made of two UTF-16 units counts once. The limits are
  // inclusive: a title of 160 passes, one of 161 doesn't.
  if ([...title].length > longestTitle || [...words].length > longestText)
    throw new ShapeError('title or text is too long')
  // Only a text that is one address and nothing else becomes a link. Blanks around it are allowed
  // and are trimmed from the url but not from the text; a word before or after it makes it a plain
  // text.
  const isLink = /^https?:\/\/\S+$/.test(words.trim())
  return { kind: isLink ? 'link' : 'text', title, text: words, ...(isLink && { url: words.trim() }) }
}

function fromMessage(
  { say, world }: SignedInVisit,
  { messages }: GroupChat,
  seq: number,
  selected?: string,
): Content {
  const message = messages.find((candidate) => candidate.seq === seq)
  if (!message) throw new Decline(404, say('消息不存在', 'No such message'))
  if (message.type !== 'file') return contentOf(selected ?? message.body)
  const { fileId, name = '' } = JSON.parse(message.body)
  // Looked up before attachmentsOf, so that a file no longer kept is answered with 410 and not
  // treated as a missing message.
  if (!relayFilesOf(world).find(fileId))
    throw new Decline(410, say('文件已过期', 'This file has expired'), 'FILE_EXPIRED')
  const [{ kind, ...attachment }] = attachmentsOf(world, [fileId]) as [ReturnType<typeof attachmentsOf>[0]]
  // A version has no audio kind, so a sound is shown as a file. The kind sits on the version,
  // which is why it is split off from the attachment.
  return { kind: kind === 'audio' ? 'file' : kind, title: name, text: '', attachment }
}
