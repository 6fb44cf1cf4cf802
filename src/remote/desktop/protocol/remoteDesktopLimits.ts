export const remoteDesktopLimits = {
  /** The most UTF-16 units in one text input. */
  textChars: 4096,
  /** How long network candidates are gathered. */
  iceTimeoutMs: 12_000,
} as const
