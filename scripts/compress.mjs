/*
 * Writes a Brotli copy, with .br added to its name, beside each text file of more than 1000 bytes
 * in a folder and its subfolders.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { brotliCompressSync, constants } from 'node:zlib'

/**
 * Compresses a built app's files once, instead of at every request.
 * @param {string} folder
 */
export function compress(folder) {
  for (const entry of readdirSync(folder, { recursive: true, withFileTypes: true })) {
    if (!entry.isFile() || !/\.(js|css|html|svg|json|webmanifest)$/.test(entry.name)) continue
    const file = join(entry.parentPath, entry.name)
    const bytes = readFileSync(file)
    // Level 11 packs tightest but is slow, so files above 500,000 bytes get 9.
    const quality = bytes.length > 500_000 ? 9 : 11
    if (bytes.length > 1000)
      writeFileSync(
        `${file}.br`,
        brotliCompressSync(bytes, { params: { [constants.BROTLI_PARAM_QUALITY]: quality } }),
      )
  }
}
