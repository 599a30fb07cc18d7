import { startMainBrowser } from './platform/chromium/main-browser'
import { isOnlyInstance } from './single-instance'

// This file imports little, so that the browser starts at once. The program loads in the meantime.
const program = () => import('./program')

const args = process.argv.slice(2)
const isAlone = isOnlyInstance(args, (more) => {
  void program().then(({ handleSecondStart }) => handleSecondStart(more))
})
// If `isAlone` rejects, the program reports the error.
if (await isAlone.catch(() => false)) startMainBrowser()
await (await program()).start(args, isAlone)
