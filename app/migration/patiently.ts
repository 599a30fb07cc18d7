/** For requests over a whole workbook: the server works through it row by row before it answers. */
export const PATIENTLY = { silent: true, timeout: 300_000 } as const
