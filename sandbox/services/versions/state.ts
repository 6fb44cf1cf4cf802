/** The newest release of the program on computers. */
export const newestVersion = '3.2.1'
