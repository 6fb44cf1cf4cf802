/**
 * Plain data shapes for a conversation: a session holds its messages in an array, and a message
 * may carry images as base64 text.
 */
export interface ClaudeImage {
  mediaType: string
  dataBase64: string
}

export interface ClaudeMessage {
  id: string
  role: 'user' | 'assistant'
  text: string
  images?: ClaudeImage[]
  kind?: string
  taskStatus?: string
  taskLabel?: string
}

export interface SessionTraits {
  id: string
  title: string
  cwd: string
  model?: string
  effort?: string
  ultracode?: boolean
  source?: string
  updatedAt: number
  messages: ClaudeMessage[]
}
