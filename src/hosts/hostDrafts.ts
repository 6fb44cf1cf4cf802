import { keyValue } from '#platform/keyValue.ts'
import { KeptDrafts } from '#shared/KeptDrafts.ts'
import { isRecord } from '#shared/records.ts'

type Texts = Readonly<Record<string, string>>

function readTexts(value: unknown): Texts | undefined {
  if (!isRecord(value)) return
  const texts = Object.entries(value).flatMap(([name, text]) =>
    typeof text === 'string' ? [[name, text]] : [],
  )
  return Object.fromEntries(texts)
}

/** What was written for one of the user's computers, by field, and isn't saved there yet. */
export const hostDrafts = new KeptDrafts<Texts>({
  storage: keyValue,
  key: 'tovra.hostDrafts',
  read: readTexts,
  clean: (draft) => draft,
})

/** Names what is written by the account and its place on the computer. */
export const hostDraftId = (account: string, ...place: string[]) => JSON.stringify([account, ...place])

export function forgetHostDrafts({ username }: { username: string }) {
  const own = hostDraftId(username).slice(0, -1)
  for (const id of hostDrafts.snapshot().drafts.keys()) if (id.startsWith(`${own},`)) hostDrafts.drop(id)
}
