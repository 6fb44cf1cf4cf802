import type { Translate } from '#shared/text/translate.ts'

/** How far a search has got: through the whole history, or only through what is loaded here. */
export type SearchScope = 'pending' | 'whole' | 'offline' | 'legacy'

const notes = {
  pending: '（正在整部历史里找…）',
  offline: '（电脑连不上，只搜了已加载的）',
  legacy: '（电脑版本旧，只搜了已加载的）',
} as const

/** Stands behind the number of sessions that were found. */
export function searchScopeNote(tr: Translate, scope: SearchScope, hostHasMore: boolean): string {
  if (scope !== 'whole') return tr(notes[scope])
  return hostHasMore ? tr('（还有更早的）') : ''
}

export const searchEmptyTitle = (tr: Translate, scope: SearchScope) =>
  tr(scope === 'pending' ? '正在整部历史里找…' : '没有匹配的对话')

const hints = {
  pending: '正在把这个词发给电脑，在整部历史里找。',
  whole: '标题和文件夹里都没有这个词，换个词试试。',
  offline: '电脑连不上，只搜了已加载的对话。',
  legacy: '电脑上的 Pemberlo 版本较旧，只搜了已加载的对话。换个词试试，标题和文件夹都能搜。',
} as const

export const searchEmptyHint = (tr: Translate, scope: SearchScope, listHasMore: boolean) =>
  tr(
    scope === 'legacy' && listHasMore
      ? '电脑上的 Pemberlo 版本较旧，只搜了已加载的对话，点下面继续往回找。'
      : hints[scope],
  )
