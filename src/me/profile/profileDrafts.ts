import { keyValue } from '#platform/keyValue.ts'
import { keptTexts } from '#shared/KeptDrafts.ts'
import { type ProfileField, profileFields } from './profileFields.ts'

/** What was typed into a field of the profile and isn't saved yet. */
export const profileDrafts = keptTexts(keyValue, 'tovra.profileDrafts')

export const profileDraftId = (account: string, field: ProfileField) => `${account}:${field}`

export function forgetProfileDrafts({ username }: { username: string }) {
  for (const field of Object.keys(profileFields) as ProfileField[])
    profileDrafts.drop(profileDraftId(username, field))
}
