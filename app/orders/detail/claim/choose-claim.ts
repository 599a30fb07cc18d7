import type { AnyClaim, ClaimKind } from '@/claims'
import { $dialog } from '@/core'

interface Choice {
  question: string
  /** A further line for each claim. */
  note?: (claim: AnyClaim) => string | undefined
}

/** Asks only if there are several claims; the first one is preselected. */
export async function chooseClaim(
  kind: ClaimKind,
  claims: readonly AnyClaim[],
  choice: Choice,
): Promise<AnyClaim | null> {
  if (claims.length < 2) return claims[0] ?? null
  const { default: ClaimChoice } = await import('./ClaimChoice.vue')
  return $dialog.form<AnyClaim>(
    ClaimChoice,
    { kind, claims, ...choice },
    { title: '청구 이력 선택', ok: '선택', cancel: '취소', width: '500px' },
  )
}
