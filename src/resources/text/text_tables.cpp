#include "resources/text/text_tables.h"

#include "core/text/format.h"
#include "core/text/name_hash.h"
#include "resources/blueprints/blueprint_queries.h"
#include "resources/blueprints/pack_records.h"
#include "resources/chunks/chunk_file.h"
#include "resources/data_names.h"
#include "resources/text/languages.h"
#include "resources/text/text_file.h"
#include "resources/text/text_table.h"

namespace Kovra
{
static LoadSetStore<TextTable> sTables(16);

LoadSetStore<TextTable> &GetTextStore()
{
    return sTables;
}

const char16_t *FindText(NameHash category, NameHash key)
{
    const TextTable *table = category && key ? sTables.FindStoreEntry(category) : nullptr;
    return table ? table->Find(key) : nullptr;
}

const char16_t *GetMenuText(const char *key)
{
    const char16_t *text = FindText(HashName(Names::kMenuTexts), HashName(key));
    return text ? text : u"";
}

const char16_t *FindTextAnywhere(NameHash key)
{
    const char16_t *text = nullptr;
    sTables.VisitStore(
        [&text, key](NameHash, const TextTable &table)
        {
            text = table.Find(key);
            return text == nullptr;
        });
    return text;
}

const char16_t *GetTextRefText(NameHash key, NameHash category)
{
    return category ? FindText(category, key) : FindTextAnywhere(key);
}

const char16_t *FindTextByBlueprintAttribute(const Blueprint *blueprint, NameHash attribute)
{
    return FindTextAnywhere(GetBlueprintInt(blueprint, attribute, 0));
}

void LoadTextTable(const char *name, NameHash category)
{
    char path[256];
    FormatString(path, sizeof(path), "Text\\%s_%s.asr", name, GetLanguageCode());
    if (!sTables.ShareStoreEntry(category))
    {
        LoadChunkFile(path);
    }
}

void LoadDlcTextTables()
{
    for (const PackRecord &record : GetPackRecords())
    {
        const Blueprint *pack = GetNthRootBlueprint(record.mCategory, 0);
        if (const char *name = GetBlueprintString(pack, HashName("TextFile"), nullptr))
        {
            char path[200];
            FormatString(path, sizeof(path), "%s\\%s", name, name);
            LoadTextTable(path, HashName(name));
        }
    }
}

void InitTextTables()
{
    SetChunkReader(ChunkCode("HTXT"), ReadTextChunk);
    SetChunkReader(ChunkCode("UITP"), ReadTextFileChunk);
}

void ClearTextTables()
{
    sTables.ClearStore();
}
}
