import { isNativeApp } from '#platform/native.ts'

/** How the relay's books name the app that a card payment came from. */
export const cardChannel = isNativeApp ? '手机端' : '网页'
