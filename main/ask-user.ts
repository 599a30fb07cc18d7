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

/**
 * Asks through a card in the main window, or by a message box where there is no page to show it. The signal takes the
 * question back.
 */
export const askUser = (question: ConfirmCardRequest, signal?: AbortSignal) =>
  confirmCard.ask(question, signal)

export function registerConfirmCard() {
  handle('confirm-card:pull', () => confirmCard.pull())
  handle('confirm-card:respond', (index) => {
    confirmCard.respond(index)
    return true
  })
}
