import { isRecord } from '#shared/records.ts'

/** A finished video on the computer, with all that was made for it. */
export interface VideoProject {
  /** Its folder, which tells it from the others. */
  dir: string
  name: string
  /** The page that the video was drawn from. */
  source?: string
  /** The first one is the final cut. */
  videos: readonly string[]
  keyframes: readonly string[]
  hasDesign: boolean
}

const textsOf = (value: unknown) =>
  Array.isArray(value) ? value.filter((text): text is string => typeof text === 'string' && text !== '') : []

export const readVideoProjects = (reply: unknown): VideoProject[] =>
  (Array.isArray(reply) ? reply : []).filter(isRecord).flatMap(({ dir, name, source, ...made }) =>
    typeof dir === 'string'
      ? {
          dir,
          name: typeof name === 'string' && name ? name : dir,
          ...(typeof source === 'string' && source && { source }),
          videos: textsOf(made.videos),
          keyframes: textsOf(made.keyframes),
          hasDesign: Boolean(made.design),
        }
      : [],
  )
