import type { Tables } from './engine'
import { companyTables } from './companies/tables'
import { staffTables } from './staff/tables'

export const tables: Tables = {
  ...companyTables,
  ...staffTables,
}
