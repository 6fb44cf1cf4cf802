import { tr } from '#i18n/locale.ts'
import type { MomentPick } from '../queue/picks.ts'
import { momentLimits } from '../records/moment.ts'

/** A post carries one video or a few photos. The note says what had to go. */
export function mergeMomentPicks(
  existing: readonly MomentPick[],
  added: readonly MomentPick[],
): { picks: readonly MomentPick[]; note?: string } {
  const video = added.find(({ kind }) => kind === 'video')
  if (video) {
    const isAlone = existing.length === 0 && added.length === 1
    return { picks: [video], ...(!isAlone && { note: tr('一条动态只能发一段视频(已替换其它选择)') }) }
  }
  const picks = [...existing, ...added]
  if (picks.length <= momentLimits.images) return { picks }
  return { picks: picks.slice(0, momentLimits.images), note: tr('最多 9 张图') }
}
