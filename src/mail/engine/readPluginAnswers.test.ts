/*
 * Checks that direction marks are taken out of subjects, names and file names, for the plug-in and
 * for Graph, while the text of a mail keeps them.
 */
import { expect, test } from 'vitest'
import { readGraphAttachment } from './graph/graphValues.ts'
import { readPluginAnswer } from './readPluginAnswers.ts'

/**
 * U+202E shows what follows from right to left, so this program would appear as "invoiceexe.jpg".
 */
const turned = 'invoice\u202egpj.exe'
const clean = 'invoicegpj.exe'

test('subjects, people and files keep no marks that turn letters around; what somebody writes does', () => {
  const place = { mailbox: 'INBOX', uid: 1, uidValidity: 1, subject: turned }
  const person = { name: turned, address: 'a@b.cn' }
  const mail = { ...place, from: [person], text: turned, attachments: [{ index: 0, filename: turned }] }
  const { message } = readPluginAnswer('mail.message', { message: mail })
  expect(message).toMatchObject({ subject: clean, from: [{ name: clean }], text: turned })
  expect(message.attachments[0]!.filename).toBe(clean)
  expect(readPluginAnswer('mail.attachment', { filename: turned, base64: '' }).filename).toBe(clean)
  expect(readGraphAttachment({ name: turned }, 0).filename).toBe(clean)
})
