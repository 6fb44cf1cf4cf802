/**
 * The voices of the speech service that this deployment uses, in the order in which they are offered. The ids must
 * match the set-up of the call server.
 */
export const standardCallVoices = [
  { id: 'ICL_zh_male_fengfashaonian_tob', name: '风发少年' },
  { id: 'ICL_zh_female_wenrounvsheng_tob', name: '温柔女声' },
  { id: 'ICL_zh_female_huopoguniang_tob', name: '活泼姑娘' },
  { id: 'ICL_zh_female_zhixingjiejie_tob', name: '知性姐姐' },
  { id: 'ICL_zh_male_chenwendashu_tob', name: '沉稳大叔' },
  { id: 'ICL_zh_male_yangguangqingnian_tob', name: '阳光青年' },
  { id: 'ICL_zh_female_qingshuangxuejie_tob', name: '清爽学姐' },
  { id: 'ICL_zh_male_rouheshusheng_tob', name: '柔和书生' },
  { id: 'zh_female_linjiaxiaomei_bigtts', name: '邻家小妹' },
  { id: 'zh_female_zhuanyezhushou_bigtts', name: '专业助手' },
  { id: 'zh_female_jiangshujiejie_bigtts', name: '讲述姐姐' },
  { id: 'zh_male_jiangshugege_bigtts', name: '讲述哥哥' },
  { id: 'zh_male_kailangpengyou_bigtts', name: '开朗朋友' },
  { id: 'zh_male_xinwenzhubo_bigtts', name: '新闻主播' },
  { id: 'zh_female_xinwenzhubo_bigtts', name: '新闻女主播' },
  { id: 'saturn_zh_female_tiexinpengyou_tob', name: '贴心朋友' },
  { id: 'saturn_zh_female_ganliantongshi_tob', name: '干练同事' },
  { id: 'saturn_zh_male_youmotongshi_tob', name: '幽默同事' },
  { id: 'saturn_zh_male_naixinlaoshi_tob', name: '耐心老师' },
] as const

/** Video calls speak with one of these only. */
export const videoCallVoices: readonly string[] = standardCallVoices.map(({ id }) => id)

/** The voices that the call server allows this account in video calls. */
export const allowedVideoVoices = (allowed: unknown): string[] =>
  Array.isArray(allowed) ? videoCallVoices.filter((id) => allowed.includes(id)) : []
