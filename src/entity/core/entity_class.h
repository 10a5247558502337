#pragma once

// Every kind of entity has a class id, and callbacks that create its objects. To add one, write its record
//
//     extern const EntityClass KovraEntityClass_TimeTrigger = {
//         1, "KovraEntityClass_TimeTrigger", CreateEntity<TimeTrigger>};
//
// and enter it in entity/classes/built_classes.inc as X(KovraEntityClass_TimeTrigger). The game's classes do the same
// in game/objects/built_classes.inc. If two classes have the same id, the console reports it at start-up.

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

    /// Creates the entity half, on the host only. kNoEntity allocates a new id. Returns null if out of memory.
    BaseEntity *(*mCreate)(EntityId id) = nullptr;

    /// Handles the class's own network form of a message. Returns false to use the general form.
    bool (*mMessageHook)(u16 messageId, u16 classId) = nullptr;

    // Create the client half, on every machine. Null if the class has none that is created this way.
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

/// Returns false if the id is invalid or taken. The first registration stays, which lets the game replace engine
/// classes.
bool RegisterEntityClass(const EntityClass &entityClass);
/// Returns null if there is none.
const EntityClass *FindEntityClass(u16 classId);

/// Called at start-up. Registers the game's classes, then the engine's.
void InitEntityClasses();
void ShutdownEntityClassTables();

/// Returns null if the class isn't registered or has no entity half, and while the world is being torn down.
[[nodiscard]] BaseEntity *CreateEntityOfClass(u16 classId, EntityId id = 999);
/// Also reads the entity's record. Returns null if that is damaged, too.
[[nodiscard]] BaseEntity *CreateEntityFromStream(u16 classId, EntityId id, Stream &stream);
bool CallEntityClassMessageHook(u16 messageId, u16 classId);

/// Handles messages that create client halves. Returns false if the message was not handled.
bool HandleClassMessage(const EntityMessage &message);

/// Registers classes. Those whose id is taken are reported on the console.
void RegisterEntityClasses(Span<const EntityClass *const> classes);
void RegisterEngineEntityClasses();
void RegisterGameEntityClasses();
}
