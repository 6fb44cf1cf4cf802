import { keyValue } from '#platform/keyValue.ts'
import { KeptDrafts } from '#shared/KeptDrafts.ts'
import { isRecord } from '#shared/records.ts'
import { type ProfileField, profileFields } from './profileFields.ts'

interface ProfileDraft {
  text: string
  /** What it is to replace. */
  over: string
}

/** What was typed into a field of the profile and isn't saved yet. */
export const profileDrafts = new KeptDrafts<ProfileDraft>({
  storage: keyValue,
  key: 'tovra.profileDrafts',
  read: (value) => {
    const { text, over } = isRecord(value) ? value : {}
    return typeof text === 'string' && typeof over === 'string' ? { text, over } : undefined
  },
  clean: (draft) => draft,
})

export const profileDraftId = (account: string, field: ProfileField) => `${account}:${field}`

export function forgetProfileDrafts({ username }: { username: string }) {
  for (const field of Object.keys(profileFields) as ProfileField[])
    profileDrafts.drop(profileDraftId(username, field))
}
