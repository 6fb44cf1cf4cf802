import type { DBSchema } from 'idb'
import { lazyDatabase } from '#platform/database.ts'
import { readMessages } from '#shared/im/messages.ts'
import { isRecord } from '#shared/records.ts'
import type { Stretch } from './stretch.ts'

/** The phone's own copy of the end of each conversation. */
export interface ImThreadCache {
  read(me: string, conv: string): Promise<Stretch | undefined>
  write(me: string, conv: string, end: Stretch): Promise<void>
  /** Forgets those of everybody. */
  clear(): Promise<void>
}

interface Schema extends DBSchema {
  threads: { key: [me: string, conv: string]; value: unknown }
}

const mostRows = 50

/** What is worth keeping of a conversation. */
export function endOf({ from, through, rows }: Stretch): Stretch {
  const last = rows.slice(-mostRows)
  return { from: last.length < rows.length ? last[0]!.seq : from, through, rows: last }
}

function readStretch(value: unknown): Stretch | undefined {
  if (!isRecord(value) || !Array.isArray(value.rows)) return undefined
  const { from, through } = value
  const rows = readMessages(value.rows)
  return typeof from === 'number' && typeof through === 'number' ? { from, through, rows } : undefined
}

const open = lazyDatabase<Schema>('tovra-im-threads', 1, (database) => {
  database.createObjectStore('threads')
})

/** Another window of the app reads and writes the same. A database that fails costs only the copy. */
export const keptThreads: ImThreadCache = {
  async read(me, conv) {
    try {
      return readStretch(await (await open()).get('threads', [me, conv]))
    } catch {
      return undefined
    }
  },
  async write(me, conv, end) {
    try {
      await (await open()).put('threads', endOf(end), [me, conv])
    } catch {}
  },
  async clear() {
    await (await open()).clear('threads')
  },
}
