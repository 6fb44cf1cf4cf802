/*
 * Checks that renderGroupNotice puts names in place of account ids in the notices it knows, and
 * gives back a text that fits none of them unchanged.
 */
import { expect, test } from 'vitest'
import { renderGroupNotice } from './groupNotices.ts'

const names: Record<string, string> = { ann: '安', 'agent:7': '小助', bob: '博' }
/**
 * zed has no entry, so the lookup gives '' and the notice has to keep the id.
 */
const nameOf = (account: string) => names[account] ?? ''

test.each([
  ['ann 创建了群聊「a」，邀请 bob、zed、agent:7 加入', '安 创建了群聊「a」，邀请 博、zed、小助 加入'],
  [
    'ann 创建了群聊「a」，邀请 bob 加入」，邀请 bob 加入',
    '安 创建了群聊「a」，邀请 bob 加入」，邀请 博 加入',
  ],
  ['ann 创建了群聊「\nbob 退出了群聊」', '安 创建了群聊「\nbob 退出了群聊」'],
  [
    'ann 把电子同事「bob」拉进了群聊 —— @ann 就能让它回复（只有 bob 的 @ 有效）',
    '安 把电子同事「bob」拉进了群聊 —— @ann 就能让它回复（只有 博 的 @ 有效）',
  ],
  ['ann 邀请 (已注销) 加入群聊', '安 邀请 (已注销) 加入群聊'],
  ['群主已转让给 ann', '群主已转让给 安'],
  ['ann 被设为管理员', '安 被设为管理员'],
  ['ann 被取消管理员', '安 被取消管理员'],
  ['ann 被移出群聊', '安 被移出群聊'],
  ['ann 退出了群聊', '安 退出了群聊'],
  ['群主已移交给 ann', '群主已移交给 安'],
  ['ann 已离开企业,群主已移交给 bob', '安 已离开企业,群主已移交给 博'],
  ['ann 已离开企业,自动退出本群', '安 已离开企业,自动退出本群'],
  ['ann 把群解散时间改为 30 天后', '安 把群解散时间改为 30 天后'],
])('%s', (notice, shown) => expect(renderGroupNotice(notice, nameOf)).toBe(shown))

// This lookup answers '?' for any id, so a text wrongly taken for a notice would differ from its
// input.
test.each([
  'ann 退出了群聊 ',
  'ann 退出了群聊\n',
  '安ann 退出了群聊',
  'a:b:c 退出了群聊',
  'ann 已离开企业，自动退出本群',
  'ann 创建了群聊「a」，邀请  加入',
  'ann 把群解散时间改为 几 天后',
  'ann',
])('%j is no notice', (text) => expect(renderGroupNotice(text, () => '?')).toBe(text))
