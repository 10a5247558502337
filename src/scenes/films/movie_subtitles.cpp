#include "scenes/films/movie_subtitles.h"

#include "core/streams/record_fields.h"
#include "core/text/name_hash.h"
#include "core/threads/lock.h"
#include "gui/draw2d/captions.h"
#include "resources/chunks/chunk_file.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"

#include <algorithm>
#include <utility>

namespace Kovra
{
static ReentrantLock sLock;
static DynamicArray<SubtitleSet> sSets;

static void TransferFields(RecordFields &fields, const SubtitleEntry &entry)
{
    fields.Unused(4);
    fields(entry.mText, entry.mStart, entry.mEnd);
}

static void TransferFields(RecordFields &fields, const SubtitleSet &set)
{
    fields.Unused(4);
    fields(set.mFilm, set.mEntries);
}

bool ReadSubtitleChunk(const ChunkHeader &, Stream &stream)
{
    DynamicArray<SubtitleSet> sets;
    ReadRecord(stream, sets);
    const ScopedLock lock(sLock);
    std::swap(sSets, sets);
    return !stream.HasFailed();
}

void WriteSubtitleChunk(Stream &stream, Span<const SubtitleSet> sets)
{
    BeginChunk(stream, ChunkCode("SUBT"), 0, 0);
    WriteStreamU32(stream, sets.mCount);
    for (const SubtitleSet &set : sets)
    {
        WriteRecord(stream, set);
    }
    EndChunk(stream);
}

/// Returns the half of the text that is due. Each half is shown for a time in proportion to its length.
static const char16_t *ChooseHalf(const char16_t *text, const SubtitleEntry &entry, f32 time)
{
    static char16_t sHalf[128];
    u32 length = 0;
    u32 split = ~0u;
    for (; text[length]; ++length)
    {
        split = split == ~0u && text[length] == u'|' ? length : split;
    }
    if (split == ~0u)
    {
        return text;
    }
    const f32 share = static_cast<f32>(split) / static_cast<f32>(length);
    const bool isFirst = (1 - share) * entry.mStart + share * entry.mEnd > time;
    const char16_t *half = isFirst ? text : text + split + 1;
    const u32 count = std::min(isFirst ? split : length - split - 1, 127u);
    std::copy(half, half + count, sHalf);
    sHalf[count] = 0;
    return sHalf;
}

const char16_t *FindSubtitleLine(NameHash film, f32 time, f32 &outOpacity)
{
    constexpr f32 kFadesASecond = 4;
    const ScopedLock lock(sLock);
    const auto *set = std::find_if(sSets.begin(), sSets.end(), [&](const SubtitleSet &it) { return it.mFilm == film; });
    if (set == sSets.end())
    {
        return nullptr;
    }
    for (const SubtitleEntry &entry : set->mEntries)
    {
        if (entry.mStart < time && time < entry.mEnd)
        {
            outOpacity = std::min(1.0f, kFadesASecond * std::min(time - entry.mStart, entry.mEnd - time));
            const char16_t *text = FindText(HashName(Names::kSpokenTexts), entry.mText);
            return text ? ChooseHalf(text, entry, time) : nullptr;
        }
    }
    return nullptr;
}

void ShowMovieSubtitle(NameHash film, f32 time)
{
    f32 opacity = 1;
    if (const char16_t *text = FindSubtitleLine(film, time, opacity))
    {
        DrawCaptionLine(text, opacity);
    }
}

void ClearSubtitleTable()
{
    const ScopedLock lock(sLock);
    sSets.ClearBuffer();
}
}
