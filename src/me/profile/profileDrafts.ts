import { keyValue } from '#platform/keyValue.ts'
import { KeptDrafts } from '#shared/KeptDrafts.ts'
import { isRecord } from '#shared/records.ts'
import { type ProfileField, profileFields } from './profileFields.ts'

/** What was typed into a field of the profile and isn't saved yet. */
export const profileDrafts = new KeptDrafts<{ text: string }>({
  storage: keyValue,
  key: 'tovra.profileDrafts',
  read: (value) => (isRecord(value) && typeof value.text === 'string' ? { text: value.text } : undefined),
  clean: (draft) => draft,
})

export const profileDraftId = (account: string, field: ProfileField) => `${account}:${field}`

export function forgetProfileDrafts({ username }: { username: string }) {
  for (const field of Object.keys(profileFields) as ProfileField[])
    profileDrafts.drop(profileDraftId(username, field))
}
