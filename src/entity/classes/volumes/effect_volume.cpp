#include "entity/classes/volumes/effect_volume.h"

#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_sync.h"
#include "entity/messages/creation_data.h"
#include "entity/messages/message_router.h"
#include "render/environment/environment_zones.h"

namespace Kovra
{
static constexpr u32 kNewestVersion = 1;

static constinit ClassInstanceTable<EffectVolumeClient> sClients{64};

EffectVolume::EffectVolume(EntityId id) : BaseEntity(kClass, id)
{
    SetUpdateListExcluded(true);
    RemoveFromSyncTable(*this);
}

void EffectVolume::TransferFields(RecordFields &fields) const
{
    if (fields.Value(kNewestVersion) <= kNewestVersion)
    {
        BaseEntity::TransferFields(fields);
        fields(mZone);
    }
}

void EffectVolume::ReplicateState(EntityId player, bool reliable)
{
    MemoryStream &data = GetScratchStream();
    WriteRecord(data, mZone);
    SendCreationData(*this, data, player, reliable);
}

static void VisitZonesAt(const Vector3 &place, void (*visit)(EntityId id, const EnvironmentEffectSet &zone))
{
    for (const EffectVolumeClient *client : sClients)
    {
        const EnvironmentEffectSet &zone = client->GetZone();
        if (IsEntityLive(*client) && (zone.mFullVolume.ContainsPoint(place) || zone.mBlendVolume.ContainsPoint(place)))
        {
            visit(client->GetId(), zone);
        }
    }
}

static const EnvironmentEffectSet *FindZone(EntityId id, bool &outIsLive)
{
    const EffectVolumeClient *client = sClients.FindClassInstance(id);
    outIsLive = client && IsEntityLive(*client);
    return client ? &client->GetZone() : nullptr;
}

EffectVolumeClient::EffectVolumeClient(EntityId id) : ClientObject(EffectVolume::kClass, id)
{
    SetEnvironmentZoneSource({VisitZonesAt, FindZone});
    sClients.AddClassInstance(*this);
}

EffectVolumeClient::~EffectVolumeClient()
{
    LeaveEnvironmentZone(GetId(), mZone);
    sClients.RemoveClassInstance(*this);
}

bool EffectVolumeClient::HandleMessage(const EntityMessage &message)
{
    if (message.mId != MessageId::CreateClient)
    {
        return ClientObject::HandleMessage(message);
    }
    MemoryStream stream(message.mPayload, message.mPayloadSize);
    ReadRecord(stream, mZone);
    if (stream.HasFailed())
    {
        mZone.ClearEnvironmentParameterSets();
    }
    return true;
}

extern const EntityClass KovraEntityClass_EffectVolume = {
    .mId = EffectVolume::kClass,
    .mName = "KovraEntityClass_EffectVolume",
    .mCreate = CreateEntity<EffectVolume>,
    .mOnCreate = CreateClientFromMessage<EffectVolumeClient, EntityMessage>,
};
}
