/*
 * Generates a long conversation from two tables, asking for every amount of every ingredient in
 * turn and closing with a summary table. All weights are computed from the grams per cup, so
 * answers and table cannot drift apart.
 */
import { Past } from './past.ts'

/** Grams in an American cup, and what a cook should know of it. */
const ingredients = [
  ['中筋面粉', 125, '用勺子舀进杯里再刮平，直接用杯子挖会多出两成'],
  ['白砂糖', 200, '颗粒粗细差别不大'],
  ['红糖', 220, '按压实的算'],
  ['黄油', 227, '一杯正好是两条'],
  ['全脂牛奶', 245, '体积是 240 毫升'],
  ['蜂蜜', 340, '杯子先抹点油，倒得干净'],
  ['燕麦片', 90, '指的是传统燕麦，不是速食的'],
  ['可可粉', 85, '过筛以后再称'],
  ['玉米淀粉', 128, '别压实'],
  ['淡奶油', 240, '冷藏的更好打发'],
  ['核桃碎', 120, '切成豌豆大小'],
  ['椰丝', 80, '无糖的那种'],
  ['蓝莓', 150, '冷冻的不用解冻'],
  ['长粒米', 185, '指生米'],
] as const

const amounts = [
  ['¼', 0.25],
  ['⅓', 1 / 3],
  ['½', 0.5],
  ['⅔', 2 / 3],
  ['¾', 0.75],
  ['1', 1],
  ['1½', 1.5],
  ['2', 2],
  ['2½', 2.5],
  ['3', 3],
  ['3½', 3.5],
  ['4', 4],
] as const

/** Somebody translates an American cook book: one conversion after the other, for weeks. */
export function cookBook(startedAt: number) {
  const past = new Past('recipe-units', startedAt)
  past.user('我在翻译一本美式菜谱，后面会一条条问你换算，按克回答，顺便提醒容易出错的地方。')
  past.reply('好。一杯按 **240 毫升**算，重量取整到克。直接报名称和分量就行。')
  // Each amount is one round through all ingredients, with ten hours before its first question and
  // nine minutes before each of the others.
  amounts.forEach(([written, cups], round) => {
    ingredients.forEach(([name, grams, hint], i) => {
      // Divides the exact grams, not the rounded ones: ¼ cup of flour is 31.25 g, shown as 31 克
      // and 1.1 盎司.
      const ounces = (grams * cups) / 28.35
      past.later(i === 0 ? 600 : 9)
      past.user(
        [`${written} 杯${name}是多少克？`, `${name}，${written} 杯`, `那 ${written} 杯${name}呢？`][
          (round + i) % 3
        ]!,
      )
      // Adding `round` shifts the pattern, so over the 12 rounds each ingredient gets its hint
      // three times.
      past.reply(
        `**${Math.round(grams * cups)} 克**（约 ${ounces.toFixed(1)} 盎司）。${(round + i) % 4 === 0 ? `${hint}。` : ''}`,
      )
    })
  })
  past.later(30).user('这一章翻完了，把常用的整理成表吧')
  // Flour gives 125, 63 (from 62.5) and 8 (from 7.8).
  const rows = ingredients.map(
    ([name, grams]) => `| ${name} | ${grams} | ${Math.round(grams / 2)} | ${Math.round(grams / 16)} |`,
  )
  past.reply(
    `| 材料 | 1 杯 | ½ 杯 | 1 汤匙 |\n|---|---:|---:|---:|\n${rows.join('\n')}\n\n单位都是克。一杯是 16 汤匙。`,
  )
  return past.messages
}
