#include "audio/dialogue/dialogue_data.h"

#include "audio/engine/wave_samples.h"
#include "core/maths/random.h"
#include "core/streams/maths_io.h"
#include "core/streams/record_fields.h"
#include "entity/messages/event_links.h"
#include "resources/chunks/chunk_file.h"
#include "resources/stores/load_set_store.h"

#include <algorithm>
#include <memory>
#include <new>

namespace Kovra
{
static LoadSetStore<DialogueEvent> sEvents;
static LoadSetStore<DialogueLine> sLines;
static LoadSetStore<DialogueTypeSettings> sSettings{16};
static LoadSetStore<DialogueTypeFlags> sFlags{16};

DialogueEvent *FindDialogueEvent(NameHash name)
{
    return sEvents.FindStoreEntry(name);
}

const DialogueLine *FindDialogueLine(NameHash name)
{
    return sLines.FindStoreEntry(name);
}

DialogueTypeSettings *FindDialogueTypeSettings(NameHash name)
{
    DialogueTypeSettings *type = sSettings.FindStoreEntry(name);
    return type ? type : sSettings.FindStoreEntry(kDefaultDialogueType);
}

const DialogueTypeFlags *FindDialogueTypeFlags(NameHash name)
{
    const DialogueTypeFlags *flags = sFlags.FindStoreEntry(name);
    return flags ? flags : sFlags.FindStoreEntry(kDefaultDialogueType);
}

void ClearDialogueStores()
{
    sEvents.ClearStore();
    sLines.ClearStore();
    sSettings.ClearStore();
    sFlags.ClearStore();
}

// Waves that are loaded in advance

/// Returns null if the line's wave stays in memory or is streamed.
static WaveSample *FindPreparedWave(const DialogueEvent &event, i32 index)
{
    const bool isEntry = index >= 0 && static_cast<u32>(index) < event.mEntries.GetCount();
    const DialogueLine *line = isEntry ? FindDialogueLine(event.mEntries[index].mLine) : nullptr;
    const DialogueTypeFlags *flags = line ? sFlags.FindStoreEntry(line->mType) : nullptr;
    WaveSample *wave = flags && flags->mIsPrepared ? FindWaveSample(line->mWave) : nullptr;
    return wave && wave->mSourceFile ? wave : nullptr;
}

static bool IsEventLineReady(const DialogueEvent &event, i32 index)
{
    const WaveSample *wave = FindPreparedWave(event, index);
    return !wave || wave->IsReady();
}

void ReleaseEventLineWave(const DialogueEvent &event, i32 index)
{
    if (WaveSample *wave = FindPreparedWave(event, index))
    {
        wave->ReleaseLoadReference();
    }
}

DialogueEvent::~DialogueEvent()
{
    ReleaseEventLineWave(*this, mPrepared);
}

// Choosing

static i32 PickByWeight(const DialogueEvent &event)
{
    RandomState &random = GetThreadRandom();
    i32 sum = 0;
    for (const DialogueEvent::Entry &entry : event.mEntries)
    {
        sum += entry.mWeight;
    }
    const i32 count = static_cast<i32>(event.mEntries.GetCount());
    if (sum == 0)
    {
        return RandomIntInRange(random, 0, count - 1);
    }
    i32 rest = RandomIntInRange(random, 0, sum - 1), index = 0;
    while ((rest -= event.mEntries[index].mWeight) >= 0)
    {
        ++index;
    }
    return index;
}

static i32 NextEventLine(DialogueEvent &event, i32 current)
{
    const i32 count = static_cast<i32>(event.mEntries.GetCount());
    switch (event.mSelection)
    {
    case DialogueEvent::Selection::InTurn:
        return (current + 1) % count;
    case DialogueEvent::Selection::ByWeight:
        return PickByWeight(event);
    case DialogueEvent::Selection::Shuffled:
        if (count > 1)
        {
            const i32 next = NextShuffledIndex(event.mShuffle);
            if (next >= 0)
            {
                return next;
            }
            ReseedShuffledSequence(event.mShuffle);
            return std::max(NextShuffledIndex(event.mShuffle), 0);
        }
        return 0;
    default:
        return 0;
    }
}

/// Returns the line that the previous call has prepared, and prepares the next one.
i32 ChooseEventLine(DialogueEvent &event)
{
    const i32 count = static_cast<i32>(event.mEntries.GetCount());
    if (count == 0 || event.mSelection == DialogueEvent::Selection::All)
    {
        return count > 0 ? 0 : -1;
    }
    i32 chosen = event.mPrepared;
    if (chosen < 0 || !IsEventLineReady(event, chosen))
    {
        chosen = 0;
        if (!IsEventLineReady(event, chosen))
        {
            return -1;
        }
    }
    i32 next = NextEventLine(event, chosen);
    next = count > 1 && next == chosen ? (next + 1) % count : next;
    event.mPrepared = next;
    if (WaveSample *wave = FindPreparedWave(event, next))
    {
        wave->AddLoadReference();
    }
    return chosen;
}

// Reading. Loader thread: each is entered when it is complete.

static NameHash ReadName(Stream &stream)
{
    char name[128];
    ReadStreamString(stream, name, sizeof(name));
    return HashName(name);
}

static CategoryRef ReadCategory(Stream &stream)
{
    return {.mNameHash = ReadName(stream)};
}

/// Keeps the first item if several have the same name. Returns false if the item is damaged.
template <class T>
static bool Enter(Stream &stream, LoadSetStore<T> &store, std::unique_ptr<T> item)
{
    const NameHash name = item->mName;
    return !stream.HasFailed() && store.InsertStoreEntry(name, item.release()) != nullptr;
}

template <class T>
static std::unique_ptr<T> BeginItem(Stream &stream)
{
    std::unique_ptr<T> item(new (std::nothrow) T);
    if (item)
    {
        item->mName = ReadName(stream);
    }
    return item;
}

static void TransferLevels(RecordFields &fields, const DialogueTypeSettings &type)
{
    fields(type.mVolume, type.mLeastDistance, type.mMostDistance);
    fields.Unused(4);
}

static void TransferType(RecordFields &fields, u32 version, const DialogueTypeSettings &type)
{
    TransferLevels(fields, type);
    fields(type.mFlags, type.mMixerState, type.mEffectChain);
    fields.If(version >= 2, type.mIntroSound, type.mStartSound, type.mOutroSound);
}

static void TransferTypeFlags(RecordFields &fields, u32 version, const DialogueTypeFlags &flags)
{
    fields(flags.mIsStreamed);
    fields.Unused(6);
    fields.If(version >= 9, flags.mIsPrepared);
}

static void TransferLine(RecordFields &fields, u32 version, const DialogueLine &line)
{
    fields(line.mSpeakerKey, line.mType, line.mWave);
    fields.If(version >= 4, line.mForcesSubtitle);
    fields.If(version >= 3, line.mAnimation);
    fields.Unused(version >= 1 ? 4 : 0);
    fields.If(version >= 2, line.mSubtitleSeconds);
    fields(line.mText);
}

static bool ReadDialogueTypeSettingsChunk(const ChunkHeader &header, Stream &stream)
{
    constexpr u32 kWithSounds = 2;
    std::unique_ptr<DialogueTypeSettings> type =
        header.mVersion <= kWithSounds ? BeginItem<DialogueTypeSettings>(stream) : nullptr;
    if (!type)
    {
        return false;
    }
    type->mCategory = ReadCategory(stream);
    RecordFields fields(stream, true);
    TransferType(fields, header.mVersion, *type);
    return Enter(stream, sSettings, std::move(type));
}

/// Up to version 7, one record holds both the settings and the flags.
static bool ReadOldType(u32 version, Stream &stream)
{
    std::unique_ptr<DialogueTypeSettings> type = BeginItem<DialogueTypeSettings>(stream);
    std::unique_ptr<DialogueTypeFlags> flags(type ? new (std::nothrow) DialogueTypeFlags{.mName = type->mName}
                                                  : nullptr);
    if (!flags)
    {
        return false;
    }
    type->mCategory = ReadCategory(stream);
    RecordFields fields(stream, true);
    TransferLevels(fields, *type);
    if (version == 7)
    {
        type->mFlags = ReadStreamU32(stream);
    }
    else
    {
        for (const u32 bit : {0x01u, 0x02u, 0x04u})
        {
            const bool isOn = (bit < 0x04u || version >= 1) && ReadStreamBool(stream);
            type->mFlags |= isOn ? bit : 0;
        }
    }
    type->mMixerState = version >= 3 ? ReadStreamU32(stream) : 0;
    SkipStreamBytes(stream, 4);
    flags->mIsStreamed = version >= 2 && ReadStreamBool(stream);
    SkipStreamBytes(stream, version >= 4 ? 4 : 0);
    type->mEffectChain = version >= 5 ? ReadStreamU32(stream) : 0;
    SkipStreamBytes(stream, version >= 6 ? 2 : 0);
    return Enter(stream, sSettings, std::move(type)) && Enter(stream, sFlags, std::move(flags));
}

static bool ReadDialogueTypeChunk(const ChunkHeader &header, Stream &stream)
{
    constexpr u32 kAlone = 8, kWithPreparation = 9;
    if (header.mVersion < kAlone)
    {
        return ReadOldType(header.mVersion, stream);
    }
    std::unique_ptr<DialogueTypeFlags> flags =
        header.mVersion <= kWithPreparation ? BeginItem<DialogueTypeFlags>(stream) : nullptr;
    if (!flags)
    {
        return false;
    }
    RecordFields fields(stream, true);
    TransferTypeFlags(fields, header.mVersion, *flags);
    return Enter(stream, sFlags, std::move(flags));
}

static bool ReadDialogueLineChunk(const ChunkHeader &header, Stream &stream)
{
    constexpr u32 kLatest = 4;
    std::unique_ptr<DialogueLine> line = header.mVersion <= kLatest ? BeginItem<DialogueLine>(stream) : nullptr;
    if (!line)
    {
        return false;
    }
    RecordFields fields(stream, true);
    TransferLine(fields, header.mVersion, *line);
    if (!line->mText.IsEmpty())
    {
        line->mText.GrowAndAppend(0); // whether it had one or not
    }
    return Enter(stream, sLines, std::move(line));
}

/// Old versions store rules about when a line is spoken. They are no longer used.
static bool HasRules(u32 version)
{
    return version >= 1 && version <= 6;
}

static void SkipRules(Stream &stream, u32 version)
{
    constexpr u32 kLeastRule = 24; // bytes
    const u32 count = ReadStreamCount(stream, kLeastRule);
    for (u32 i = 0; i < count && !stream.HasFailed(); ++i)
    {
        SkipStreamBytes(stream, 4);
        ReadStreamString(stream, nullptr, 0);
        EventLinkSet unused;
        ReadRecord(stream, unused);
    }
    SkipStreamBytes(stream, version >= 4 ? 8 : 4);
}

static void TransferEntry(RecordFields &fields, u32 version, const DialogueEvent::Entry &entry)
{
    fields(entry.mLine);
    fields.Unused(version < 8 ? 4 : 0);
    fields(entry.mPauseAfter, entry.mWeight);
    fields.Unused(HasRules(version) ? (version >= 2 ? 8 : 4) : 0);
    fields.UnusedTexts(version >= 3 ? 1 : 0);
}

static void TransferEvent(RecordFields &fields, u32 version, const DialogueEvent &event)
{
    fields(event.mSelection, event.mLeastInterval, event.mChance, event.mPriority, event.mStartsPaused);
    if (HasRules(version))
    {
        SkipRules(fields.GetStream(), version);
    }
    fields.List(event.mEntries, [&](const DialogueEvent::Entry &entry) { TransferEntry(fields, version, entry); });
    fields.UnusedTexts(1);
    if (version >= 6)
    {
        fields(event.mType);
    }
    else if (const DialogueLine *first = event.mEntries.IsEmpty() ? nullptr : FindDialogueLine(event.mEntries[0].mLine))
    {
        fields.Set(event.mType, first->mType);
    }
    fields.If(version >= 9, event.mLeastDelay, event.mMostDelay);
}

static bool ReadDialogueEventChunk(const ChunkHeader &header, Stream &stream)
{
    constexpr u32 kLatest = 9;
    std::unique_ptr<DialogueEvent> event = header.mVersion <= kLatest ? BeginItem<DialogueEvent>(stream) : nullptr;
    if (!event)
    {
        return false;
    }
    RecordFields fields(stream, true);
    TransferEvent(fields, header.mVersion, *event);
    if (event->mSelection == DialogueEvent::Selection::Shuffled && !event->mEntries.IsEmpty())
    {
        InitShuffledSequence(event->mShuffle, event->mEntries.GetCount());
    }
    return Enter(stream, sEvents, std::move(event));
}

void RegisterDialogueReaders()
{
    SetChunkReader(ChunkCode("DLET"), ReadDialogueTypeSettingsChunk);
    SetChunkReader(ChunkCode("DLLT"), ReadDialogueTypeChunk);
    SetChunkReader(ChunkCode("DLLN"), ReadDialogueLineChunk);
    SetChunkReader(ChunkCode("DLEV"), ReadDialogueEventChunk);
}

// Writing

void WriteDialogueType(Stream &stream, const char *name, const DialogueTypeSettings &type, const char *category,
                       const DialogueTypeFlags &flags)
{
    BeginChunk(stream, ChunkCode("DLET"), 2, 0);
    WriteStreamString(stream, name);
    WriteStreamString(stream, category);
    RecordFields fields(stream, false);
    TransferType(fields, 2, type);
    EndChunk(stream);

    BeginChunk(stream, ChunkCode("DLLT"), 9, 0);
    WriteStreamString(stream, name);
    TransferTypeFlags(fields, 9, flags);
    EndChunk(stream);
}

void WriteDialogueLine(Stream &stream, const char *name, const DialogueLine &line)
{
    BeginChunk(stream, ChunkCode("DLLN"), 4, 0);
    WriteStreamString(stream, name);
    RecordFields fields(stream, false);
    TransferLine(fields, 4, line);
    EndChunk(stream);
}

void WriteDialogueEvent(Stream &stream, const char *name, const DialogueEvent &event)
{
    BeginChunk(stream, ChunkCode("DLEV"), 9, 0);
    WriteStreamString(stream, name);
    RecordFields fields(stream, false);
    TransferEvent(fields, 9, event);
    EndChunk(stream);
}
}
