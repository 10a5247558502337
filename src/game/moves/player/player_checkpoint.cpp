#include "game/moves/player/player_checkpoint.h"

#include "core/streams/maths_io.h"
#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
#include "game/moves/player/player_object.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/state_chunks.h"

namespace Kovra
{
static constexpr u32 kChunk = ChunkCode("inpt");

/// The chunk that was read last. Its player is created after the level.
static MemoryStream sRestored;

void PlayerController::WritePlayerControllerState(Stream &stream) const
{
    WriteStreamU32(stream, 0); // version
    WriteStreamBool(stream, mIsLookAtActive);
    WriteStreamBool(stream, mIsScopeLookAtActive);
    WriteStreamU32(stream, mLookAtTarget);
    WriteStreamF32(stream, mLookAtCone);
    WriteStreamU32(stream, kPlayerActionCount);
    for (const bool isBlocked : mBlockedActions)
    {
        WriteStreamBool(stream, isBlocked);
    }
}

void PlayerController::ReadControllerInputState(Stream &stream)
{
    if (ReadStreamU32(stream) != 0)
    {
        return; // of a later version
    }
    mIsLookAtActive = ReadStreamBool(stream);
    mIsScopeLookAtActive = ReadStreamBool(stream);
    mLookAtTarget = ReadStreamU32(stream);
    mLookAtCone = ReadStreamFiniteF32(stream);
    const u32 count = ReadStreamU32(stream);
    for (u32 action = 0; action < count && !stream.HasFailed(); ++action)
    {
        SetControlActionDisabled(action, ReadStreamBool(stream));
    }
}

static void WritePlayerInputChunk(Stream &stream)
{
    if (const PlayerObject *player = GetLocalPlayer())
    {
        BeginChunk(stream, kChunk, 0, 0);
        player->mController.WritePlayerControllerState(stream);
        EndChunk(stream);
    }
}

static bool ReadPlayerInputChunk(const ChunkHeader &, Stream &stream)
{
    sRestored.Clear();
    u8 bytes[1024];
    const u32 size = stream.GetReadableBytes();
    if (size > sizeof(bytes))
    {
        stream.Fail("the player's controls are too long");
        return false;
    }
    ReadStreamBytes(stream, size, bytes);
    if (!stream.HasFailed())
    {
        sRestored.Write(size, bytes);
    }
    return !stream.HasFailed();
}

void TakeRestoredControls(PlayerController &controller)
{
    if (sRestored.GetData().mCount > 0 && sRestored.SetPosition(0))
    {
        controller.ReadControllerInputState(sRestored);
    }
    sRestored.Clear();
}

void StartPlayerCheckpoints()
{
    SetStateChunkWriter(kChunk, WritePlayerInputChunk);
    SetStateChunkReader(kChunk, ReadPlayerInputChunk);
}
}
