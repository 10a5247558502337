#pragma once

// Level files and checkpoints hold each entity as one "ENTI" chunk: id and class, then what its class writes.

#include "core/types.h"

namespace Kovra
{
class BaseEntity;
class Stream;
struct ChunkHeader;

/// Classes of the game that extend one of the engine write a version of their own before its record. It is at least
/// this one, so a record of the engine's plain form is told by its first word.
inline constexpr u32 kFirstGameVersion = 1000;

/// What of the record isn't made, in the chunk's fourth word.
enum EntityRecordFlags : u32
{
    RecordHasNoEntity = 1,
    RecordHasNoClient = 2,
};

/// Makes both halves from the body, or lets those read it that are there and accept it. False: no such class, a damaged
/// body, or the id is held by another live object.
bool InstantiateLevelEntity(u32 flags, EntityId id, u16 classId, Span<const u8> body);

/// For the chunk tables; levels and checkpoints use the same one.
bool ReadEntitySaveChunk(const ChunkHeader &header, Stream &stream);

/// Writes nothing for an entity that isn't saved. The number of bytes that its class wrote.
u32 WriteEntitySaveChunk(const BaseEntity &entity, Stream &stream);
/// For those who build levels. Any entity; `flags` are EntityRecordFlags.
u32 WriteEntityChunk(const BaseEntity &entity, u32 flags, Stream &stream);

/// Writes the records that have made client halves without an entity, as long as those are there: nobody else keeps
/// them.
void WriteClientRecords(Stream &stream);
/// With the world.
void ForgetClientRecords();

/// While a checkpoint is read: entities take their blueprint's values at once.
void SetReadingSavedState(bool reading);
bool IsReadingSavedState();

/// While the file of a restricted load is read, only ids from 950,000 to 989,999 are taken.
void RestrictEntityRecords(bool restricted);
}
