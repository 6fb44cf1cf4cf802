/*
 * Starts the played phone for the platform named in the script tag's data attribute and puts it on
 * `window` as `phone`.
 */
import type { Platform } from './Phone.ts'
import { playPhone } from './playPhone.ts'

const phone = playPhone(document.currentScript?.dataset.platform as Platform)
phone.addresses.takeOver()
Object.assign(window, { phone })
