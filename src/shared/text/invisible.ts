const invisible = /[\p{Default_Ignorable_Code_Point}\p{Cc}\p{Cf}\u2800]/gu

/** A text as people see it: letters without a look of their own can part, hide or push away others. */
export const withoutInvisible = (text: string) => text.replace(invisible, '')
