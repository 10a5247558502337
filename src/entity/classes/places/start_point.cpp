#include "entity/classes/places/start_point.h"

#include "core/streams/primitives.h"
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

void StartPoint::Read(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    if (version >= 1)
    {
        BaseEntity::Read(stream);
    }
    if (version > 2)
    {
        return;
    }
    ReadPlace(stream);
    if (version < 2 && ReadStreamU32(stream) != 0)
    {
        mOwnState |= Enabled;
        mStateApplied = false;
    }
}

void StartPoint::Write(Stream &stream) const
{
    WriteStreamU32(stream, 2);
    BaseEntity::Write(stream);
    WritePlace(stream);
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
