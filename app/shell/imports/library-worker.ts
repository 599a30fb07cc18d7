import * as library from '@e965/xlsx'
import { readRows } from '@bridge/imports/sheet'
import { codePages } from './code-pages'
import { serveFiles } from './reader'

library.set_cptable(codePages)
serveFiles((bytes) => readRows(library, bytes))
