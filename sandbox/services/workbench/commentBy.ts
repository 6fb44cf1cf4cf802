/*
 * Makes a complete comment from a draft, with a new id and the time of the world's clock. It
 * doesn't add the comment to a card; that is left to the caller.
 */
import type { World } from '../../core/world.ts'
import { attachmentsOf } from './attachments.ts'
import type { Comment } from './records.ts'
import { newId } from './state.ts'

interface Draft extends Pick<Comment, 'mentions' | 'targetId' | 'text' | 'viewedRevision'> {
  fileIds?: readonly string[]
}

/**
 * The fileIds are taken out of the draft so that they don't end up in the comment. Without files
 * there is no attachments field, which commentRow tests for.
 */
export function commentBy(world: World, author: Comment['author'], { fileIds, ...draft }: Draft): Comment {
  const attachments = attachmentsOf(world, fileIds)
  return {
    ...draft,
    id: newId('c'),
    author,
    createdAt: world.clock.now(),
    ...(attachments.length > 0 && { attachments }),
  }
}
