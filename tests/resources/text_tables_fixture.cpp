/*
 * Supplies a reader fixture that starts the text tables and blueprints, writes texts, a text file
 * name and a pack record, then looks up keys and clears both stores.
 */
#include "core/text/name_hash.h"
#include "resources/blueprints/blueprints.h"
#include "resources/blueprints/pack_records.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/text/languages.h"
#include "resources/text/text_file.h"
#include "resources/text/text_tables.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
static void WriteSomeTexts(ChunkFileWriter &file)
{
    // Key 4 is left out and key 2 has an empty text, so the lookups meet both cases.
    const TextData texts[] = {{1, u"one"}, {2, u""}, {3, u"three and more"}, {5, u"five"}};
    WriteTextChunk(file, HashName("menu"), GetLanguageIndex(), texts);
    WriteTextFileChunk(file, "Missing\\Missing", 7);
    WritePackRecordChunk(file, HashName("pack"));
}

static void UseAndClear()
{
    for (NameHash key = 0; key < 256; ++key)
    {
        FindTextAnywhere(key);
    }
    ClearTextTables();
    ClearBlueprints();
}

ReaderFixture Fixture_TextTables()
{
    return {[]
            {
                InitTextTables();
                InitBlueprints();
            },
            WriteSomeTexts,
            UseAndClear};
}
}
