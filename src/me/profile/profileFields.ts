import type { Profile } from './MyProfile.ts'

/** What the user writes; the texts are translated when they are drawn. */
export const profileFields = {
  nickname: {
    label: '昵称',
    /** In code points. */
    max: 32,
    hint: '别人看到的昵称;设了备注 / 企业真名的人以那个为准',
  },
  region: { label: '地区', max: 40, hint: '' },
  bio: { label: '签名', max: 120, hint: '' },
} as const

export type ProfileField = keyof typeof profileFields

export const genders = [
  { id: 'male', label: '男' },
  { id: 'female', label: '女' },
  { id: '', label: '不显示' },
] as const

export const genderLabel = (gender: Profile['gender']) =>
  genders.find(({ id }) => id !== '' && id === gender)?.label ?? ''
