#pragma once

// Every kind of entity is known by a class id and makes its objects through callbacks. To add one, write its record
//
//     extern const EntityClass KovraEntityClass_TimeTrigger = {
//         1, "KovraEntityClass_TimeTrigger", CreateEntity<TimeTrigger>};
//
// and enter it in entity/classes/built_classes.inc as X(KovraEntityClass_TimeTrigger). The game's classes do the same
// in game/objects/built_classes.inc. When two have the same id the console says so at the start.

#include "core/types.h"

#include <new>

namespace Kovra
{
class BaseEntity;
class ClientObject;
class Stream;
struct EntityMessage;

struct EntityClass
{
    u16 mId; // engine classes 1 to 97, game classes from 0x8000
    const char *mName;

    /// Where the game is owned. kNoEntity: a new id. Null without memory.
    BaseEntity *(*mCreate)(EntityId id) = nullptr;

    /// The class's own network form of a message about it. False: the general one.
    bool (*mMessageHook)(u16 messageId, u16 classId) = nullptr;

    // The client half, on every machine; null when it isn't made.
    ClientObject *(*mOnState)(const EntityMessage &message) = nullptr;  // MessageId::ClassState
    ClientObject *(*mOnCreate)(const EntityMessage &message) = nullptr; // MessageId::CreateClient
    ClientObject *(*mCreateWithData)(EntityId id, Stream &stream) = nullptr;
};

/// The usual callbacks, for classes that are constructed from an id.
template <class T>
BaseEntity *CreateEntity(EntityId id)
{
    return new (std::nothrow) T(id);
}
template <class T, class Message>
ClientObject *CreateClientFromMessage(const Message &message)
{
    T *object = new (std::nothrow) T(message.mSecondId);
    if (object)
    {
        object->HandleMessage(message);
    }
    return object;
}
template <class T>
ClientObject *CreateClientWithData(EntityId id, Stream &stream)
{
    T *object = new (std::nothrow) T(id);
    if (object)
    {
        object->Read(stream);
    }
    return object;
}

/// False when the id is taken or none: the first registration stays, which lets the game replace engine classes.
bool RegisterEntityClass(const EntityClass &entityClass);
/// Null when there is none.
const EntityClass *FindEntityClass(u16 classId);

/// Start-up: the game's classes, then the engine's.
void InitEntityClasses();
void ShutdownEntityClassTables();

/// Null for a class that isn't registered or has no entity half, and while the world is being torn down.
[[nodiscard]] BaseEntity *CreateEntityOfClass(u16 classId, EntityId id = 999);
/// The same with its record. Null also when the record is damaged.
[[nodiscard]] BaseEntity *CreateEntityFromStream(u16 classId, EntityId id, Stream &stream);
bool CallEntityClassMessageHook(u16 messageId, u16 classId);

/// Messages that make client halves. True: handled.
bool HandleClassMessage(const EntityMessage &message);

/// Names on the console whose id is taken.
void RegisterEntityClasses(Span<const EntityClass *const> classes);
void RegisterEngineEntityClasses();
void RegisterGameEntityClasses();
}
