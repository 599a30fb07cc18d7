import * as library from '@e965/xlsx'
import { readAnySheet } from '@bridge/imports/read-sheet'
import { codePages } from './code-pages'
import { serveFiles } from './reader'

library.set_cptable(codePages)
serveFiles((bytes) => readAnySheet(library, bytes))
