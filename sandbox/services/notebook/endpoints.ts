import type { Account } from '../../core/account.ts'
import { Decline, type Endpoints, signedIn } from '../../core/endpoint.ts'
import { anyText, anything, listOf, object, oneOf, text } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'

const longestNote = 100_000

interface Note {
  mutationId: string
  content: { title: string; body: string; attachments: unknown[] }
}

const notesOf = stateOf((_: Account) => new Map<string, Note>())

export const notebookEndpoints: Endpoints = {
  'POST /app/notebook': signedIn(
    {
      body: object({
        id: text,
        mutationId: text,
        baseRevision: oneOf(0),
        content: object({ title: anyText, body: anyText, attachments: listOf(anything) }),
      }),
    },
    ({ account, body, world, say }) => {
      const { id, mutationId, content } = body
      const notes = notesOf(account)
      if (content.body.length > longestNote) throw new Decline(413, say('内容太长', 'This note is too long'))
      const saved = notes.get(id)
      if (saved && saved.mutationId !== mutationId)
        throw new Decline(409, say('笔记已在别处修改', 'The note was changed elsewhere'), 'revision_conflict')
      if (!saved) {
        notes.set(id, { mutationId, content })
        world.relay.push(account, { t: 'notebook', event: 'changed' })
      }
      return { id, revision: 1 }
    },
  ),
}
