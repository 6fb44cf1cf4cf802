/*
 * Puts a caught error into words, with general ones for an error that has none.
 */
import { errorMessage } from '#relay/errors.ts'
import { workbenchTr } from '../../texts/workbenchTr.ts'

export const readProblem = (error: unknown) => errorMessage(error) || workbenchTr('读取失败')
