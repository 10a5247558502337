#include "gui/core/gui_sounds.h"

#include "core/streams/primitives.h"
#include "resources/chunks/chunk_file.h"

namespace Kovra
{
namespace
{
struct PlayingSound
{
    i32 mSound = -1;
    const void *mOwner = nullptr;
};
}

GUISoundHooks gGUISoundHooks;

static NameHash sSoundTable[static_cast<u32>(GUISound::Count)];
static PlayingSound sPlaying[30];

static i32 Play(NameHash event)
{
    return event != 0 && gGUISoundHooks.mPlay ? gGUISoundHooks.mPlay(event) : -1;
}

static void Release(PlayingSound &slot)
{
    if (slot.mSound != -1 && gGUISoundHooks.mRelease)
    {
        gGUISoundHooks.mRelease(slot.mSound);
    }
    slot = {};
}

void ForgetGUISound(i32 sound)
{
    if (sound != -1 && gGUISoundHooks.mForget)
    {
        gGUISoundHooks.mForget(sound);
    }
}

void PlayGUISound(GUISound sound)
{
    ForgetGUISound(Play(sSoundTable[static_cast<u32>(sound)]));
}

void PlayGUISoundEvent(NameHash event, const void *owner)
{
    for (PlayingSound &slot : sPlaying)
    {
        if (slot.mSound == -1)
        {
            slot = {Play(event), owner};
            return;
        }
    }
}

void StopGUISoundsOf(const void *owner)
{
    for (PlayingSound &slot : sPlaying)
    {
        if (slot.mOwner == owner)
        {
            Release(slot);
        }
    }
}

void StopAllGUISounds()
{
    for (PlayingSound &slot : sPlaying)
    {
        Release(slot);
    }
}

void ReleaseFinishedGUISounds()
{
    for (PlayingSound &slot : sPlaying)
    {
        if (slot.mSound != -1 && gGUISoundHooks.mIsPlaying && !gGUISoundHooks.mIsPlaying(slot.mSound))
        {
            Release(slot);
        }
    }
}

void ClearGUISoundTable()
{
    for (NameHash &event : sSoundTable)
    {
        event = 0;
    }
}

bool ReadGUISoundTable(const ChunkHeader &header, Stream &stream)
{
    if (header.mVersion > 0)
    {
        return false;
    }
    const u32 count = ReadStreamCount(stream, 4);
    for (u32 i = 0; i < count; ++i)
    {
        const NameHash event = ReadStreamU32(stream);
        if (i < static_cast<u32>(GUISound::Count))
        {
            sSoundTable[i] = event;
        }
    }
    return true;
}

void WriteGUISoundTable(Stream &stream, Span<const NameHash> events)
{
    BeginChunk(stream, ChunkCode("UIAU"), 0, 0);
    WriteStreamU32(stream, events.mCount);
    WriteStreamBytes(stream, events.mCount * 4, events.mData);
    EndChunk(stream);
}
}
