/** Something that comes from outside the chats, to be sent to anybody. */
export interface ForwardPayload {
  /** What the conversation that it is from is called. */
  origin: string
  text: string
  /** The text goes out as it stands. Else it is one of an assistant's conversation, with its references to files. */
  plain?: boolean
  /** Their bytes, or where they lie on the computer. */
  images?: readonly { dataBase64?: string; mediaType?: string; source?: string }[]
  /** A file on the computer. */
  video?: { path: string; name: string }
  /** Where paths of the text begin that don't name their folder. */
  folder?: string
  /** Tells a picture on the computer from the one that had its name before. */
  editionOf?: (path: string) => string | undefined
}
