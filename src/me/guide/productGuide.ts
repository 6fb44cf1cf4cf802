/*
 * Holds the texts of the product guide in Chinese and English as plain data, with no logic. Cards
 * are drawn in the order of the array, each with a title, paragraphs and sometimes a note. The
 * split at the end is a separate table that the page draws inside accented cards. Both languages
 * stand side by side in one entry, so a change to one text has its counterpart close at hand.
 */
import type { IconName } from '#ui/icons/iconPaths.ts'

/**
 * The texts of one card in one language. These texts are shown as they stand and don't pass
 * through the translation function, so each language has to be written out in full.
 */
interface GuideText {
  title: string
  /**
   * One paragraph per entry, in reading order. The page uses the paragraph itself as its React
   * key, so no two within a card may be equal.
   */
  body: readonly string[]
  /**
   * Drawn below the paragraphs in a style of its own. Where it is missing, the page leaves the
   * line out.
   */
  note?: string
  /** In place of the note where the app may not point to the website. */
  iosNote?: string
}

export interface GuideCard {
  /**
   * Also the React key of the card on the page, so each card needs an icon that no other card has.
   * Reusing one would give two siblings the same key.
   */
  icon: IconName
  /** The one that everybody should have read. */
  accent?: boolean
  /**
   * The names zh and en are the values of the locale, which the page uses as the index. Another
   * locale would need a field of its own here, in every card and in the split below.
   */
  zh: GuideText
  en: GuideText
}

/**
 * The order here is the order on the page. The card with the laptop is the accented one, so the
 * lists of productGuideSplit appear there, and accenting a second card would draw them twice. It
 * is also the one card with notes: its common note mentions the website, while its iosNote tells
 * how to connect without naming it. A note that mentions the website needs such a counterpart in
 * both languages, since iOS otherwise falls back to the common one.
 */
