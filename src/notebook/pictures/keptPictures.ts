import { ResponseShelf } from '#files/ResponseShelf.ts'

/** Pictures of notes that were seen on this phone, by their ids. */
export const keptPictures = new ResponseShelf('tovra-notebook-pictures-v1')
