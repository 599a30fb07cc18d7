import { readQuickSheet } from '@bridge/imports/read-sheet'
import { serveFiles } from './reader'

serveFiles(readQuickSheet)
