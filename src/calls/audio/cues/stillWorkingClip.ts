import clip from './stillWorking.mp3?url'

/** The address of what is heard while a task takes its time. */
export const stillWorkingClip = clip
