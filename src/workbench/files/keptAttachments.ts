import { type AlbumPick, readAlbumPick } from '#media/picker/handles/albumPick.ts'
import { isKept } from '#media/upload/copyToKeep.ts'
import { locks } from '#platform/locks.ts'
import { ValueStore } from '#platform/ValueStore.ts'
import { filledText, finiteNumber, isRecord } from '#shared/records.ts'
import type { Workbench } from '../Workbench.ts'
import { attachmentFrom, type DraftAttachment } from './draftAttachment.ts'

/** A file in the list of a draft. */
export interface AttachmentRow {
  key: string
  item: DraftAttachment
  /** Of the file, once the relay has it. */
  id?: string
}

interface KeptAttachment {
  origin: AlbumPick | File
  /** Among those of its draft. */
  place: number
  id?: string
}

interface Attachments {
  rows(): readonly AttachmentRow[]
  /** Puts what the phone has kept before all others. */
  restore(rows: readonly AttachmentRow[]): void
  subscribe(listener: () => void): () => void
}

function readKept(value: unknown): KeptAttachment | undefined {
  if (!isRecord(value)) return undefined
  const origin = value.origin instanceof File ? value.origin : readAlbumPick(value.origin)
  const id = filledText(value.id)
  return origin && { origin, place: finiteNumber(value.place) ?? 0, ...(id && { id }) }
}

const store = new ValueStore('tovra-workbench-files', 'files', readKept)
const startOf = (account: string) => `[${JSON.stringify(account)},`

let lock: Promise<unknown> | undefined
/** One window of the app keeps them: a second one would show, and send, the same. */
async function mayKeep() {
  lock ??= locks.holdIfFree('tovra-workbench-files')
  return (await lock) !== undefined
}

/** Keeps the files of a draft until they leave its list. Settles once those are back that an earlier run of the app has left. */
export async function keepAttachments(workbench: Workbench, draft: string, list: Attachments) {
  const { conv, signIn } = workbench
  const start = `${startOf(signIn.me)}${JSON.stringify(conv)},${JSON.stringify(draft)}]`
  let known = list.rows()
  const follow = async () => {
    const before = known
    const rows = list.rows()
    known = rows
    if (!(await mayKeep())) return
    for (const { key } of before) if (!rows.some((row) => row.key === key)) void store.delete(start + key)
    for (const [place, { id, item, key }] of rows.entries()) {
      const { origin } = item
      const isKnown = before.some((row) => row.key === key && row.id === id)
      if (!isKnown && origin && (!(origin instanceof File) || isKept(origin)))
        void store.set(start + key, { origin, place, ...(id && { id }) })
    }
  }
  list.subscribe(() => void follow())
  if (!(await mayKeep())) return
  const found = await load(signIn, start)
  const left = found.filter(({ key }) => !list.rows().some((row) => row.key === key))
  known = [...left, ...known]
  list.restore(left)
}

async function load({ ctl, isCurrent }: Workbench['signIn'], start: string): Promise<AttachmentRow[]> {
  const names = (await store.keys()).filter((name) => name.startsWith(start))
  const files = await store.getAll(names)
  const kept = names.flatMap((name, at) => (files[at] ? { ...files[at], key: name.slice(start.length) } : []))
  const auth = { httpAuth: () => (isCurrent() ? ctl.httpAuth() : null) }
  return Promise.all(
    kept
      .sort((one, other) => one.place - other.place)
      .map(async ({ id, key, origin }) => ({
        key,
        item: await attachmentFrom(auth, origin),
        ...(id && { id }),
      })),
  )
}

/** Deletes what an account has chosen for workbenches and not sent. */
export const forgetAttachments = ({ username }: { username: string }) => store.deleteAll(startOf(username))
