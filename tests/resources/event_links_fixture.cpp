// Links come with a level. Links that are waiting are kept in saved states, together with everything else.

#include "audio/audio.h"
#include "audio/space/ambient_zones.h"
#include "core/console/run.h"
#include "entity/classes/places/point_registry.h"
#include "entity/classes/triggers/time_trigger.h"
#include "entity/messages/event_links.h"
#include "entity/messages/message_kinds.h"
#include "flow/checkpoint.h"
#include "game/moves/player/player_checkpoint.h"
#include "resources/chunks/buffer_streams.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/chunks/state_chunks.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
static void StartLinks()
{
    Fixture_Entities().mStart();
    StartEventLinks();
}

/// Adds one link for each message that links can carry.
static void AddAllLinks(EventLinkSet &set)
{
    for (u32 id = 0; id <= 0xFFFF; ++id)
    {
        const auto message = static_cast<MessageId>(id);
        if (EventLink link; MakeDefaultPayload(message, link.mMessage))
        {
            set.AddLink(message, 5, 1);
        }
    }
}

static void WriteLinks(ChunkFileWriter &file)
{
    EventLinkSet sets[2];
    AddAllLinks(sets[1]);
    WriteLinkSetsChunk(file, sets);
}

static void SendAndClear()
{
    FireLinkSetByIndex(1, 5);
    UpdateDelayedLinks();
    ClearEventLinks();
    Fixture_Entities().mClear();
}

ReaderFixture Fixture_EventLinks()
{
    return {StartLinks, WriteLinks, SendAndClear};
}

/// A saved state contains only the flags of zones that its level has.
static void LoadAnAmbientZone()
{
    const AmbientZone zones[] = {{.mSample = 1}};
    ChunkFileWriter file;
    WriteAmbientZoneChunk(file, {}, zones);
    MemoryStream stream(file.Finish());
    ClearAmbientZones();
    ReadChunks(stream, "zones");
}

static void StartSavedState()
{
    StartLinks();
    RegisterAudioReaders();
    CreatePointRegistry();
    LoadAnAmbientZone();
    InitConsole();
    StartCheckpoints();
    StartPlayerCheckpoints(); // another file's player may still be there, and is kept too
    ShutdownConsole();
}

static void WriteSavedState(ChunkFileWriter &file)
{
    constexpr u32 kMagicSize = 8, kEndSize = 16;
    new TimeTrigger(5); // the world owns it
    EventLinkSet set;
    AddAllLinks(set);
    FireLinkSet(set, 5);
    GrowableBufferStream state;
    if (WriteState(state))
    {
        file.Write(state.GetWrittenSize() - kMagicSize - kEndSize, state.GetData().mData + kMagicSize);
    }
    else
    {
        file.Fail("there is no state");
    }
    SendAndClear();
}

ReaderFixture Fixture_SavedState()
{
    return {StartSavedState, WriteSavedState, SendAndClear, true};
}
}
