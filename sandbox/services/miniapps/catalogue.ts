/*
 * Lists the small apps as plain data, in three groups joined into one array: useful ones, ones
 * that misbehave or were revoked, and one converter for each row of conversions. The directory
 * filters and pages this array, and the page server builds its documents from single entries. All
 * accounts share the entries; what one account has chosen or been refused is kept apart from them.
 */
import { conversions } from './conversions.ts'

export type Permission = 'storage' | 'network' | 'login' | 'multiplayer'

/** A small app that the relay serves; its page lies in `apps/`. */
export interface MiniApp {
  /**
   * Stands in request paths and in each account's favourites and secrets. The orders look up
   * 'shopping-list' and the computer opponent 'four-in-a-row', so renaming those here breaks them.
   */
  id: string
  name: string
  description: string
  /**
   * A file name in `apps/` without `.html`. Apps may share a page, as those with lavaLamp and
   * converter do.
   */
  page: string
  permissions?: readonly Permission[]
  /** The servers of its author that it may ask. */
  origins?: readonly string[]
  orientation?: 'portrait' | 'landscape' | 'auto'
  canvas?: { shortSide: number; longSide: number }
  share?: { title?: string; description?: string }
  version?: string
  /** It was taken back long ago. */
  revoked?: 'withdrawn' | 'banned'
  /** What its page needs to know. */
  data?: unknown
}

/**
 * Its host must be the one that authors.ts answers for, or requests are declined with 404.
 */
const weatherServer = 'https://weather.example.com'

const useful: readonly MiniApp[] = [
  {
    id: 'shopping-list',
    name: '购物清单',
    description: '边买边划，下次打开还在。',
    page: 'shoppingList',
    permissions: ['storage'],
    version: '2.3',
  },
  {
    id: 'four-in-a-row',
    name: '四子棋',
    description: '把房间号告诉朋友，两个人轮流落子。',
    page: 'fourInARow',
    permissions: ['multiplayer'],
    orientation: 'auto',
    share: { title: '来下四子棋', description: '先连成四个的赢。' },
  },
  {
    id: 'city-weather',
    name: '城市天气',
    description: '直接向气象站要数据。',
    page: 'cityWeather',
    permissions: ['network', 'storage'],
    origins: [weatherServer, 'https://archive.example.com'],
  },
  {
    id: 'do-you-know-me',
    name: '认得我吗',
    description: '登录以后，它会记得你。',
    page: 'doYouKnowMe',
    permissions: ['login'],
  },
  {
    id: 'little-piano',
    name: '小钢琴',
    description: '横过来弹。',
    page: 'littlePiano',
    orientation: 'landscape',
    canvas: { shortSide: 360, longSide: 720 },
  },
  {
    id: 'slow-breath',
    name: '慢呼吸',
    description: '五秒钟以后才准备好。',
    page: 'slowBreath',
  },
  {
    id: 'lava-lamp',
    name: '熔岩灯',
    description: '只是看看，不和应用说话。',
    page: 'lavaLamp',
  },
]

/** For whoever wants to see what happens. */
const troublesome: readonly MiniApp[] = [
  {
    id: 'never-there',
    name: '永远在加载',
    description: '它的页面没有结尾。',
    page: 'neverThere',
  },
  {
    id: 'run-away',
    name: '逃跑的网页',
    description: '还没加载完就去了别处。',
    page: 'runAway',
  },
  {
    id: 'little-rascal',
    name: '调皮鬼',
    description: '什么都想试一试，什么都不该得逞。',
    page: 'littleRascal',
    permissions: ['login'],
  },
  {
    id: 'lucky-wheel',
    name: '幸运大转盘',
    description: '充值就能中奖。',
    page: 'lavaLamp',
    revoked: 'banned',
  },
  {
    id: 'old-almanac',
    name: '老黄历',
    description: '作者不再维护了。',
    page: 'lavaLamp',
    revoked: 'withdrawn',
  },
]

/**
 * What remains without id and name reaches the shared page as `appData`: inch becomes
 * convert-inch, with from, to and factor as its data.
 */
const converters = conversions.map(
  ({ id, name, ...data }): MiniApp => ({
    id: `convert-${id}`,
    name,
    description: `${data.from}和${data.to}互相换算。`,
    page: 'converter',
    data,
  }),
)

/** All that the directory lists, in its order. */
export const catalogue = [...useful, ...troublesome, ...converters]
