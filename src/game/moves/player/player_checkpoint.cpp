#include "game/moves/player/player_checkpoint.h"

#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"
#include "game/moves/player/player_object.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/state_chunks.h"

namespace Kovra
{
static constexpr u32 kChunk = ChunkCode("inpt");

/// The chunk that was read last. Its player is created after the level.
static MemoryStream sRestored;

void PlayerController::TransferFields(RecordFields &fields) const
{
    if (fields.Value(0u) != 0)
    {
        return; // of a later version
    }
    fields(mIsLookAtActive, mIsScopeLookAtActive, mLookAtTarget, mLookAtCone);
    const u32 count = fields.Value(u32(kPlayerActionCount));
    for (u32 action = 0; action < count && !fields.HasFailed(); ++action)
    {
        const bool isBlocked = fields.Value(action < kPlayerActionCount && mBlockedActions[action]);
        if (fields.IsReading())
        {
            fields.Edit(*this).SetControlActionDisabled(action, isBlocked);
        }
    }
}

static void WritePlayerInputChunk(Stream &stream)
{
    if (const PlayerObject *player = GetLocalPlayer())
    {
        BeginChunk(stream, kChunk, 0, 0);
        WriteRecord(stream, player->mController);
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
        ReadRecord(sRestored, controller);
    }
    sRestored.Clear();
}

void StartPlayerCheckpoints()
{
    SetStateChunkWriter(kChunk, WritePlayerInputChunk);
    SetStateChunkReader(kChunk, ReadPlayerInputChunk);
}
}
