/** What other areas use of the orders. Its screens are opened by name (`app/screens.ts`). */
export type * from './pickers/picked'
