import { randomUUID } from 'node:crypto'
import type { Account } from '../../core/account.ts'
import { Decline, type Endpoints, signedIn } from '../../core/endpoint.ts'
import { anyText, listOf, object, oneOf, optional, text } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'
import { chatsOf } from '../messaging/Chats.ts'

interface Table {
  title: string
  rows: string[][]
  /** The groups that can open it. */
  groups: Set<string>
}

const tablesOf = stateOf((_: Account) => new Map<string, Table>())

export const tableEndpoints: Endpoints = {
  'POST /app/tables/import-grid': signedIn(
    { body: object({ title: optional(anyText), rows: listOf(listOf(anyText)) }) },
    ({ account, body: { title, rows }, say }) => {
      if (!rows.length) throw new Decline(400, say('表格是空的', 'The table is empty'))
      const id = randomUUID()
      const table = { title: title || say('导入的表格', 'Imported table'), rows, groups: new Set<string>() }
      tablesOf(account).set(id, table)
      return { id, title: table.title, rows: rows.length }
    },
  ),

  'POST /app/tables/:id/groups': signedIn(
    { body: object({ conv: text, attach: oneOf(true) }) },
    ({ account, path, body: { conv }, world, say }) => {
      const table = tablesOf(account).get(path.id!)
      if (!table) throw new Decline(404, say('表格不存在', 'No such table'))
      if (!chatsOf(world).find(conv, account)?.group)
        throw new Decline(403, say('不在这个群里', 'Not in this group'))
      table.groups.add(conv)
      return { ok: true }
    },
  ),
}
