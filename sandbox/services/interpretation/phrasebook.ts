/** The same few sentences in every language that the service speaks or writes. */
export const phrasebook: Record<string, readonly string[]> = {
  zh: [
    '很高兴你们能来，先坐，咖啡马上好。',
    '你们现在开了几家店？',
    '我们的豆子都是小批量烘焙的。',
    '那我们先从每周五送一次货开始。',
    '周五上午十点前能到吗？',
  ],
  en: [
    'Glad you could come. Have a seat, coffee is on its way.',
    'How many shops are you running now?',
    'We roast all our beans in small batches.',
    'Then let us start with a weekly delivery on Fridays.',
    'Could it arrive before ten on Friday morning?',
  ],
  ja: [
    'お越しいただきありがとうございます。おかけください、コーヒーをお持ちします。',
    '今は何店舗ありますか？',
    '豆はすべて少量ずつ焙煎しています。',
    'では毎週金曜日の配達から始めましょう。',
    '金曜の午前十時までに届きますか？',
  ],
  ko: [
    '와 주셔서 반갑습니다. 앉으세요, 커피 곧 나옵니다.',
    '지금 매장이 몇 개인가요?',
    '저희 원두는 모두 소량으로 볶습니다.',
    '그럼 매주 금요일 배송부터 시작하죠.',
    '금요일 오전 열 시 전에 도착할까요?',
  ],
  fr: [
    'Ravi de vous voir. Asseyez-vous, le café arrive.',
    'Combien de boutiques avez-vous maintenant ?',
    'Nous torréfions tous nos grains en petites quantités.',
    'Commençons donc par une livraison chaque vendredi.',
    'Est-ce possible avant dix heures vendredi matin ?',
  ],
  de: [
    'Schön, dass ihr da seid. Setzt euch, der Kaffee kommt gleich.',
    'Wie viele Läden habt ihr inzwischen?',
    'Wir rösten alle Bohnen in kleinen Mengen.',
    'Dann fangen wir mit einer Lieferung jeden Freitag an.',
    'Geht es am Freitag vor zehn Uhr?',
  ],
  'yue-CN': [
    '好開心你哋嚟到，坐低先，咖啡就嚟得。',
    '你哋而家開咗幾多間鋪？',
    '我哋啲豆全部都係少量烘焙嘅。',
    '咁我哋由逢星期五送一次貨開始。',
    '星期五朝早十點前送唔送到？',
  ],
}

/**
 * One direction only. The codes are keys of the phrasebook, except 'zhen', which sentence()
 * resolves to zh or en by turns.
 */
export interface Pair {
  source: string
  target: string
}

/**
 * A pair doesn't imply its reverse, so both are listed: zh and en give zh to en, then en to zh.
 */
const bothWays = (one: string, other: string): Pair[] => [
  { source: one, target: other },
  { source: other, target: one },
]

/** Automatic Chinese and English, then everything that is spoken both ways. */
export const usualPairs: readonly Pair[] = [
  { source: 'zhen', target: 'zhen' },
  ...['en', 'ja', 'ko', 'fr', 'de'].flatMap((other) => bothWays('zh', other)),
  ...['ja', 'fr', 'de'].flatMap((other) => bothWays('en', other)),
]

/**
 * Looked up instead of the usual pairs when the mode is s2t. English goes to yue-CN but not back.
 */
export const usualCaptionPairs: readonly Pair[] = [
  ...bothWays('zh', 'yue-CN'),
  { source: 'en', target: 'yue-CN' },
]

/**
 * A start may name only a voice from this list, and the test expects two of them.
 */
export const usualVoices = ['zh_female_vv_uranus_bigtts', 'zh_male_jingqiangkanye_emo_mars_bigtts']

/** What is understood of the n-th sentence. Where two languages are told apart, people take turns. */
export function sentence({ source, target }: Pair, n: number) {
  // For 'zhen', sentence 0 is Chinese put into English, and sentence 1 is English put into
  // Chinese.
  const [from, to] = source !== 'zhen' ? [source, target] : n % 2 ? ['en', 'zh'] : ['zh', 'en']
  // The count starts again after the last Chinese sentence: with five of them, n = 7 gives index
  // 2. So each language in a pair needs an entry with at least as many sentences as zh, in the
  // same order, or text and translation no longer belong together.
  const said = (language: string) => phrasebook[language]![n % phrasebook.zh!.length]!
  return { text: said(from), translation: said(to) }
}
