/*
 * Checks that validateColleagueProfile trims, accepts each field at its limit, and otherwise
 * reports the first fault alone.
 */
import { expect, test } from 'vitest'
import { validateColleagueProfile } from './profile.ts'

const profile = { name: ' 小蓝 ', title: '分析师', avatar: '🐬🐬', persona: ' ' }

test('a profile is trimmed', () => {
  expect(validateColleagueProfile(profile)).toEqual({
    value: { name: '小蓝', title: '分析师', avatar: '🐬🐬', persona: '' },
  })
  // The emoji name fills 48 UTF-16 units yet passes as 24 code points; the avatar has 5 + 199,995
  // = 200,000 units.
  const most = {
    name: '😀'.repeat(24),
    title: 't'.repeat(24),
    avatar: `data:${'a'.repeat(199_995)}`,
    persona: '字'.repeat(4000),
  }
  expect(validateColleagueProfile(most).value).toEqual(most)
})

// Where name and persona are both too long, the name's message wins.
test.each([
  [{ name: ' ', title: '' }, '请填写名字'],
  [{ title: undefined }, '请填写岗位'],
  [{ name: '😀'.repeat(25), persona: 'x'.repeat(4001) }, '名字最多 24 个字'],
  [{ title: 't'.repeat(25) }, '岗位最多 24 个字'],
  [{ persona: 'x'.repeat(4001) }, '人设最多 4000 个字'],
  [{ avatar: `data:${'a'.repeat(199_996)}` }, '头像图片太大，请换一张'],
  [{ avatar: 'a'.repeat(17) }, '头像只能是一个 emoji 或一张图片'],
])('%j: %s', (change, error) =>
  expect(validateColleagueProfile({ ...profile, ...change })).toEqual({ error }),
)
