/** Exports for other areas. Screens are opened by name (`app/screens.ts`). */
export {
  classesOf,
  clientFields,
  isBenefitClient,
  OXYGEN_ELIGIBILITIES,
  RELATIONS,
  storedFields,
} from './client'
export { default as ClientClasses } from './ClientClasses.vue'
export { default as ClientName } from './ClientName.vue'
export { default as ClientFieldGrid } from './form/ClientFieldGrid.vue'
export { findClients } from './find-clients'
export { ELIGIBILITY_NAMES } from './intake/answers'
export { toggleFavorite } from './institutions/favorite'
export { default as FavoriteStar } from './institutions/FavoriteStar.vue'
export {
  ALL_AREAS,
  ALL_TYPES,
  appliedConditions,
  AREAS,
  conditionName,
  INSTITUTION_TYPES,
} from './institutions/institution'
export { birthText, sharedNames } from './namesakes'
export { mayShareNumber } from './shared-number'
