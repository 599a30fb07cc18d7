/** Scales pixel widths with the larger letters of small windows; percentages stay. */
export const scaledWidth = (width?: string) => width?.replace(/[\d.]+px/g, 'calc($& * var(--type-scale, 1))')
