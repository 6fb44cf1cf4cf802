const sessionPrefix = 'private-im:'

/** The line with which the relay opens every message of a private chat with an assistant. */
export const privateImPrefix =
  '[主人在独立 IM 私聊中给你的消息。请用 private_reply 向主人回复或汇报处理结果；可按需要分多次发送文字和附件。本体会话里的普通输出不会自动发送到私聊；发送失败或结果不明时应如实处理。]'

/** What the user wrote in the private chat behind the session. */
export const unwrapPrivateImText = (text: string, sessionId: string): { body: string } | undefined =>
  sessionId.startsWith(sessionPrefix) && text.startsWith(`${privateImPrefix}\n`)
    ? { body: text.slice(privateImPrefix.length + 1) }
    : undefined
