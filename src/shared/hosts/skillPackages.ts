import { isRecord } from '../records.ts'

export interface SkillPackage {
  id: string
  name: string
  description: string
  /** What the composer inserts when the package is picked. */
  insertText: string
  available: boolean
  source: 'builtin' | 'store' | 'local'
  scope: 'shared' | 'private'
  unavailableReason?: 'disabled' | 'login'
}

export interface SkillPackageList {
  errors: string[]
  packages: SkillPackage[]
}

const isText = (value: unknown) => typeof value === 'string'

const isOneOf = (value: unknown, ...choices: string[]) => isText(value) && choices.includes(value as string)

const isSkillPackage = (value: unknown) =>
  isRecord(value) &&
  [value.id, value.name, value.description, value.insertText].every(isText) &&
  typeof value.available === 'boolean' &&
  isOneOf(value.source, 'builtin', 'store', 'local') &&
  isOneOf(value.scope, 'shared', 'private') &&
  (value.unavailableReason === undefined || isOneOf(value.unavailableReason, 'disabled', 'login'))

export const isSkillPackageList = (reply: unknown): reply is SkillPackageList =>
  isRecord(reply) &&
  Array.isArray(reply.errors) &&
  reply.errors.every(isText) &&
  Array.isArray(reply.packages) &&
  reply.packages.every(isSkillPackage)
