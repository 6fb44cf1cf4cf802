import type { Locale } from '#i18n/locale.ts'
import type { NativePlatform } from '#platform/native.ts'
import type { LibraryAlbum, MediaKinds } from '#platform/plugins/mediaLibrary.ts'
import { fillPlaceholders, type Translate } from '#shared/text/translate.ts'

type Names = Readonly<Record<string, string>>

/** Albums that every phone of a system has, in Chinese. */
const known: Readonly<Record<NativePlatform, Names>> = {
  ios: {
    recents: '最近项目',
    favorites: '个人收藏',
    videos: '视频',
    selfies: '自拍',
    livePhotos: '实况照片',
    portrait: '人像',
    spatial: '空间',
    panoramas: '全景照片',
    timelapses: '延时摄影',
    slomo: '慢动作',
    cinematic: '电影效果',
    bursts: '连拍快照',
    screenshots: '截屏',
    screenRecordings: '屏幕录制',
    animated: '动图',
    longExposures: '长曝光',
    raw: 'RAW',
    recentlyAdded: '最近添加',
  },
  android: {
    videos: '所有视频',
    images: '所有图片',
    favorites: '收藏',
    camera: '相机',
    screenshots: '截屏',
    screenrecords: '录屏',
    wechat: '微信',
    downloads: '下载',
    pictures: '图片',
    movies: '影片',
    douyin: '抖音',
    jianying: '剪映',
    dianping: '大众点评',
    xiaohongshu: '小红书',
    dingtalk: '钉钉',
    qq: 'QQ',
    tencent: '腾讯',
    alipay: '支付宝',
    taobao: '淘宝',
    weibo: '微博',
    bluetooth: '蓝牙',
    root: '手机根目录',
    sdroot: '存储卡根目录',
  },
}

/** Where the English word of an album differs from that of the same Chinese word elsewhere. */
const english: Readonly<Record<NativePlatform, Names>> = {
  ios: { videos: 'Videos' },
  android: { downloads: 'Downloads', pictures: 'Pictures', movies: 'Movies' },
}

export interface AlbumWords {
  tr: Translate
  locale: Locale
  platform: NativePlatform
}

/** The name of the whole library. */
export function allItemsTitle(kinds: MediaKinds, { tr, platform }: Omit<AlbumWords, 'locale'>) {
  if (kinds === 'mixed') return platform === 'ios' ? tr('最近项目') : tr('图片和视频')
  return kinds === 'image' ? tr('所有图片') : tr('所有视频')
}

export function albumTitle({ kind, key = '', title }: LibraryAlbum, kinds: MediaKinds, words: AlbumWords) {
  const { tr, locale, platform } = words
  if (kind === 'all') return allItemsTitle(kinds, words)
  const name = known[platform][key]
  return (locale === 'en' && english[platform][key]) || (name ? tr(name) : title)
}

/** The albums worth listing; one that sees only some items has no others than the whole library. */
export function visibleAlbums(albums: readonly LibraryAlbum[], kinds: MediaKinds, limited: boolean) {
  const all = albums.filter(({ kind }) => kind === 'all')
  if (limited) return all
  const isWanted = ({ kind, count }: LibraryAlbum) =>
    kind !== 'all' && count > 0 && (kind !== 'videos' || kinds === 'mixed')
  return [...all, ...albums.filter(isWanted)]
}

const folderCount = /(\d{1,9}) 个文件夹/g
const subtitles = ['直接放在手机存储根目录的文件', '直接放在存储卡根目录的文件', '手机根目录', '存储卡根目录']

/** What Android's library says of merged folders, in the user's language. */
export function localizeAlbumSubtitle(text: string, tr: Translate) {
  const counted = text
    .replaceAll('两个文件夹', () => tr('两个文件夹'))
    .replace(folderCount, (_, n) => fillPlaceholders(tr('{n} 个文件夹'), { n }))
  return subtitles.reduce((words, phrase) => words.replaceAll(phrase, () => tr(phrase)), counted)
}
