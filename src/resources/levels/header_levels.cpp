#include "resources/levels/header_levels.h"

#include "core/containers/node_list.h"
#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"
#include "core/text/name_hash.h"
#include "core/text/wide_text.h"
#include "resources/chunks/chunk_file.h"
#include "resources/files/content_packs.h"
#include "resources/levels/file_paths.h"
#include "resources/text/languages.h"

namespace Kovra
{
static NodeList<HeaderLevel> sLevels;

const HeaderLevel *FindKeyedTextRecord(NameHash key)
{
    for (const auto &node : sLevels)
    {
        if (node.mValue.mKey == key)
        {
            return &node.mValue;
        }
    }
    return nullptr;
}

const HeaderLevel *GetHeaderLevel(u32 index)
{
    for (const auto &node : sLevels)
    {
        if (index-- == 0)
        {
            return &node.mValue;
        }
    }
    return nullptr;
}

u32 GetHeaderLevelCount()
{
    return sLevels.GetCount();
}

static const char *GetText(const DynamicString &string)
{
    return string.IsEmpty() ? "" : string.GetText();
}

bool GetHeaderLevelPath(NameHash key, char *path, u32 size)
{
    const HeaderLevel *level = FindKeyedTextRecord(key);
    return level && BuildLevelPath(GetText(level->mFolder), GetText(level->mFileName), path, size);
}

void ClearHeaderLevels()
{
    sLevels.ClearNodeList();
    ForgetEnvironmentHeaders();
}

// Records have a version of their own, which is the chunk's.
static constexpr u32 kNewestVersion = 3;

/// Keeps the text of the current language, as far as it may be long.
static void ReadTexts(Stream &stream, u32 count, DynamicArray<char16_t> &outText, u32 capacity)
{
    for (u32 entry = 0; entry < count && !stream.HasFailed(); ++entry)
    {
        const u32 size = ReadStreamCount(stream, 1);
        const u32 stored = size / sizeof(char16_t);
        const u32 length = stored < capacity ? stored : capacity - 1;
        DynamicArray<char16_t> text;
        if (!text.ReserveArray(length + 1))
        {
            stream.Fail("no memory for the texts of a level");
            return;
        }
        for (u32 i = 0; i < length; ++i)
        {
            text.AppendToArray(ReadStreamU16(stream));
        }
        text.AppendToArray(0);
        SkipStreamBytes(stream, size - length * sizeof(char16_t));
        if (ReadStreamU32(stream) == GetLanguageIndex())
        {
            outText = std::move(text);
        }
    }
}

static GameMode ConvertGameMode(u32 mode, u32 version)
{
    if (version >= 3)
    {
        return FindGameModeIndex(mode);
    }
    if (version == 0 && mode > 3)
    {
        mode += 2; // there were two modes less
    }
    return mode < static_cast<u32>(GameMode::Unknown) ? static_cast<GameMode>(mode) : GameMode::Unknown;
}

static void TransferFields(RecordFields &fields, const HudMap &map)
{
    fields.Unused(1);
    fields(map.mUsesFirstImage, map.mRight, map.mBottom, map.mLeft, map.mTop, map.mTuning, map.mPanStep, map.mZoomStep);
}

static void TransferDetails(RecordFields &fields, const HeaderLevel &level, u32 version = kNewestVersion)
{
    fields(level.mLoadouts[0]);
    fields.Unused(5);
    fields(level.mGroup, level.mFolder);
    const bool isKnown = level.mMode < GameMode::Unknown;
    const u32 mode = fields.Value(isKnown ? HashName(GetGameModeName(level.mMode)) : 0);
    fields.Set(level.mMode, ConvertGameMode(mode, version));
    fields(level.mDialogueEvent, level.mLoadouts[1]);
    fields.Unused(8);
    fields(level.mFileName);
    fields.UnusedTexts(1, nullptr);
    fields.Unused(8);
    if (fields.Value(true))
    {
        fields(level.mMap);
    }
}

// Some words and a text in between are of no use to the game.
static bool ReadHeaderLevel(Stream &stream, u32 version)
{
    constexpr u32 kOldLanguageCount = 7, kLeastTextSize = 8;
    constexpr u32 kTitleSize = 128, kDescriptionSize = 1000;
    HeaderLevel level;
    level.mKey = ReadStreamU32(stream);
    ReadStreamString(stream, level.mName);
    const u32 languages = version >= 2 ? ReadStreamCount(stream, 2 * kLeastTextSize) : kOldLanguageCount;
    ReadTexts(stream, languages, level.mTitle, kTitleSize);
    ReadTexts(stream, languages, level.mDescription, kDescriptionSize);
    if (ReadStreamBool(stream))
    {
        RecordFields fields(stream, true);
        TransferDetails(fields, level, version);
    }
    if (stream.HasFailed())
    {
        return false;
    }
    return FindKeyedTextRecord(level.mKey) || sLevels.ListPushFront(std::move(level));
}

bool ReadHeaderLevelChunk(const ChunkHeader &header, Stream &stream)
{
    if (header.mVersion > kNewestVersion)
    {
        return false;
    }
    const u32 size = ReadStreamCount(stream, 1);
    DynamicArray<u8> bytes;
    if (!bytes.ReserveArray(size) || !ReadStreamBytes(stream, size, bytes.GetData()))
    {
        return false;
    }
    MemoryStream record(bytes.GetData(), size);
    const bool isRead = ReadHeaderLevel(record, header.mVersion);
    CheckRecordEnd(record, "level header");
    return isRead;
}

static void WriteTexts(Stream &stream, Span<const HeaderLevelText> texts, const char16_t *HeaderLevelText::*kind)
{
    for (const HeaderLevelText &text : texts)
    {
        const u32 size = GetWideTextLength(text.*kind) * sizeof(char16_t);
        WriteStreamU32(stream, size);
        WriteStreamBytes(stream, size, text.*kind);
        WriteStreamU32(stream, text.mLanguage);
    }
}

static void WriteHeaderLevel(Stream &stream, const HeaderLevel &level, Span<const HeaderLevelText> texts)
{
    WriteStreamU32(stream, level.mKey);
    WriteStreamString(stream, level.mName.GetText());
    WriteStreamU32(stream, texts.mCount);
    WriteTexts(stream, texts, &HeaderLevelText::mTitle);
    WriteTexts(stream, texts, &HeaderLevelText::mDescription);
    WriteStreamBool(stream, true);
    RecordFields fields(stream, false);
    TransferDetails(fields, level);
}

void WriteHeaderLevelChunk(Stream &stream, const HeaderLevel &level, Span<const HeaderLevelText> texts)
{
    MemoryStream record;
    WriteHeaderLevel(record, level, texts);
    const Span<const u8> data = record.GetData();
    BeginChunk(stream, ChunkCode("mhdr"), kNewestVersion, 0);
    WriteStreamU32(stream, data.mCount);
    WriteStreamBytes(stream, data.mCount, data.mData);
    EndChunk(stream);
}
}
