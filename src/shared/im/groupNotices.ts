/**
 * Recognises the fixed sentences in which a group's events are told and rewrites their account ids
 * as names. Each pattern is split into literals and typed slots; slotValues walks a text through
 * them from left to right and gives the slot contents, or nothing when the text doesn't fit
 * completely. renderGroupNotice takes the first pattern that fits, replaces only the account slots
 * and joins the literals again.
 */
type Slot = 'account' | 'accounts' | 'number' | 'text'

interface Notice {
  slots: Slot[]
  /** What stands before, between and after the slots. */
  literals: readonly string[]
}

/**
 * Used as a template tag, so there is one literal more than slots, and literals[at + 1] exists for
 * each slot.
 */
const notice = (literals: readonly string[], ...slots: Slot[]): Notice => ({ literals, slots })

const groupNoticePatterns = [
  notice`${'account'} 创建了群聊「${'text'}」，邀请 ${'accounts'} 加入`,
  notice`${'account'} 创建了群聊「${'text'}」`,
  notice`${'account'} 把电子同事「${'text'}」拉进了群聊 —— @${'text'} 就能让它回复（只有 ${'account'} 的 @ 有效）`,
  notice`${'account'} 邀请 ${'account'} 加入群聊`,
  notice`群主已转让给 ${'account'}`,
  notice`${'account'} 被设为管理员`,
  notice`${'account'} 被取消管理员`,
  notice`${'account'} 被移出群聊`,
  notice`${'account'} 退出了群聊`,
  notice`群主已移交给 ${'account'}`,
  notice`${'account'} 已离开企业,群主已移交给 ${'account'}`,
  notice`${'account'} 已离开企业,自动退出本群`,
  notice`${'account'} 把群解散时间改为 ${'number'} 天后`,
]

const deletedAccount = '(已注销)'
const account = String.raw`(?:[A-Za-z0-9._-]+(?::[A-Za-z0-9._-]+)?|\(已注销\))`

const tokens = {
  account: new RegExp(account, 'y'),
  accounts: new RegExp(`${account}(?:、${account})*`, 'y'),
  number: /\d+/y,
}

/** What fills the slots of the notice; nothing when the text is another one. */
function slotValues({ slots, literals }: Notice, text: string): string[] | undefined {
  const values: string[] = []
  if (!text.startsWith(literals[0]!)) return undefined
  let start = literals[0]!.length
  for (const [at, slot] of slots.entries()) {
    const next = literals[at + 1]!
    // Free text runs to the last place of the next literal, so a group called "a」，邀请 bob 加入" keeps
    // its bob, and only the real invitation after it is renamed.
    const end = slot === 'text' ? text.lastIndexOf(next) : tokenEnd(tokens[slot], text, start)
    // A missing token or literal gives -1, which is below start and ends the attempt.
    if (end < start || !text.startsWith(next, end)) return undefined
    values.push(text.slice(start, end))
    start = end + next.length
  }
  // Anything left over, even a space or a line break, makes it another text.
  return start === text.length ? values : undefined
}

function tokenEnd(token: RegExp, text: string, start: number) {
  // The sticky expressions are shared and remember their position, so it is set before each test.
  token.lastIndex = start
  return token.test(text) ? token.lastIndex : -1
}

/** Shows people's names in a notice of the group, where the relay writes their account ids. */
export function renderGroupNotice(text: string, nameOf: (account: string) => string): string {
  const shown = (id: string) => (id === deletedAccount ? id : nameOf(id) || id)
  for (const pattern of groupNoticePatterns) {
    const values = slotValues(pattern, text)
    if (!values) continue
    const named = values.map((value, at) => {
      if (pattern.slots[at] === 'account') return shown(value)
      return pattern.slots[at] === 'accounts' ? value.split('、').map(shown).join('、') : value
    })
    return pattern.literals.map((literal, at) => literal + (named[at] ?? '')).join('')
  }
  return text
}
