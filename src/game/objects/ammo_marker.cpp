#include "game/objects/ammo_marker.h"

#include "core/streams/maths_io.h"
#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_class.h"
#include "entity/messages/creation_data.h"
#include "entity/messages/entity_message.h"

namespace Kovra
{
static constinit ClassInstanceTable<AmmoMarkerClient> sMarkers{16};

const ClassInstanceTable<AmmoMarkerClient> &GetAmmoMarkers()
{
    return sMarkers;
}

AmmoMarker::AmmoMarker(EntityId id) : BaseEntity(kClass, id)
{
    SetUpdateListExcluded(true);
    RemoveFromSyncTable(*this);
}

bool AmmoMarker::GetPosition(Vector3 &outPosition) const
{
    outPosition = mPosition;
    return true;
}

void AmmoMarker::ReplicateState(EntityId player, bool reliable)
{
    MemoryStream &data = GetScratchStream();
    WriteStreamVector3(data, mPosition);
    SendCreationData(*this, data, player, reliable);
}

void AmmoMarker::TransferFields(RecordFields &fields) const
{
    if (fields.Value(0u) == 0)
    {
        BaseEntity::TransferFields(fields);
        fields(mPosition);
    }
}

AmmoMarkerClient::AmmoMarkerClient(EntityId id) : PlacedClientObject(AmmoMarker::kClass, id)
{
    SetHiddenBit0(true);
    sMarkers.AddClassInstance(*this);
}

AmmoMarkerClient::~AmmoMarkerClient()
{
    sMarkers.RemoveClassInstance(*this);
}

bool AmmoMarkerClient::HandleMessage(const EntityMessage &message)
{
    if (message.mId != MessageId::CreateClient)
    {
        return PlacedClientObject::HandleMessage(message);
    }
    MemoryStream stream(message.mPayload, message.mPayloadSize);
    if (const Vector3 position = ReadVector3(stream); !stream.HasFailed())
    {
        SetTransform(position, {});
    }
    return true;
}

extern const EntityClass DRAVIK2_ENTITYCLASS_AMMOMARKER = {
    .mId = AmmoMarker::kClass,
    .mName = "DRAVIK2_ENTITYCLASS_AMMOMARKER",
    .mCreate = CreateEntity<AmmoMarker>,
    .mOnCreate = CreateClientFromMessage<AmmoMarkerClient, EntityMessage>,
};
}
