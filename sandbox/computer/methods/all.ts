import type { Methods } from '../method.ts'

/** Every method that a simulated computer knows, gathered from one table for each area. */
export const methods: Methods = {}
