#include "resources/text/text_file.h"

#include "core/streams/primitives.h"
#include "core/text/name_hash.h"
#include "core/text/wide_text.h"
#include "resources/chunks/chunk_file.h"
#include "resources/text/languages.h"
#include "resources/text/text_table.h"
#include "resources/text/text_tables.h"

namespace Kovra
{
bool ReadTextChunk(const ChunkHeader &header, Stream &stream)
{
    const u32 count = CheckStreamCount(stream, header.mMore[0], 8);
    NameHash category = HashName("Cutscene");
    u32 size = stream.GetReadableBytes() - 8 * count;
    if (header.mVersion >= 1)
    {
        category = ReadStreamU32(stream);
        size = ReadStreamU32(stream);
    }
    if (header.mVersion >= 3 && ReadStreamU32(stream) != GetLanguageIndex())
    {
        return SkipChunk(stream);
    }
    if (count == 0)
    {
        return false;
    }
    if (GetTextStore().ShareStoreEntry(category))
    {
        return SkipChunk(stream);
    }
    TextTable *table = new TextTable;
    table->Read(stream, count, size);
    GetTextStore().InsertStoreEntry(category, table);
    if (header.mVersion >= 2)
    {
        ReadStreamString(stream, nullptr, 0);
    }
    if (header.mVersion >= 1)
    {
        SkipStreamBytes(stream, ReadStreamU32(stream));
    }
    return true;
}

void WriteTextChunk(Stream &stream, NameHash category, u32 language, Span<const TextData> texts)
{
    u32 length = 0;
    for (const TextData &text : texts)
    {
        length += GetWideTextLength(text.mText) + 1;
    }
    BeginChunk(stream, ChunkCode("HTXT"), 3, 0);
    WriteStreamU32(stream, texts.mCount);
    WriteStreamU32(stream, category);
    WriteStreamU32(stream, length * sizeof(char16_t));
    WriteStreamU32(stream, language);
    for (const TextData &text : texts)
    {
        const u32 size = GetWideTextLength(text.mText) + 1;
        WriteStreamU32(stream, text.mKey);
        WriteStreamU32(stream, size);
        WriteStreamBytes(stream, size * sizeof(char16_t), text.mText);
    }
    WriteStreamString(stream, "");
    WriteStreamU32(stream, 0);
    EndChunk(stream);
}

bool ReadTextFileChunk(const ChunkHeader &header, Stream &stream)
{
    if (header.mVersion > 0)
    {
        return false;
    }
    char name[200];
    ReadStreamString(stream, name, sizeof(name));
    const NameHash category = ReadStreamU32(stream);
    if (!stream.HasFailed())
    {
        LoadTextTable(name, category);
    }
    return true;
}

void WriteTextFileChunk(Stream &stream, const char *name, NameHash category)
{
    BeginChunk(stream, ChunkCode("UITP"), 0, 0);
    WriteStreamString(stream, name);
    WriteStreamU32(stream, category);
    EndChunk(stream);
}
}
