#include "entity/classes/objectives/objective_marker.h"

#include "core/streams/maths_io.h"
#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_lists.h"
#include "entity/core/entity_sync.h"
#include "entity/messages/creation_data.h"
#include "entity/messages/message_router.h"

#include <algorithm>
#include <utility>

namespace Kovra
{
static constinit ClassInstanceTable<ObjectiveMarker> sMarkers{64};
static constinit ClassInstanceTable<ObjectiveMarkerClient> sClients{64};

const ClassInstanceTable<ObjectiveMarker> &GetObjectiveMarkers()
{
    return sMarkers;
}

const ClassInstanceTable<ObjectiveMarkerClient> &GetObjectiveMarkerClients()
{
    return sClients;
}

ObjectiveMarker::ObjectiveMarker(EntityId id) : BaseEntity(kClass, id)
{
    sMarkers.AddClassInstance(*this);
    SetUpdateListExcluded(true);
    RemoveFromSyncTable(*this);
}

ObjectiveMarker::~ObjectiveMarker()
{
    sMarkers.RemoveClassInstance(*this);
}

bool ObjectiveMarker::GetPosition(Vector3 &outPosition) const
{
    outPosition = mPosition;
    return true;
}

bool ObjectiveMarker::HandleMessage(const EntityMessage &message)
{
    if (message.mId != MessageId::FollowEntity)
    {
        return BaseEntity::HandleMessage(message);
    }
    constexpr u16 kPhysicalObject = 2;
    const auto *object = message.GetPayload<WordPayload>();
    if (!object)
    {
        return true;
    }
    const BaseEntity *entity = FindEntity(object->mValue);
    if (entity && entity->IsKindOf(kPhysicalObject))
    {
        mFollowed = object->mValue;
    }
    RepostEntityMessage(message, ToClientObjects, GetId(), Reliability::Yes);
    return true;
}

void ObjectiveMarker::ReplicateState(EntityId player, bool reliable)
{
    MemoryStream &stream = GetScratchStream();
    WriteStreamVector3(stream, mPosition);
    WriteStreamU32(stream, mFollowed);
    WriteStreamU32(stream, mKind);
    WriteStreamBool(stream, mHasVolume);
    if (mHasVolume)
    {
        WriteRecord(stream, mVolume);
    }
    WriteStreamU32(stream, mNumber);
    SendCreationData(*this, stream, player, reliable);
}

static void ReadMarkerNumber(Stream &stream, u32 &number)
{
    number = static_cast<u32>(std::max(ReadStreamI32(stream), 0));
}

void ObjectiveMarker::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(2u);
    if (version > 2)
    {
        return;
    }
    BaseEntity::TransferFields(fields);
    fields(mPosition, mFollowed, mKind);
    fields.If(version == 2, mHasVolume);
    fields.If(version >= 1, mVolume);
    fields.Set(mHasVolume, version == 1 ? !mVolume.GetShapes().IsEmpty() : mHasVolume);
    if (fields.Value(1u) == 1)
    {
        fields.With(ReadMarkerNumber, WriteStreamU32, mNumber);
    }
}

// On each machine

ObjectiveMarkerClient::ObjectiveMarkerClient(EntityId id) : PlacedClientObject(ObjectiveMarker::kClass, id)
{
    SetHiddenBit0(true); // the HUD draws it
    sClients.AddClassInstance(*this);
}

ObjectiveMarkerClient::~ObjectiveMarkerClient()
{
    sClients.RemoveClassInstance(*this);
}

void ObjectiveMarkerClient::Follow(EntityId object)
{
    mFollowed = object;
    object != kNoEntity ? JoinClientUpdateList() : LeaveClientUpdateList();
}

bool ObjectiveMarkerClient::HandleMessage(const EntityMessage &message)
{
    if (message.mId == MessageId::FollowEntity)
    {
        const auto *object = message.GetPayload<WordPayload>();
        if (object && FindPlacedObject(object->mValue))
        {
            Follow(object->mValue);
        }
        return true;
    }
    if (message.mId != MessageId::CreateClient)
    {
        return PlacedClientObject::HandleMessage(message);
    }
    MemoryStream stream(message.mPayload, message.mPayloadSize);
    const Vector3 position = ReadVector3(stream);
    const EntityId followed = ReadStreamU32(stream);
    const u32 kind = ReadStreamU32(stream);
    const bool hasVolume = ReadStreamBool(stream);
    VolumeShapeSet volume;
    if (hasVolume)
    {
        ReadRecord(stream, volume);
    }
    u32 number;
    ReadMarkerNumber(stream, number);
    if (stream.HasFailed())
    {
        return true;
    }
    SetTransform(position, {});
    Follow(followed);
    mKind = kind;
    mHasVolume = hasVolume;
    mVolume = std::move(volume);
    mNumber = number;
    Update(); // else it would point at the world's middle for a frame
    return true;
}

void ObjectiveMarkerClient::Update()
{
    if (const PlacedClientObject *object = FindPlacedObject(mFollowed))
    {
        SetTransform(object->GetPosition(), {});
    }
}

extern const EntityClass KovraEntityClass_ObjectiveMarker = {.mId = ObjectiveMarker::kClass,
                                                             .mName = "KovraEntityClass_ObjectiveMarker",
                                                             .mCreate = CreateEntity<ObjectiveMarker>,
                                                             .mOnCreate =
                                                                 CreateClientFromMessage<ObjectiveMarkerClient>};
}
