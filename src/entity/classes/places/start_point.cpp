#include "entity/classes/places/start_point.h"

#include "core/streams/record_fields.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_class.h"
#include "entity/core/logic_block.h"

namespace Kovra
{
static constinit ClassInstanceTable<StartPointClient> sStartPoints{8};

const ClassInstanceTable<StartPointClient> &GetStartPoints()
{
    return sStartPoints;
}

void StartPoint::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(2u);
    if (version >= 1)
    {
        BaseEntity::TransferFields(fields);
    }
    if (version > 2)
    {
        return;
    }
    fields(mPosition, mRotation);
    if (version < 2 && fields.Value(0u) != 0)
    {
        fields.Set(mOwnState, mOwnState | Enabled);
        fields.Set(mStateApplied, false);
    }
}

StartPointClient::StartPointClient(EntityId id) : MarkedPlaceClient(StartPoint::kClass, id)
{
    sStartPoints.AddClassInstance(*this);
}

StartPointClient::~StartPointClient()
{
    sStartPoints.RemoveClassInstance(*this);
}

void StartPointClient::Read(Stream &stream)
{
    StartPoint entity(kReaderId);
    entity.Read(stream);
    TakePlace(entity);
}

extern const EntityClass KovraEntityClass_StartPoint = {
    .mId = StartPoint::kClass,
    .mName = "KovraEntityClass_StartPoint",
    .mCreate = CreateEntity<StartPoint>,
    .mCreateWithData = CreateClientWithData<StartPointClient>,
};
}
