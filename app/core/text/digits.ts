export { digitsOf } from '@bridge/imports/numbers'
