/** Why a computer can't be asked. */
export const awayText = { away: '该电脑已离线', 'no link': '连接已断开' } as const
