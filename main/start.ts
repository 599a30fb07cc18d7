import { startMainBrowser } from './platform/chromium/main-browser'
import { isOnlyInstance } from './single-instance'

// Small, so that the browser starts at once; the program itself is read meanwhile.
const program = () => import('./program')

const args = process.argv.slice(2)
const isAlone = await isOnlyInstance(args, (more) => {
  void program().then(({ hearSecondStart }) => hearSecondStart(more))
})
if (isAlone) startMainBrowser()
await (await program()).start(args, isAlone)
