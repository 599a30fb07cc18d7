import type { ConfirmCardRequest } from '@bridge'
import { handle, send } from './channels'
import { ConfirmCard, PAGE_TIMEOUT } from './confirm-card'
import { platform } from './platform'
import { mainWindow } from './window/current'

export const confirmCard = new ConfirmCard({
  window: mainWindow,
  pageResponds: async () => (await mainWindow()?.responds(PAGE_TIMEOUT)) ?? false,
  showCard: () => send('confirm-card:show'),
  messageBox: (box, signal) => platform().messageBox(box, signal),
})

/** Asks in the main window, or in a message box if the page can't show the question. The signal withdraws it. */
export const askUser = (question: ConfirmCardRequest, signal?: AbortSignal) =>
  confirmCard.ask(question, signal)

export function registerConfirmCard() {
  handle('confirm-card:pull', () => confirmCard.pull())
  handle('confirm-card:respond', (index) => {
    confirmCard.respond(index)
    return true
  })
}
