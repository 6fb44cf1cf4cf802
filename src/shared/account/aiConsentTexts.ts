/**
 * Holds the wording, in Chinese and English, that asks a user to agree before AI is used, and
 * builds the sentences that depend on data. A language code picks a table or a sentence, and any
 * code other than 'en' gets Chinese. The body text names the providers it is given as examples,
 * cleaned and cut to a short list first. Nothing here stores or checks an agreement; callers pass
 * in the dates, error details and provider names.
 */
const chinese = {
  title: '使用 AI 前请知悉',
  agree: '同意',
  notNow: '暂不',
  declined:
    '你还没有同意，AI 功能暂时用不了。想用的时候再发一次就能同意，也可以在设置的「AI 服务提供方」里同意。',
  declinedMobile:
    '你还没有同意，AI 功能暂时用不了。想用的时候再发一次就能同意，也可以在「我的 → AI 服务提供方」里同意。',
  declinedCli: '你还没有同意，AI 功能暂时用不了。想用的时候运行 pemberlo ai-consent 同意。',
  declinedTui:
    '你还没有同意，AI 功能暂时用不了。想用的时候再发一次就能同意，也可以运行 pemberlo ai-consent。',
  cliQuestion: '同意请输入 y，暂不直接回车：',
  settingsTitle: 'AI 服务提供方',
  settingsEntry: 'AI 服务提供方',
  acceptedOn: (date: string) => `你已于 ${date} 同意`,
  notAccepted: '你还没有同意，AI 功能暂时用不了。和人聊天、办公照常可用。',
  withdraw: '撤回同意',
  withdrawConfirm: '撤回后 AI 功能会停用，和人聊天、办公照常可用。确定撤回吗？',
  withdrawFailed: (detail: string) => `没有撤回成功：${detail}`,
  notSynced: (detail: string) =>
    `同意已在这台设备上生效，还没存到服务器（${detail}），下次连上时会再交一次。`,
  serverCannotStore: '服务器还是旧版本，暂时存不了',
  signInForList: '登录后这里会列出提供方名单。',
  providersHeading: '对话模型',
  servicesHeading: '其他 AI 功能',
  noProviders: '这台服务器还没有给出提供方名单。',
  feature: {
    image: '画图',
    video: '做视频',
    speech: '语音',
    search: '联网搜索',
    'video-understanding': '看视频',
    'phone-call': '打电话',
  },
}

/**
 * Derived from the Chinese table, so a key added there fails to compile until the English table
 * has it too.
 */
export type AiConsentTexts = typeof chinese

const english: AiConsentTexts = {
  title: 'Before you use AI',
  agree: 'Agree',
  notNow: 'Not now',
  declined:
    "AI features are off until you agree. Send again when you're ready to agree, or agree under Settings → AI providers.",
  declinedMobile:
    "AI features are off until you agree. Send again when you're ready to agree, or agree under Me → AI providers.",
  declinedCli: "AI features are off until you agree. Run pemberlo ai-consent when you're ready to agree.",
  declinedTui:
    "AI features are off until you agree. Send again when you're ready to agree, or run pemberlo ai-consent.",
  cliQuestion: 'Type y to agree, or press Enter for not now: ',
  settingsTitle: 'AI providers',
  settingsEntry: 'AI providers',
  acceptedOn: (date) => `You agreed on ${date}`,
  notAccepted: "You haven't agreed yet, so AI features are off. Chats with people and Office keep working.",
  withdraw: 'Withdraw',
  withdrawConfirm:
    'After you withdraw, AI features stop. Chats with people and Office keep working. Withdraw now?',
  withdrawFailed: (detail) => `Couldn't withdraw: ${detail}`,
  notSynced: (detail) =>
    `Your agreement works on this device but isn't saved on the server yet (${detail}). It will be sent again next time you connect.`,
  serverCannotStore: "the server is an older version and can't save it yet",
  signInForList: 'Sign in to see the list of providers here.',
  providersHeading: 'Chat models',
  servicesHeading: 'Other AI features',
  noProviders: "This server hasn't listed its providers yet.",
  feature: {
    image: 'pictures',
    video: 'videos',
    speech: 'voice',
    search: 'web search',
    'video-understanding': 'video understanding',
    'phone-call': 'phone calls',
  },
}

/**
 * The match is exact: 'en' gives English, while 'en-US' or an empty code gives Chinese.
 */
export const aiConsentTextTable = (lang: string): AiConsentTexts => (lang === 'en' ? english : chinese)

/** What any Pemberlo client says when its user has not agreed. */
export const aiConsentDeclinedTexts: readonly string[] = [chinese, english].flatMap((texts) => [
  texts.declined,
  texts.declinedMobile,
  texts.declinedCli,
  texts.declinedTui,
])

const mostNames = 6

function providerListText(lang: string, names: readonly string[]): string {
  // Seven names give the first six plus the closing "and others"; exactly six are listed in full
  // without it.
  const shown = names.slice(0, mostNames)
  const isCut = names.length > mostNames
  if (lang !== 'en') return shown.join('、') + (isCut ? ' 等' : '')
  if (isCut) return `${shown.join(', ')} and others`
  // The last name is split off to stand after "and": A, B, C becomes "A, B and C". With a single
  // name the first part is an empty string, which the filter drops so that no stray "and" appears;
  // no names give an empty text.
  return [shown.slice(0, -1).join(', '), ...shown.slice(-1)].filter(Boolean).join(' and ')
}

/** What happens with the user's words, with the providers as examples. */
export function aiConsentBody(lang: string, names: readonly string[] = []): string {
  // Blank names go before the list is counted, so they neither take one of the six places nor
  // trigger the ending for a cut list.
  const list = providerListText(lang, names.map((name) => name.trim()).filter(Boolean))
  // An empty list is falsy and prints as nothing, so the whole "for example" clause disappears
  // with it.
  return lang === 'en'
    ? `What you send to AI (text, images, files) is sent to the provider of the model you choose for processing${list && `, for example ${list}`}. Pemberlo does not use it to train models.`
    : `你发给 AI 的内容（文字、图片、文件）会发送给你所选模型的提供方处理${list && `，例如 ${list}`}。Pemberlo 不会用它来训练模型。`
}

/** The phone's date at that moment, as 2026-10-21. */
export function localDateText(ms: number): string {
  // The getters below read the device's own time zone, so the same moment can give different days
  // on two devices.
  const date = new Date(ms)
  // Months count from 0, hence the + 1; padding turns 9 into 09.
  const parts = [date.getMonth() + 1, date.getDate()].map((part) => String(part).padStart(2, '0'))
  return [String(date.getFullYear()).padStart(4, '0'), ...parts].join('-')
}
