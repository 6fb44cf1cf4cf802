import { systemClock } from '#platform/clock.ts'
import { KeptPosts } from './KeptPosts.ts'
import { PostQueue } from './PostQueue.ts'
import { uploadMomentPick } from './uploadMomentPick.ts'

/** One queue for all accounts that sign in while the app runs. */
export const pendingMomentQueue = new PostQueue({
  clock: systemClock,
  randomId: () => crypto.randomUUID(),
  upload: uploadMomentPick,
  kept: new KeptPosts(),
})
