import { clearImAux } from '#shared/im/auxStore.ts'
import { agentAvatars } from './faces/colleagues/AgentAvatarStore.ts'
import { faces } from './faces/FaceCache.ts'
import { clearGroupAvatars } from './faces/groups/GroupMosaics.ts'
import { clearColleagueCaches } from './roster/Roster.ts'

/** Whom an account knows, and what its lists looked like. */
export async function forgetPeople() {
  clearImAux()
  await Promise.all([clearColleagueCaches(), clearGroupAvatars()])
}

/** The pictures of people: they are the same for everybody, so a mere sign-out keeps them. */
export async function forgetFaces() {
  await Promise.all([faces.clear(), agentAvatars().clear()])
}
