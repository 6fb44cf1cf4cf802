/** After silence the relay is asked what has become of a request, but nobody waits for that as long once more. */
export const outcomeWithinMs = 3000
