import clip from './stillWorking.mp3?url'

/** Fetched when a task first takes its time. */
export const stillWorkingClip = clip
