import { reactive } from 'vue'
import { CARD_TYPES, type CardType } from './cards'

/** The last result, shown on the card. */
interface CardNotice {
  type: 'success' | 'warning' | 'error' | 'info'
  message: string
}

export interface MigrationCard {
  readonly type: CardType
  file: File | null
  result: CardNotice | null
  isProcessing: boolean
}

type Cards = Record<CardType, MigrationCard>

/** Chosen files, last results and running imports by card. */
export const useCards = (): Cards =>
  reactive(
    Object.fromEntries(
      CARD_TYPES.map((type) => [type, { type, file: null, result: null, isProcessing: false }]),
    ),
  ) as Cards

export function chooseFile(card: MigrationCard, file: File | null): void {
  card.file = file
  card.result = null
}
