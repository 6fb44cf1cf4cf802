/*
 * Finds the video MIME type of a file name by its extension; an extension that isn't listed gives
 * undefined.
 */
import { extensionOf } from '../files/paths.ts'

/** Video types by file extension. */
export const videoMimeTypes: Readonly<Record<string, string>> = {
  '.mp4': 'video/mp4',
  '.mpeg': 'video/mpeg',
  '.mpg': 'video/mpg',
  '.mov': 'video/mov',
  '.avi': 'video/avi',
  '.flv': 'video/x-flv',
  '.webm': 'video/webm',
  '.wmv': 'video/wmv',
  '.3gp': 'video/3gpp',
  '.3gpp': 'video/3gpp',
}

/**
 * Needs `extensionOf` to keep the dot and give lower case, as the keys are written.
 */
export const videoMimeTypeOf = (fileName: string): string | undefined => videoMimeTypes[extensionOf(fileName)]
