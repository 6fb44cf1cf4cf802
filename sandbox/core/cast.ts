import type { ComputerTraits } from '../computer/computer.ts'
import type { Face } from './face.ts'

export interface Person {
  username: string
  /** The nickname that others read. */
  name: string
  gender: 'male' | 'female'
  region: string
  bio: string
  phone?: string
  face: Face
  /** In which language this person writes. */
  language: 'zh' | 'en'
  /** None unless told otherwise; the demo account has the usual ones. */
  computers?: readonly ComputerTraits[]
  /** Their place in the organisation, for whoever works there. */
  job?: { realName: string; title: string; department: string }
}

/** Everybody who lives in a sandbox. Each can sign in, with "sandbox-" and the user name as password. */
export const cast = [
  {
    username: 'demo',
    name: '叶知秋',
    gender: 'female',
    region: '上海',
    bio: '把复杂的事说简单',
    phone: '+8613800138000',
    face: {
      ground: [255, 224, 178],
      skin: [244, 203, 170],
      hair: [58, 38, 32],
      shirt: [229, 115, 88],
      cut: 'long',
    },
    language: 'zh',
    job: { realName: '叶知秋', title: '产品经理', department: '产品部' },
  },
  {
    username: 'lin',
    name: '林夏',
    gender: 'male',
    region: '杭州',
    bio: '周末不是在山上，就是在去山上的路上',
    face: {
      ground: [200, 226, 240],
      skin: [236, 188, 150],
      hair: [40, 36, 40],
      shirt: [66, 110, 150],
      cut: 'short',
      glasses: true,
    },
    language: 'zh',
    computers: [{ device: 'pc-lin', name: '林夏的 MacBook', version: '3.2.0', platform: 'darwin' }],
  },
  {
    username: 'chen',
    name: 'Rachel Chen',
    gender: 'female',
    region: 'Singapore',
    bio: 'Slides, spreadsheets and strong coffee',
    face: {
      ground: [232, 214, 238],
      skin: [250, 214, 190],
      hair: [126, 74, 44],
      shirt: [130, 90, 160],
      cut: 'bun',
    },
    language: 'en',
    computers: [{ device: 'pc-chen', name: 'Rachel’s Laptop', version: '3.2.0', platform: 'win32' }],
    job: { realName: 'Rachel Chen', title: 'Finance Lead', department: 'Finance' },
  },
  {
    username: 'yuan',
    name: '阿远',
    gender: 'male',
    region: '杭州',
    bio: '徒步群群主，下雨改期',
    face: {
      ground: [214, 232, 200],
      skin: [214, 164, 124],
      hair: [70, 46, 30],
      shirt: [90, 140, 90],
      cut: 'curly',
    },
    language: 'zh',
  },
  {
    username: 'emma',
    name: 'Emma Clarke',
    gender: 'female',
    region: 'Bristol',
    bio: '',
    face: {
      ground: [250, 214, 214],
      skin: [252, 222, 204],
      hair: [214, 164, 92],
      shirt: [60, 120, 130],
      cut: 'long',
      glasses: true,
    },
    language: 'en',
    job: { realName: 'Emma Clarke', title: 'Designer', department: '设计部' },
  },
  {
    username: 'zhou',
    name: '周敏',
    gender: 'female',
    region: '上海',
    bio: '有事请发审批',
    face: {
      ground: [255, 238, 190],
      skin: [238, 194, 160],
      hair: [30, 28, 34],
      shirt: [70, 80, 110],
      cut: 'bun',
      glasses: true,
    },
    language: 'zh',
    job: { realName: '周敏', title: '人事经理', department: '人事部' },
  },
  {
    username: 'ming',
    name: '明明',
    gender: 'male',
    region: '苏州',
    bio: '',
    face: {
      ground: [206, 234, 226],
      skin: [228, 180, 142],
      hair: [52, 44, 44],
      shirt: [214, 150, 60],
      cut: 'short',
    },
    language: 'zh',
  },
] as const satisfies readonly Person[]

export type Name = (typeof cast)[number]['username']

export const passwordOf = (username: string) => `sandbox-${username}`

/** The person behind an account; none for one that a test has made. */
export const personOf = (username: string): Person | undefined =>
  cast.find((person) => person.username === username)

/** The organisation at which those with a job work. */
export const organisation = { id: 'org-juniper', name: '青桐设计 Juniper Studio' }

/** Whom a new account knows from the beginning. */
export const firstFriends: readonly Name[] = ['lin', 'chen']

/** Who is friends with whom among the cast. */
export const friendships: readonly (readonly [Name, Name])[] = [
  ['demo', 'lin'],
  ['demo', 'chen'],
  ['demo', 'yuan'],
  ['demo', 'emma'],
  ['lin', 'yuan'],
  ['lin', 'ming'],
  ['chen', 'emma'],
]
