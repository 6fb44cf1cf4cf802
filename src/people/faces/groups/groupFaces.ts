import { filledText, isRecord } from '#shared/records.ts'
import { initialOf } from '#shared/text/graphemes.ts'
import type { Translate } from '#shared/text/translate.ts'
import { avatarColorStyle } from '#ui/kit/avatarColorStyle.ts'
import type { ThemeId } from '#ui/theme/themeTable.ts'

/** Somebody in the face of a group. */
export interface GroupFace {
  /** AI colleagues have "agent:" before their id. */
  account: string
  name: string
  /** Of an AI colleague: an emoji, or a picture as a data URL. */
  avatar?: string
  /** What the colour goes by, where that isn't the account. */
  tone?: string
}

/** What a list of conversations tells of a group's members. */
interface GroupFacesRow {
  faces?: readonly string[]
  faceProfiles?: Readonly<Record<string, unknown>>
}

export const isAgentAccount = (account: string) => account.startsWith('agent:')

export const groupFacesOf = (
  { faceProfiles = {}, faces = [] }: GroupFacesRow,
  displayNameOf: (account: string) => string,
  tr: Translate,
): GroupFace[] =>
  faces.map((account) => {
    if (!isAgentAccount(account)) return { account, name: displayNameOf(account) }
    const profile = Object.hasOwn(faceProfiles, account) ? faceProfiles[account] : undefined
    const avatar = isRecord(profile) ? filledText(profile.avatar) : undefined
    const name = isRecord(profile) ? filledText(profile.name) : undefined
    return { account, name: name || tr('AI同事'), ...(avatar && { avatar }), ...(name && { tone: name }) }
  })

/** What stands on a face without a picture. */
export const letterOf = ({ account, avatar, name }: GroupFace) =>
  isAgentAccount(account) && avatar && !/^data:image\//i.test(avatar)
    ? avatar
    : name.trim() && initialOf(name)

export const colorsOf = ({ account, tone }: GroupFace, theme: ThemeId) =>
  avatarColorStyle(tone ?? account, theme)
