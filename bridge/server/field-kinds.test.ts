/*
 * Loads the declared paths with the TypeScript compiler, walks the type of each reply and sorts
 * the field names into numbers, flags, texts and lists. The test renders these names as the source
 * of `field-kinds.ts` and compares it with that file, so a changed declaration fails until the
 * table is written again. The table knows names but not paths, so a name whose declarations share
 * no single kind is left out.
 */
import { join } from 'node:path'
import ts from 'typescript'
import { expect, test } from 'vitest'

type Kind = 'number' | 'flag' | 'text'
/** Declared in two ways, but digits are always a number. */
const NUMBERS = ['id', 'status', 'company_key']

/** The kind of each field in the declared responses, unless paths declare it differently. */
function kindsOfFields(): Record<Kind | 'list', string[]> {
  const index = join(import.meta.dirname, 'index.ts')
  const program = ts.createProgram([index], {
    strict: true,
    target: ts.ScriptTarget.ESNext,
    moduleResolution: ts.ModuleResolutionKind.Bundler,
    types: [],
  })
  const checker = program.getTypeChecker()
  const primitives = {
    number: checker.getNumberType(),
    flag: checker.getBooleanType(),
    text: checker.getStringType(),
  }
  // `any` is assignable to everything and would otherwise count as all three kinds.
  const kindsOf = (type: ts.Type) =>
    (Object.keys(primitives) as Kind[]).filter(
      (kind) => !(type.flags & ts.TypeFlags.Any) && checker.isTypeAssignableTo(type, primitives[kind]),
    )
  const found = new Map<string, Kind[]>()
  /** Names, and whether they are lists wherever they occur. */
  const lists = new Map<string, boolean>()
  const seen = new Set<ts.Type>()

  function visit(type: ts.Type): void {
    // Types can refer to themselves, so without this the walk might not end.
    if (seen.has(type)) return
    seen.add(type)
    if (type.isUnion()) return type.types.forEach(visit)
    // Stops here because texts, numbers and blobs have properties of their own, such as `length`,
    // which are not response fields.
    if (kindsOf(type).length || type.symbol?.name === 'Blob') return
    if (checker.isArrayLikeType(type))
      return checker.getTypeArguments(type as ts.TypeReference).forEach(visit)
    for (const { type: value } of checker.getIndexInfosOfType(type)) visit(value)
    for (const field of type.getProperties()) {
      const value = checker.getTypeOfSymbol(field)
      visit(value)
      // Only a union has `types`, so a single type is wrapped. `boolean` is a union of true and
      // false; the set below merges them.
      const parts = (checker.getNonNullableType(value) as ts.UnionType).types ?? [
        checker.getNonNullableType(value),
      ]
      const isList = parts.every((part) => checker.isArrayType(part))
      // One occurrence that is not a list rules the name out for good.
      lists.set(field.name, isList && lists.get(field.name) !== false)
      const values = parts.flatMap((part) =>
        checker.isArrayType(part) ? checker.getTypeArguments(part as ts.TypeReference) : part,
      )
      const kinds = [...new Set(values.flatMap(kindsOf))]
      // A field that is an object elsewhere is none of the three there.
      const others = found.get(field.name) ?? kinds
      // Keeps only the kinds shared by all occurrences so far: `number | string` followed by
      // `number` leaves number, and a later `string` leaves none.
      if (kinds.length)
        found.set(
          field.name,
          kinds.filter((kind) => others.includes(kind)),
        )
    }
  }
  const propertyOf = (type: ts.Type, name: string) => checker.getTypeOfSymbol(type.getProperty(name)!)
  const exported = checker.getExportsOfModule(checker.getSymbolAtLocation(program.getSourceFile(index)!)!)
  const paths = checker.getTypeOfSymbol(exported.find(({ name }) => name === 'serverPaths')!)
  for (const path of paths.getProperties()) visit(propertyOf(checker.getTypeOfSymbol(path), 'reply'))

  for (const name of NUMBERS) found.set(name, ['number'])
  // Marks the response itself, see `readReply`.
  found.delete('success')
  // Sorting keeps the table independent of the order of declarations.
  const named = (kind: Kind) =>
    [...found].flatMap(([name, kinds]) => (kinds.length === 1 && kinds[0] === kind ? name : [])).sort()
  const list = [...lists].flatMap(([name, isList]) => (isList ? name : [])).sort()
  return { number: named('number'), flag: named('flag'), text: named('text'), list }
}

test('the table of kinds agrees with the declared responses', async () => {
  const tables = Object.entries(kindsOfFields()).map(
    ([kind, names]) => `  ${kind}: \`\n${names.join(' ').replace(/(.{1,110})(?: |$)/g, '    $1\n')}\`,\n`,
  )
  const text = `/** Written by \`npx vitest run -u --project unit bridge/server/field-kinds.test.ts\`. */
export const FIELD_KINDS = {\n${tables.join('')}}\n`
  await expect(text).toMatchFileSnapshot('./field-kinds.ts')
})
