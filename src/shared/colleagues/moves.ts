const finished = ['completed', 'cancelled', 'declined', 'expired']

/** Whether a colleague's move to another computer or person has come to an end. */
export const isFinishedStatus = (status: unknown) => typeof status === 'string' && finished.includes(status)
