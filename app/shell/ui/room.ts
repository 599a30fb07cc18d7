/** Pixels of a width grow with the letters of a small window; shares stay. */
export const roomFor = (width?: string) => width?.replace(/[\d.]+px/g, 'calc($& * var(--type-scale, 1))')
