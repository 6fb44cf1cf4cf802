/*
 * Checks that `gather` refuses two subjects with one endpoint address, also when only the names of
 * its parameters differ.
 */
import { expect, test } from 'vitest'
import { open } from './endpoint.ts'
import { gather } from './subject.ts'

/**
 * `gather` compares names only, so any answer will do.
 */
const answer = open({}, () => undefined)

test.each([
  ['the same address', 'GET /notes', 'GET /notes'],
  ['the same address with a part of another name', 'GET /notes/:id', 'GET /notes/:note'],
])('%s comes from one subject only', (_, one, other) => {
  const subjects = { notes: { endpoints: [{ [one]: answer }] }, books: { endpoints: [{ [other]: answer }] } }
  expect(() => gather(subjects)).toThrow('comes twice')
})
