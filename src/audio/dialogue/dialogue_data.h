#pragma once

// The data of dialogue. A line has a wave, a text and a speaker. An event offers a choice of lines, or is a
// conversation of several. A type says how lines sound: from where, how loud, and with which sounds before, at and
// after the voice.
//
// Lines hold their text, so each language has lines of its own.

#include "audio/mixer/categories.h"
#include "core/containers/dynamic_array.h"
#include "core/maths/shuffled_sequence.h"
#include "core/text/name_hash.h"

namespace Kovra
{
class Stream;

inline constexpr NameHash kDefaultDialogueType = HashName("default");

struct DialogueLine
{
    /// Returns null if the line has no text.
    const char16_t *GetText() const { return mText.IsEmpty() ? nullptr : mText.GetData(); }

    NameHash mName = 0;
    u32 mSpeakerKey = 0; // identifies its speaker among those of the request
    NameHash mWave = 0;
    NameHash mType = kDefaultDialogueType; // selects the DialogueTypeFlags
    u32 mAnimation = 0;                    // facial animation of the speaker
    f32 mSubtitleSeconds = 0;
    bool mForcesSubtitle = false; // overrides HasNoSubtitles of its type
    DynamicArray<char16_t> mText; // zero-terminated
};

struct DialogueEvent
{
    /// Stored numbers.
    enum class Selection : u32
    {
        All, // in order, with pauses
        InTurn,
        ByWeight,
        Shuffled,
    };
    struct Entry
    {
        NameHash mLine = 0;
        f32 mPauseAfter = 0; // seconds
        u8 mWeight = 0;
    };

    DialogueEvent() = default;
    ~DialogueEvent();
    DialogueEvent(const DialogueEvent &) = delete;
    DialogueEvent &operator=(const DialogueEvent &) = delete;

    NameHash mName = 0;
    NameHash mType = kDefaultDialogueType;
    Selection mSelection = Selection::Shuffled;
    DynamicArray<Entry> mEntries;
    u8 mChance = 100; // percent
    u8 mPriority = 100;
    bool mStartsPaused = false;

    // Seconds.
    f32 mLeastInterval = 0; // between two starts
    f32 mLeastDelay = 0, mMostDelay = 0;

    // State since it was loaded.
    f32 mLastStart = -1e9f; // game time
    i32 mPrepared = -1;     // index of the next line, whose wave is being loaded
    ShuffledIndexSequence mShuffle;
};

struct DialogueTypeSettings
{
    enum Flags : u32
    {
        HeardEverywhere = 0x01, // else from the speaker's position
        HasNoSubtitles = 0x04,
        IsOccluded = 0x08,
        HasDistanceFilter = 0x10,
        HasReverb = 0x20,
        LastsAsLongAsItsText = 0x40,
        DucksOthers = 0x80,
    };

    NameHash mName = 0;
    f32 mVolume = 1;
    f32 mLeastDistance = 5, mMostDistance = 30; // metres
    u32 mFlags = IsOccluded | HasDistanceFilter | HasReverb;
    NameHash mMixerState = 0; // active while a line plays
    NameHash mEffectChain = 0;
    NameHash mIntroSound = 0, mStartSound = 0, mOutroSound = 0; // before the voice (for 1 s at most), with it, after it
    CategoryRef mCategory;
};

struct DialogueTypeFlags
{
    NameHash mName = 0;
    bool mIsStreamed = false;
    bool mIsPrepared = false; // the wave is loaded in advance and freed after playing
};

// Both return null if there is none.
DialogueEvent *FindDialogueEvent(NameHash name);
const DialogueLine *FindDialogueLine(NameHash name);
/// Returns the default type if there is none of that name.
DialogueTypeSettings *FindDialogueTypeSettings(NameHash name);
const DialogueTypeFlags *FindDialogueTypeFlags(NameHash name);

/// Returns the index of the line to say now, or -1 for none, and starts loading the wave of the next one.
i32 ChooseEventLine(DialogueEvent &event);
/// Releases the wave of a line that has been said.
void ReleaseEventLineWave(const DialogueEvent &event, i32 index);

void ClearDialogueStores();
void RegisterDialogueReaders();

// For the data builder. Names are kept as hashes.
void WriteDialogueType(Stream &stream, const char *name, const DialogueTypeSettings &type, const char *category,
                       const DialogueTypeFlags &flags);
void WriteDialogueLine(Stream &stream, const char *name, const DialogueLine &line);
void WriteDialogueEvent(Stream &stream, const char *name, const DialogueEvent &event);
}
