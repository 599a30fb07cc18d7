/*
 * Checks that the role decides whether the question about deleting all non-benefit clients
 * appears.
 */
import { expect, test, vi } from 'vitest'
import { $dialog } from '@/core'
import * as session from '@/core/session/session'
import { removeNonBenefitClients } from './remove-clients'

test.each([
  ['user', 0],
  ['admin', 1],
])('deleting all non-benefit clients is offered to administrators only: %s', async (role, questions) => {
  vi.spyOn(session, 'currentUser').mockReturnValue({ role } as never)
  vi.spyOn($dialog, 'alert').mockResolvedValue()
  // The spy survives from one case to the next, so its calls are cleared. The null answer
  // declines, hence false for both roles.
  const question = vi.spyOn($dialog, 'confirm').mockClear().mockResolvedValue(null)
  expect(await removeNonBenefitClients({ non_benefit_general_cnt: 3 } as never)).toBe(false)
  expect(question).toHaveBeenCalledTimes(questions)
})
