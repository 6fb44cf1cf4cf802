/*
 * Plays a share sheet as a question to the user, one at a time, and resolves only if they choose
 * to send. A sheet that is cancelled rejects, as does a call made while another sheet is open.
 */
import { listOf, object, optional, text } from '../../../core/shape.ts'
import type { Subject } from '../Phone.ts'
import { method, Refusal } from '../plugin.ts'
import { existingFile } from './files.ts'

/** The share sheet of the system. */
export const sharing: Subject = (phone) => {
  let open = false
  return {
    Share: {
      share: method(
        object({
          title: optional(text),
          text: optional(text),
          url: optional(text),
          dialogTitle: optional(text),
          files: optional(listOf(existingFile(phone))),
        }),
        async ({ title, text: words, url, dialogTitle, files = [] }) => {
          if (open) throw new Refusal("Can't share while sharing is in progress")
          // Nothing opens over another app: Android takes the sheet for dismissed.
          if (phone.isAway && phone.platform === 'android') throw new Refusal('Share canceled')
          open = true
          // The app's optional texts come before the files, and those left out drop from the
          // lines.
          const sheet = {
            title: dialogTitle ?? title ?? 'Share',
            lines: [words, url, ...files.map((path) => nameAndSize(path, phone.disk.file(path)!))].filter(
              (line) => line !== undefined,
            ),
            buttons: ['Send to another app', 'Cancel'],
          }
          const answer = await phone.ask(sheet)
          open = false
          if (answer !== sheet.buttons[0]) throw new Refusal('Share canceled')
          return { activityType: 'org.example.other' }
        },
      ),
    },
  }
}

/**
 * "/a/b.txt" with 2048 bytes gives "b.txt, 2,048 bytes". A path without a slash is kept whole,
 * since -1 + 1 is 0.
 */
export const nameAndSize = (path: string, { size }: Blob) =>
  `${path.slice(path.lastIndexOf('/') + 1)}, ${size.toLocaleString('en')} bytes`
