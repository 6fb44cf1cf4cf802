/*
 * Builds the rows of the menus for "/" and "[[", pairing what is shown with the action that
 * follows a choice. Block offers are a fixed table filtered by the query; link offers come from
 * note titles, with a last row for a title that isn't known yet. The actions are ProseMirror
 * commands, except that the picture row carries just a word.
 */
import type { Command } from 'prosemirror-state'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { formatDayKey } from '#ui/wheels/dates.ts'
import type { NotebookTranslate } from '../../notebookTr.ts'
import { insertBlock, toggleCodeBlock, toggleHeading, toggleList, toggleQuote } from '../document/commands.ts'
import { nodes } from '../document/schema.ts'
import type { LinkTitle } from '../editorProps.ts'

/** A row of the menu that opens while one types. */
export interface Offer {
  id: string
  icon: IconName
  label: string
  hint: string
  /** What it puts in place of what was typed. */
  action: Command | 'picture'
}

export const insertText =
  (text: string): Command =>
  (state, dispatch) => {
    // Called without dispatch, a ProseMirror command only tells whether it applies; this one then
    // answers true and changes nothing.
    dispatch?.(state.tr.insertText(text).scrollIntoView())
    return true
  }

/** What "/" offers. */
export function blockOffers(query: string, tr: NotebookTranslate, today = new Date()): Offer[] {
  const day = formatDayKey(today)
  const rows: [IconName, string, string, string, Offer['action']][] = [
    ['h1', tr('一级标题'), '#', 'h1 heading 标题 一级', toggleHeading(1)],
    ['h2', tr('二级标题'), '##', 'h2 heading 标题 二级', toggleHeading(2)],
    ['h3', tr('三级标题'), '###', 'h3 heading 标题 三级', toggleHeading(3)],
    [
      'tasks',
      tr('待办清单', 'Task checklist'),
      '- [ ]',
      'todo task check 待办 清单',
      toggleList(nodes.taskList!),
    ],
    ['ul', tr('无序列表'), '-', 'ul bullet list 列表 无序', toggleList(nodes.bulletList!)],
    [
      'ol',
      tr('有序列表', 'Numbered list'),
      '1.',
      'ol ordered number 列表 有序',
      toggleList(nodes.orderedList!),
    ],
    ['quoteBlock', tr('引用块'), '>', 'quote blockquote 引用 摘录', toggleQuote],
    ['codeBlock', tr('代码块'), '```', 'code block 代码', toggleCodeBlock],
    ['minus', tr('分割线'), '---', 'hr divider line 分割线', insertBlock(nodes.horizontalRule!.create())],
    ['image', tr('插入图片'), 'img', 'image photo pic 图片 照片', 'picture'],
    ['link', tr('关联笔记'), '[[', 'link wikilink 双链 关联 笔记', insertText('[[')],
    ['clock', tr('今天日期'), day, 'date today 日期 今天', insertText(`${day} `)],
  ]
  // A blank query keeps the whole table, since it is contained in each row's text.
  const wanted = query.trim().toLowerCase()
  return rows
    .filter(([, label, , keywords]) => `${label}\n${keywords}`.toLowerCase().includes(wanted))
    .map(([icon, label, hint, , action]) => ({ id: icon, icon, label, hint, action }))
}

const mostTitles = 6

const linkTo =
  (target: string): Command =>
  ({ tr, schema }, dispatch) => {
    // The selection is read after the replacement has moved it, so the space lands right behind
    // the new link. The false keeps the link from taking on the marks of the text around it.
    dispatch?.(
      tr
        .replaceSelectionWith(nodes.wikiLink!.create({ target }), false)
        .insert(tr.selection.from, schema.text(' '))
        .scrollIntoView(),
    )
    return true
  }

/** What "[[" offers: notes by their titles, and one that doesn't exist yet. */
export function linkOffers(query: string, titles: readonly LinkTitle[], tr: NotebookTranslate): Offer[] {
  const wanted = query.trim()
  const found: Offer[] = []
  // A blank query, or one with a sign that would break the link, counts as known from the start,
  // so no row for creating it is added.
  let isKnown = wanted === '' || /[|\]]/.test(wanted)
  for (const { title: written, folder } of titles) {
    const title = written.trim()
    // These signs would end the link within the title.
    if (!title || /[[\]|]/.test(title) || !title.toLowerCase().includes(wanted.toLowerCase())) continue
    if (title.toLowerCase() === wanted.toLowerCase()) isKnown = true
    found.push({
      id: `${found.length} ${title}`,
      icon: 'file',
      label: title,
      hint: folder,
      action: linkTo(title),
    })
    if (found.length === mostTitles) break
  }
  if (isKnown) return found
  // The replacement is a function so that a typed $& stays as it is and isn't read as a pattern.
  const label = tr('创建并链接「{title}」').replace('{title}', () => wanted)
  return [...found, { id: 'create', icon: 'plus', label, hint: '', action: linkTo(wanted) }]
}
