#!/usr/bin/env bash
# exports_test.sh DLL CORE LIBRARY...: the DLL exports what the public header declares and nothing else, under plain
# names with ordinals in their byte order, and takes from the core library what it should. Both DLLs tell their names
# and version, and every part of the import libraries says that it has no exception handlers.
set -euo pipefail
export LC_ALL=C
declared=$(sed -n 's/^VEKAPI([^)]*) \(vek[A-Za-z0-9_]*\).*/\1/p' "$(dirname "$0")"/../include/vek/*.h |
  sort | nl -v 0 -w 1 -s ' ')
tables=$(i686-w64-mingw32-objdump -p "$1")
exported=$(sed -n '/^\[Ordinal\/Name Pointer\] Table/,/^$/s/^\t\[ *\([0-9]*\)\].* /\1 /p' <<<"$tables")
diff <(echo "$declared") <(echo "$exported")
imported=$(sed -n '/DLL Name: vekcore-9.0.dll/,/^$/s/^.*[0-9]  *\(vek[A-Za-z_]*\)$/\1/p' <<<"$tables" | sort | xargs)
[ "$imported" = "vekFree vekGetMaxCacheSizeB vekMalloc vek_get_cache_line_size" ] || { echo "imports: $imported"; exit 1; }

for dll in "$1" "$2"; do
  version=$(i686-w64-mingw32-strings --encoding=l "$dll" | grep -A 1 -x 'OriginalFilename\|FileVersion' | xargs) || true
  [ "$version" = "FileVersion 9.0.1 -- OriginalFilename $(basename "$dll")" ] || { echo "$dll: '$version'"; exit 1; }
done
for library in "${@:3}"; do
  i686-w64-mingw32-nm "$library" | awk -v RS= '!/ @feat\.00/ { n++ } END { exit n > 0 }' ||
    { echo "$library has parts that may not be linked with safe exception handlers"; exit 1; }
done
