import * as library from '@e965/xlsx'
import { readRows } from '@bridge/imports/sheet'
import { serveFiles } from './reader'

serveFiles((bytes) => readRows(library, bytes))
