export * from './channels'
export * from './records'
export * from './crawl'
export * from './settings'
