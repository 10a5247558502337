#include "play/last_checkpoint.h"

#include "resources/chunks/buffer_streams.h"

namespace Kovra
{
static GrowableBufferStream sBuffers[2];
static u32 sLast;
static bool sIsContinuing;

bool HasCheckpoint()
{
    return GetCheckpointBuffer().GetWrittenSize() != 0;
}

void ContinueFromCheckpoint()
{
    sIsContinuing = true;
}

bool IsContinuingFromCheckpoint()
{
    return sIsContinuing;
}

void StopContinuing()
{
    sIsContinuing = false;
}

FixedBufferStream &GetCheckpointBuffer()
{
    return sBuffers[sLast];
}

GrowableBufferStream &GetNextCheckpointBuffer()
{
    return sBuffers[1 - sLast];
}

void KeepNextCheckpoint()
{
    sLast = 1 - sLast;
}
}
