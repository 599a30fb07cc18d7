/** For requests with a whole workbook: the server responds after the last row. */
export const LONG_REQUEST = { silent: true, timeout: 300_000 } as const
