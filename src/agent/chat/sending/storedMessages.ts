/*
 * Turns a pending message into the form that is stored, and reads a stored text back into pending
 * messages. Writing drops credentials and image data that refs replace, while reading trusts no
 * field: each one is checked by type before it is taken over.
 */
import { validateImageRef } from '#shared/media/imageRef.ts'
import type { PendingMessageState, PendingUserMessage } from '../model.ts'
import { parseStoredList, readStoredInput, withoutCredentials } from './userInput.ts'

const states: readonly unknown[] = ['unknown', 'queued', 'sent', 'rejected'] satisfies PendingMessageState[]

/**
 * One valid ref per image is required: with two images and one ref the stored form keeps both
 * images.
 */
const hasSameImagesAsRefs = ({ images = [], imageRefs = [] }: PendingUserMessage) =>
  images.length > 0 && images.length === imageRefs.length && imageRefs.every((ref) => validateImageRef(ref))

/** A message on its way as the phone keeps it. */
export function storedForm(entry: PendingUserMessage) {
  const { images, ...others } = withoutCredentials(entry)
  return hasSameImagesAsRefs(entry) || !images?.length ? others : { ...others, images }
}

/**
 * A value that `readStoredInput` can't read gives undefined. A wrong optional field costs only
 * that field: with `at: '5'` the message is kept without `at`.
 */
function readPendingMessage(value: unknown): PendingUserMessage | undefined {
  const input = readStoredInput(value)
  if (!input) return undefined
  const { state, legacy, at, reason, wasTried, runId, replaces, isStopped, after, history } = value as Record<
    string,
    unknown
  >
  return {
    ...input,
    ...(states.includes(state) && { state: state as PendingMessageState }),
    ...(wasTried === true && { wasTried }),
    ...(typeof runId === 'string' && { runId }),
    ...(typeof replaces === 'string' && { replaces }),
    ...(isStopped === true && { isStopped }),
    ...(typeof after === 'string' && { after }),
    ...(typeof history === 'string' && { history }),
    ...(legacy === true && { legacy }),
    ...(typeof at === 'number' && { at }),
    ...(typeof reason === 'string' && { reason }),
  }
}

/** The messages in a stored text; there may be none. */
export const loadPendingMessages = (stored: string | undefined) => parseStoredList(stored, readPendingMessage)
