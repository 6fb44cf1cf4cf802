import { randomUUID } from 'node:crypto'

export interface Address {
  name: string
  address: string
}

export interface Enclosure {
  filename: string
  contentType: string
  bytes: () => Buffer
  size: number
  inline?: boolean
  contentId?: string
}

/** What a mail says; long ones are written when somebody reads them. */
export interface Content {
  text: string
  html?: string
}

export interface Letter {
  subject: string
  from: Address[]
  to: Address[]
  cc?: Address[]
  replyTo?: Address[]
  /** Missing where the sender's program forgot it. */
  sentAt?: number
  snippet: string
  content: () => Content
  enclosures?: Enclosure[]
}

export interface Mail extends Letter {
  /** Its number in the folder, and the name by which Microsoft's service knows it. */
  uid: number
  id: string
  messageId: string
  arrivedAt: number
  unread: boolean
}

const folderNames = ['INBOX', 'Sent', 'Drafts', 'Deleted Items', 'Junk Email', 'Archive'] as const
export type FolderName = (typeof folderNames)[number]

const newId = () => `AAMk${randomUUID().replaceAll('-', '')}`

/** Mails of a mailbox, oldest first. */
export class Folder {
  readonly mails: Mail[] = []
  uidValidity: number
  #latest = 0

  constructor(
    readonly path: FolderName,
    uidValidity: number,
  ) {
    this.uidValidity = uidValidity
  }

  add(letter: Letter, arrivedAt: number, unread: boolean, id = newId()): Mail {
    const uid = ++this.#latest
    const messageId = `<${randomUUID()}@mail.sandbox>`
    const mail = { ...letter, uid, id, messageId, arrivedAt, unread }
    this.mails.push(mail)
    return mail
  }

  remove(mail: Mail) {
    this.mails.splice(this.mails.indexOf(mail), 1)
  }

  /** A server that was set up anew counts its mails from the beginning. */
  renumber() {
    this.uidValidity++
  }

  get unread() {
    return this.mails.reduce((count, { unread }) => count + Number(unread), 0)
  }
}

/** What a server does instead of its work, so many times. */
export interface Trouble {
  /**
   * A code of the mail plug-in or a status of Microsoft's service; "silence": no answer ever comes; "lost": it is
   * done, and no answer comes.
   */
  code: string
  message: string
  /** Which of the server's commands; all when missing. */
  command?: string | undefined
  times: number
}

/** One address with its mail, wherever it is read. */
export class Mailbox {
  readonly troubles: Trouble[] = []
  readonly #fill: (mailbox: Mailbox) => void
  #folders: readonly Folder[] | undefined

  constructor(
    readonly owner: Address,
    readonly password: string,
    fill: (mailbox: Mailbox) => void,
  ) {
    this.#fill = fill
  }

  /** Filled when somebody first looks into it. */
  get folders(): readonly Folder[] {
    if (!this.#folders) {
      this.#folders = folderNames.map((path, at) => new Folder(path, 1_700_000_000 + at))
      this.#fill(this)
    }
    return this.#folders
  }

  folder = (path: string) => this.folders.find((folder) => folder.path === path)

  /** The trouble that the command runs into now. */
  troubleWith(command: string) {
    const trouble = this.troubles.find((one) => one.times > 0 && (one.command ?? command) === command)
    if (trouble) trouble.times--
    return trouble
  }
}
