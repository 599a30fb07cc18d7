/** Events from the window controls to the header. */
declare module '@/core/page/page-events' {
  interface PageEvents {
    'tevo:toggle-notifications': void
    'tevo:toggle-account': void
  }
}
export {}
