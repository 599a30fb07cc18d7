import { startMainBrowser } from './platform/chromium/main-browser'
import { isOnlyInstance } from './single-instance'

// Small, so that the browser starts at once; the program itself is read meanwhile.
const program = () => import('./program')

const args = process.argv.slice(2)
const isAlone = isOnlyInstance(args, (more) => {
  void program().then(({ handleSecondStart }) => handleSecondStart(more))
})
// What keeps it from knowing is told by the program.
if (await isAlone.catch(() => false)) startMainBrowser()
await (await program()).start(args, isAlone)
