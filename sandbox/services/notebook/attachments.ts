/*
 * Takes pictures for notes and gives them back by id, from memory kept separately for each
 * account. An upload is stored under a random id, and that id is the only way to read it again.
 */
import { randomUUID } from 'node:crypto'
import type { Account } from '../../core/account.ts'
import { Decline, type Endpoints, signedIn } from '../../core/endpoint.ts'
import { object, oneOf, text } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'

const mostCharacters = 8 * 1024 * 1024

interface Picture {
  type: string
  data: string
}

const picturesOf = stateOf((_: Account) => new Map<string, Picture>())

/** Pictures of notes. */
export const attachmentEndpoints: Endpoints = {
  'POST /app/notebook/attachments': signedIn(
    {
      body: object({
        name: text,
        type: oneOf('image/png', 'image/jpeg', 'image/webp', 'image/gif'),
        data: text,
      }),
    },
    ({ account, body: { type, data }, say }) => {
      // The limit of 8,388,608 counts characters of the text as sent, not bytes of a decoded
      // picture; exactly that many still pass.
      if (data.length > mostCharacters) throw new Decline(413, say('图片太大', 'This picture is too large'))
      const id = randomUUID()
      picturesOf(account).set(id, { type, data })
      return { id }
    },
  ),
  'GET /app/notebook/attachments/:id': signedIn({}, ({ account, path, say }) => {
    const picture = picturesOf(account).get(path.id!)
    if (!picture) throw new Decline(404, say('图片不存在', 'No such picture'))
    return picture
  }),
}
