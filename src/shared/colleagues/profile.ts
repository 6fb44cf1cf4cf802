import { countCodePoints } from '../text/codePoints.ts'

export interface ColleagueProfile {
  name: string
  /** The job title. */
  title: string
  /** An emoji, or a picture as a data URL. */
  avatar: string
  persona: string
}

/** In code points. */
export const colleagueNameMaxChars = 24
export const colleagueTitleMaxChars = 24
export const colleaguePersonaMaxChars = 4000
const colleagueAvatarMaxEmojiChars = 16

/** In UTF-16 units, as the picture's data URL counts. */
export const colleagueAvatarMaxChars = 200_000

const trimmed = (value: unknown) => String(value ?? '').trim()

/** The trimmed profile, or what is wrong with it first. */
export function validateColleagueProfile(
  profile: Partial<Record<keyof ColleagueProfile, unknown>>,
): { value: ColleagueProfile; error?: undefined } | { value?: undefined; error: string } {
  const name = trimmed(profile.name)
  const title = trimmed(profile.title)
  const avatar = trimmed(profile.avatar)
  const persona = trimmed(profile.persona)
  const isPicture = avatar.startsWith('data:')
  const error = [
    !name && '请填写名字',
    !title && '请填写岗位',
    countCodePoints(name) > colleagueNameMaxChars && `名字最多 ${colleagueNameMaxChars} 个字`,
    countCodePoints(title) > colleagueTitleMaxChars && `岗位最多 ${colleagueTitleMaxChars} 个字`,
    countCodePoints(persona) > colleaguePersonaMaxChars && `人设最多 ${colleaguePersonaMaxChars} 个字`,
    avatar.length > colleagueAvatarMaxChars && '头像图片太大，请换一张',
    !isPicture && countCodePoints(avatar) > colleagueAvatarMaxEmojiChars && '头像只能是一个 emoji 或一张图片',
  ].find((text) => text !== false)
  return error ? { error } : { value: { name, title, avatar, persona } }
}
