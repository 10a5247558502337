#pragma once

// Level files and checkpoints hold each entity as one "ENTI" chunk: id and class, then what its class writes.

#include "core/types.h"

namespace Kovra
{
class BaseEntity;
class Stream;
struct ChunkHeader;

/// Game classes that extend an engine class write their own version number before the engine's record. It is at least
/// this value, so the first word tells whether a record has the engine's plain form.
inline constexpr u32 kFirstGameVersion = 1000;

/// Which halves are not created. Stored in the chunk's fourth word.
enum EntityRecordFlags : u32
{
    RecordHasNoEntity = 1,
    RecordHasNoClient = 2,
};

/// Creates both halves from the body. Existing halves read it instead, if they accept it. Returns false if the class is
/// unknown, the body is damaged, or another live object has the id.
bool InstantiateLevelEntity(u32 flags, EntityId id, u16 classId, Span<const u8> body);

/// The chunk reader for both levels and checkpoints.
bool ReadEntitySaveChunk(const ChunkHeader &header, Stream &stream);

/// Writes nothing if the entity isn't saved. Returns the number of bytes that its class wrote.
u32 WriteEntitySaveChunk(const BaseEntity &entity, Stream &stream);
/// Writes any entity, for building levels. `flags` are EntityRecordFlags.
u32 WriteEntityChunk(const BaseEntity &entity, u32 flags, Stream &stream);

/// Writes the level records of client halves that exist without an entity. No one else saves those.
void WriteClientRecords(Stream &stream);
/// Called when the world is torn down.
void ForgetClientRecords();

/// Set while a checkpoint is read. Entities then apply their blueprint's values at once.
void SetReadingSavedState(bool reading);
bool IsReadingSavedState();

/// Set while a restricted load reads its file. Only ids from 950,000 to 989,999 are accepted then.
void RestrictEntityRecords(bool restricted);
}
