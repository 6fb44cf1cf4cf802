/*
 * Has the sandbox make an organisation of five, loads its role and types, and returns it with
 * `list`, which reads places of answers below its path.
 */
import { organisationFor } from '#oa/Organisation.ts'
import type { Somebody } from './testLine.ts'

/** The owner of an organisation with a few people. */
export async function office({ ctl, order, told }: Somebody) {
  const organisation = organisationFor(ctl, order('organisation', { people: 5 }).org!)
  await Promise.all([organisation.reloadRole(), organisation.reloadTypes()])
  const { path } = organisation
  const list = (end: string, place: string) => told(`${path}${end}`, place)
  return { list, organisation, path, told }
}
