import { quickRows } from '@bridge/imports/sheet'
import { serveFiles } from './reader'

serveFiles(quickRows)
