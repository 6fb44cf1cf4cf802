import { keyValue } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { KeptDrafts } from '#shared/KeptDrafts.ts'
import { fieldsOf, filledText, isRecord } from '#shared/records.ts'
import { wireHash } from '#shared/sync/wireHash.ts'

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

/**
 * What is written, with marks of what each text is to replace: what is there, or what was sent before and may have
 * arrived without an answer. What it was marked with before still counts.
 */
export function writtenOver({ over = '', ...texts }: Texts, ...before: Texts[]): Texts {
  const earlier = fieldsOf(parseJson(over))
  const marksOf = (field: string) => [
    ...(filledText(earlier[field])?.split(' ') ?? []),
    ...before.flatMap((one) => (field in one ? [wireHash(one[field])] : [])),
  ]
  const marks = Object.keys(texts).map((field) => [field, [...new Set(marksOf(field))].join(' ')])
  return { ...texts, over: JSON.stringify(Object.fromEntries(marks)) }
}

/** The texts of an earlier visit that still replace what they were written over; others are outdated. */
export function stillMeant({ over = '', ...texts }: Texts, now: Texts): Texts {
  const marks = fieldsOf(parseJson(over))
  const isMeant = (field: string) => {
    const mark = filledText(marks[field])
    return !mark || mark.includes(wireHash(now[field]))
  }
  return Object.fromEntries(Object.entries(texts).filter(([field]) => isMeant(field)))
}

/** Why a text isn't saved yet: whoever writes over the words of another device has read them. */
export const changedElsewhere = '还没有保存：内容刚在别处改过，请先看看'

/** Names what is written by the account and its place on the computer. */
export const hostDraftId = (account: string, ...place: string[]) => JSON.stringify([account, ...place])

export function forgetHostDrafts({ username }: { username: string }) {
  const own = hostDraftId(username).slice(0, -1)
  for (const id of hostDrafts.all().keys()) if (id.startsWith(`${own},`)) hostDrafts.drop(id)
}
