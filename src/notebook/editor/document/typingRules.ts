import { InputRule, inputRules, textblockTypeInputRule, wrappingInputRule } from 'prosemirror-inputrules'
import type { MarkType } from 'prosemirror-model'
import type { Command } from 'prosemirror-state'
import { guardSigns } from '#shared/text/ordinarySigns.ts'
import { bareUrlEnd } from '../markdown/readInline.ts'
import { isInsideCode } from '../menus/triggers.ts'
import { addBlock, makeList } from './commands.ts'
import { itemNumbers } from './itemNumbers.ts'
import { marks, nodes } from './schema.ts'

/* In the text that rules see, U+FFFC stands for a line break or a link to a note. */

/** Signs around words become what they mean when the last one is typed. */
const markRule = (pattern: RegExp, mark: MarkType) =>
  new InputRule(
    pattern,
    (state, match, start, end) => {
      const [whole, before = '', words = ''] = match
      const { index = 0, input = '' } = match
      const sign = index + before.length
      if (guardSigns(input)[sign] !== input[sign]) return null
      const from = start + before.length
      const signLength = (whole.length - before.length - words.length) / 2
      const tr = state.tr.delete(from + signLength + words.length, end).delete(from, from + signLength)
      return tr.addMark(from, from + words.length, mark.create()).removeStoredMark(mark)
    },
    { inCodeMark: false },
  )

/** An address becomes a link as soon as something follows it. */
const linkRule = new InputRule(
  /https?:\/\/[^\s\ufffc]{1,500} $/,
  (state, [match], start, end, text) => {
    const length = bareUrlEnd(match, 0)
    if (length <= 8 || state.doc.rangeHasMark(start, end, marks.link!)) return null
    const href = match.slice(0, length)
    return state.tr.addMark(start, start + length, marks.link!.create({ href })).insertText(text, end)
  },
  { inCodeMark: false },
)

/** An address at the end of a line becomes a link when Enter ends that. What Enter does is left to others. */
export const linkLineEnd: Command = ({ doc, selection: { $from }, tr }, dispatch) => {
  const { parent } = $from
  const text = parent.textBetween(0, $from.parentOffset, undefined, '\ufffc')
  const from = text.search(/https?:\/\/[^\s\ufffc]{1,500}$/)
  const length = from < 0 ? 0 : bareUrlEnd(text, from) - from
  const start = $from.start() + from
  const isTaken = [marks.link!, marks.code!].some((mark) => doc.rangeHasMark(start, $from.pos, mark))
  if (length > 8 && !parent.type.spec.code && !isTaken) {
    const href = text.slice(from, from + length)
    dispatch?.(tr.addMark(start, start + length, marks.link!.create({ href })))
  }
  return false
}

const wikiLinkRule = new InputRule(
  /\[\[([^[\]|\n\ufffc]+)(?:\|([^[\]\n\ufffc]*))?\]\]$/,
  (state, [, target = '', alias = ''], start, end) => {
    const before = state.doc.resolve(start)
    if (
      !target.trim() ||
      isInsideCode(before.parent.textBetween(0, before.parentOffset, undefined, '\ufffc'))
    )
      return null
    const link = nodes.wikiLink!.create({ target: target.trim(), alias: alias.trim() })
    return state.tr.replaceWith(start, end, link)
  },
  { inCodeMark: false },
)

const taskRule = new InputRule(/^\[([ xX]?)\] $/, (state, [, tick = ''], start, end) => {
  const tr = state.tr.delete(start, end)
  const $start = tr.doc.resolve(start)
  const attrs = { checked: tick.trim() !== '' }
  if ($start.depth > 1 && $start.node(-1).type === nodes.listItem)
    return makeList(tr, $start.before(-2), nodes.taskList!, attrs)
  const range = $start.blockRange()!
  const canHold = range.parent.type.contentMatch.matchType(nodes.taskList!)
  return canHold && tr.wrap(range, [{ type: nodes.taskList! }, { type: nodes.taskItem!, attrs }])
})

/** Whoever gives an item a number of its own means that one. */
const numberRule = new InputRule(/^(0|[1-9]\d{0,8})\. $/, (state, [, typed], start, end) => {
  const $start = state.doc.resolve(start)
  const list = $start.depth > 1 ? $start.node(-2) : undefined
  if (list?.type !== nodes.orderedList) return null
  const number = Number(typed)
  const isCounted = itemNumbers(list)[$start.index(-2)] === number
  return state.tr.delete(start, end).setNodeAttribute($start.before(-1), 'number', isCounted ? null : number)
})

const rule = new InputRule(/^(?:---|—-|\*\*\* |___ )$/, (state, _, start, end) =>
  addBlock(state.tr.delete(start, end), nodes.horizontalRule!.create()),
)

export const typingRules = inputRules({
  rules: [
    textblockTypeInputRule(/^(#{1,4}) $/, nodes.heading!, ([, signs]) => ({ level: signs!.length })),
    textblockTypeInputRule(/^```(\w*)\s$/, nodes.codeBlock!, ([, language]) => ({
      language: language || null,
    })),
    wrappingInputRule(/^> $/, nodes.blockquote!),
    wrappingInputRule(/^[-*] $/, nodes.bulletList!),
    wrappingInputRule(
      /^(0|[1-9]\d{0,8})\. $/,
      nodes.orderedList!,
      ([, start]) => ({ start: Number(start) }),
      ([, start], list) => list.childCount + list.attrs.start === Number(start),
    ),
    numberRule,
    taskRule,
    rule,
    wikiLinkRule,
    linkRule,
    markRule(/(^|[^*])\*\*([^*\s](?:[^*]*[^*\s])?)\*\*$/, marks.bold!),
    // Nothing says yet that "显卡 *1，内存*2" and "张*（138****8000）" have no italic words.
    markRule(/(^|[^*])\*([^*\s\d(（](?:[^*]*[^*\s])?)\*$/, marks.italic!),
    markRule(/(^|[^~])~~([^~\s](?:[^~]*[^~\s])?)~~$/, marks.strike!),
    markRule(/(^|[^`])`([^`]+)`$/, marks.code!),
  ],
})
