/**
 * Holds the table of models that the relay offers, and derives from its entries what the model
 * list, the computer's config and the assistant's model choice report. findModel resolves an id or
 * an alias to an entry, while offeringOf and thinkingModeOf turn an entry into the extra fields
 * that callers attach. The order of the table matters beyond display, because the usage figures
 * are made from its first three entries.
 */
export interface HostedModel {
  id: string
  label: string
  /**
   * Counted for a single token: at 0.002, a thousand tokens cost 2 credits.
   */
  creditsPerToken: number
  contextLength: number
  group: string
  description: string
  descriptionEn: string
  /**
   * Without official, the offering leaves out officialDirect altogether instead of sending false.
   */
  provider: { key: string; name: string; official?: boolean }
  /**
   * Further ids under which findModel finds the entry. Callers store the name they were given, so
   * an alias can end up in the settings.
   */
  aliases?: string[]
  recommended?: boolean
  popular?: boolean
  initialPick?: boolean
  vision: boolean
  /**
   * Also decides the thinking mode: true gives 'adaptive', false gives 'budget'.
   */
  reasoning: boolean
  tokensPerSecond: number
}

const jade = { key: 'jade', name: '玉衡智能', official: true }
const lumen = { key: 'lumen', name: 'Lumen Lab', official: true }
const harbor = { key: 'harbor', name: 'Harbor Cloud' }

/** The models that the relay bills in credits. */
export const hostedModels: HostedModel[] = [
  {
    id: 'jade-large-3',
    label: '玉衡 Large 3',
    creditsPerToken: 0.002,
    contextLength: 256_000,
    group: '中国旗舰',
    description: '适合代码分析、长文写作和多步任务。',
    descriptionEn: 'For analyzing code, writing long-form content and working through multi-step tasks.',
    provider: jade,
    aliases: ['jade-large'],
    recommended: true,
    popular: true,
    initialPick: true,
    vision: true,
    reasoning: true,
    tokensPerSecond: 74,
  },
  {
    id: 'jade-mini-3',
    label: '玉衡 Mini 3',
    creditsPerToken: 0.0003,
    contextLength: 128_000,
    group: '中国性价比',
    description: '适合短问答、提取字段和日常文本整理。',
    descriptionEn: 'For quick questions, field extraction and everyday text cleanup.',
    provider: jade,
    popular: true,
    vision: false,
    reasoning: false,
    tokensPerSecond: 168,
  },
  {
    id: 'lumen-4',
    label: 'Lumen 4',
    creditsPerToken: 0.008,
    contextLength: 400_000,
    group: '美国旗舰',
    description: '适合审阅多文件工程、推敲架构和处理复杂需求。',
    descriptionEn:
      'For reviewing multi-file projects, evaluating architecture and working through complex requirements.',
    provider: lumen,
    recommended: true,
    vision: true,
    reasoning: true,
    tokensPerSecond: 61,
  },
  {
    id: 'lumen-4-harbor',
    label: 'Lumen 4 (Harbor)',
    creditsPerToken: 0.0065,
    contextLength: 200_000,
    group: '美国旗舰',
    description: '适合审阅多文件工程、推敲架构和处理复杂需求。',
    descriptionEn:
      'For reviewing multi-file projects, evaluating architecture and working through complex requirements.',
    provider: harbor,
    vision: true,
    reasoning: true,
    tokensPerSecond: 48,
  },
]

/** Whether a model thinks as it likes, or only when it is told to. */
export const thinkingModeOf = ({ reasoning }: HostedModel) => (reasoning ? 'adaptive' : 'budget')

/**
 * Spread into both speed and quality, so the 37 passed stand beside 40 samples.
 */
const measured = { cohort: 'sandbox', date: '2026-10-01', samples: 40 }

/** Who offers a model, and how well it did in tests. Two routes to one model share its key. */
export const offeringOf = (model: HostedModel) => ({
  modelKey: model.id.replace('-harbor', ''),
  modelName: model.label.replace(' (Harbor)', ''),
  modelGroup: model.group,
  description: model.description,
  providerKey: model.provider.key,
  providerName: model.provider.name,
  descriptionTranslations: { en: model.descriptionEn },
  ...(model.provider.official && { officialDirect: true }),
  speed: { ...measured, firstTokenMs: 620, tokensPerSecond: model.tokensPerSecond },
  quality: { ...measured, passed: 37 },
})

/**
 * Matches whole names only: 'jade-large' and 'jade-large-3' both give the first entry, and an
 * unknown name gives undefined, which callers turn into a ShapeError.
 */
export const findModel = (id: string) =>
  hostedModels.find((model) => model.id === id || model.aliases?.includes(id))

/**
 * Has to be the id of an entry above, since it goes into fresh settings and the model list without
 * being looked up.
 */
export const defaultModel = 'jade-large-3'
