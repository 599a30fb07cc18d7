/** Addresses that begin with "/api" although the base that they hang under ends in it; the central server knows them so. */
export const accountPaths = {
  findId: '/api/find-id',
  verify: '/api/verify-for-reset',
  resetPassword: '/api/reset-password',
  companies: '/api/superadmin/companies',
  enterCompany: '/api/superadmin/impersonate',
} as const