export const productGuideCards: readonly GuideCard[] = [
  {
    icon: 'robot',
    zh: {
      title: '它替你把事做完',
      body: [
        '说一声，它就自己读文件、改代码、跑命令，做完拿给你看。',
        '它住在你自己的电脑上，用你的文件和工具。',
        '模型已经内置，不用自己准备密钥。',
      ],
    },
    en: {
      title: 'It gets things done',
      body: [
        'Just ask: it reads files, edits code and runs commands by itself, then shows you the result.',
        'It lives on your own computer and works with your files and tools.',
        'The models are built in, so you need no key of your own.',
      ],
    },
  },
  {
    icon: 'laptop',
    accent: true,
    zh: {
      title: '电脑干活，手机指挥',
      body: [
        '活由电脑来做：装好桌面版，并且开着。',
        '在手机上把事情交过去，随时看进度。',
        '要你拿主意时，手机会提醒你。',
      ],
      note: '桌面版在官网下载，用同一个账号登录就能连上。',
      iosNote: '在电脑上装好桌面版，用同一个账号登录就能连上。',
    },
    en: {
      title: 'Your computer works, your phone leads',
      body: [
        'The work happens on your computer: install the desktop app there and keep it running.',
        'Hand things over from your phone and look in on them whenever you like.',
        'When something needs your decision, your phone tells you.',
      ],
      note: 'Get the desktop app from our website and sign in with the same account. That connects the two.',
      iosNote:
        'Install the desktop app on your computer and sign in with the same account. That connects the two.',
    },
  },
  {
    icon: 'grid',
    zh: {
      title: '两个世界，各记各的',
      body: [
        '「代码」管项目，「助理」管日常。',
        '两边各有自己的记忆，互不打扰。',
        '它们连的是同样几台电脑。',
      ],
    },
    en: {
      title: 'Two worlds, each with its own memory',
      body: [
        '“Code” is for your projects, “Assistant” for everything else.',
        'Each remembers its own things and leaves the other alone.',
        'Both reach the same computers.',
      ],
    },
  },
  {
    icon: 'users',
    zh: {
      title: 'AI 同事，点名就接活',
      body: [
        '可以有好几位，各有名字、性格和记忆。',
        '拉进群里，@ 一下就开始做。',
        '做到一半，也能交给另一位接着做。',
      ],
    },
    en: {
      title: 'AI colleagues who answer to their names',
      body: [
        'Have as many as you need, each with a name, a character and a memory.',
        'Bring them into a group and mention one with @ to give it a task.',
        'They can hand work over to one another halfway through.',
      ],
    },
  },
  {
    icon: 'clock',
    zh: {
      title: '交代完就去忙别的',
      body: [
        '它在后台接着做，做完发通知给你。',
        '遇到要你决定的事，会递来一张卡片，点一下就行。',
        '每天都要做的事，定个时间，它到点自己开始。',
      ],
    },
    en: {
      title: 'Hand it over and get on with your day',
      body: [
        "It carries on in the background and notifies you when it's done.",
        'If it needs a decision, you get a card and answer with a tap.',
        'Give it a time for daily jobs and it starts on its own.',
      ],
    },
  },
  {
    icon: 'star',
    zh: {
      title: '难事可以一起上',
      body: ['活儿太大时，一队智能体分头同时做。', '事关重大时，几个模型先商量出一致的结论，再动手。'],
    },
    en: {
      title: 'Several heads for the hard ones',
      body: [
        'Big jobs are split up, and a team of agents works on the parts at the same time.',
        'When it matters, several models agree on an answer before anything is done.',
      ],
    },
  },
  {
    icon: 'file',
    zh: {
      title: '办公的东西也在这里',
      body: [
        '云表格和云文档，大家一起改。',
        '云盘放文件，换台设备照样能打开。',
        '请假、报销这些审批，手机上就能批。',
        '群聊谈事，朋友圈看看同事和朋友的近况。',
      ],
    },
    en: {
      title: 'Your office is here too',
      body: [
        'Edit cloud tables and documents together.',
        'Keep files in your drive and open them on any device.',
        'Approve leave, expenses and the like from your phone.',
        'Talk things over in groups, and see in Moments how everyone is doing.',
      ],
    },
  },
  {
    icon: 'image',
    zh: {
      title: '看得懂，画得出，听得见',
      body: [
        '说出想要的画面，它就画给你。',
        '短视频也能生成。',
        '不想打字，按住说话就行。',
        '把图片、视频或文档发给它，它看完再回答你。',
      ],
    },
    en: {
      title: 'It sees, draws and listens',
      body: [
        'Describe a picture and it makes one for you.',
        'It can create short videos as well.',
        "Don't feel like typing? Hold to talk.",
        'Send it pictures, videos or documents, and it looks through them before it answers.',
      ],
    },
  },
  {
    icon: 'puzzle',
    zh: {
      title: '还想会更多，就装上',
      body: ['技能商店里挑一个技能，装好它就会了。', '小程序点开就用，不用另外安装。'],
    },
    en: {
      title: 'Teach it something new',
      body: [
        "Pick a skill in the skill store, and once it's installed the assistant knows how.",
        'Mini apps open with a tap. There is nothing to install.',
      ],
    },
  },
  {
    icon: 'book',
    zh: {
      title: '你的东西归你，用多少算多少',
      body: [
        '你的文件和成果留在你自己的电脑上。',
        '调用模型按用量计费，花的是积分。',
        '版本、隐私政策和用户协议都在「我的 → 全部服务 → 支持与关于」里。',
      ],
    },
    en: {
      title: 'Your work is yours, and you pay for what you use',
      body: [
        'Your files and results stay on your own computer.',
        'Calls to models are metered and paid for with credits.',
        "You'll find the version, the privacy policy and the terms under Me → All services → Support & about.",
      ],
    },
  },
]

/**
 * Headings and items for the two lists in the accented card. The page filters items by host: false
 * puts an item under standalone and true under needsHost, so chat lands in the first list and
 * coding in the second. Within a list the items keep the order they have here. The Chinese text is
 * the React key in either language, so it has to be unique within its list.
 */
export const productGuideSplit = {
  zh: { standalone: '手机单独就能用', needsHost: '要电脑开着' },
  en: { standalone: 'Works on the phone alone', needsHost: 'Needs your computer on' },
  items: [
    { zh: '聊天 · 群聊', en: 'Chat & groups', host: false },
    { zh: '朋友圈', en: 'Moments', host: false },
    { zh: '云盘', en: 'Drive', host: false },
    { zh: '云表格 · 云文档', en: 'Tables & docs', host: false },
    { zh: 'OA 审批', en: 'OA approvals', host: false },
    { zh: '写代码 · 改项目', en: 'Coding', host: true },
    { zh: 'AI 助理干活', en: 'Assistant tasks', host: true },
    { zh: 'AI 同事', en: 'AI colleagues', host: true },
  ],
} as const
