import { keyValue } from '#platform/keyValue.ts'
import { petAtlasCache, petImageCache } from './images/PetAtlasCache.ts'
import { petIdentityKey } from './petScope.ts'
import { petPreferencesKey, petResourcesKey } from './preferences.ts'

/** Drops which pet an account had, and the pictures of all that were made on computers. */
export async function forgetPet({ account }: { account: string }) {
  const scope = `account:${account}`
  for (const key of [petPreferencesKey(scope), petResourcesKey(scope), petIdentityKey]) keyValue.remove(key)
  await Promise.all([petAtlasCache.clear(), petImageCache.clear()])
}
