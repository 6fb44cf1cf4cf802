import { keyValue } from '#platform/keyValue.ts'
import {
  type AiConsentOptions,
  type AiConsentPrompt,
  AiConsentStore,
  isAiConsentDeclined,
} from './AiConsentStore.ts'

type ConsentController = Pick<AiConsentOptions, 'account' | 'transport' | 'lang'>
type ConsentPrompt = (prompt: AiConsentPrompt) => Promise<boolean>

let controller: ConsentController | undefined
let showCard: ConsentPrompt | undefined

/** The user's agreement to the use of AI. */
export const aiConsentStore = new AiConsentStore({
  account: () => controller?.account(),
  storage: keyValue,
  transport: () => controller?.transport(),
  async ask(prompt) {
    if (showCard) return showCard(prompt)
    console.warn('[ai-consent] 同意卡没有挂上,按「暂不」处理')
    return false
  },
  lang: () => controller?.lang() ?? 'zh',
  log: (text) => console.warn(text),
  declined: (texts) => texts.declinedMobile,
})

/** Tells the store who is signed in and how the relay is reached. */
export function setConsentController(next: ConsentController) {
  controller = next
}

/** Registers what shows the card; the answer takes it away again unless another has taken its place. */
export function registerConsentPrompt(ask: ConsentPrompt) {
  showCard = ask
  return () => {
    if (showCard === ask) showCard = undefined
  }
}

/** Whether the user agrees to the use of AI; asks whoever hasn't answered yet. */
export async function ensureAiConsent(): Promise<boolean> {
  try {
    await aiConsentStore.ensure('first-use')
    return true
  } catch (error) {
    if (isAiConsentDeclined(error)) return false
    throw error
  }
}

/** Whether the user has agreed to the use of AI, without a question, for what runs by itself. */
export const aiConsentAccepted = () => aiConsentStore.snapshot().accepted
