import { readQuickSheet } from '@bridge/imports/sheet'
import { serveFiles } from './reader'

serveFiles(readQuickSheet)
