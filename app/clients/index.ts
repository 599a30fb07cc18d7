/** What other areas know of clients and partner institutions. */
export { toggleFavorite } from './institutions/favorite'
export {
  ALL_AREAS,
  ALL_TYPES,
  appliedConditions,
  AREAS,
  conditionName,
  INSTITUTION_TYPES,
} from './institutions/institution'
