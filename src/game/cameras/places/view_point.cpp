#include "game/cameras/places/view_point.h"

#include "core/streams/primitives.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_class.h"
#include "entity/core/logic_block.h"

namespace Kovra
{
static constinit ClassInstanceTable<ViewPointClient> sViewPoints{8};

const ClassInstanceTable<ViewPointClient> &GetViewPoints()
{
    return sViewPoints;
}

void ViewPoint::Read(Stream &stream)
{
    const i32 version = static_cast<i32>(ReadStreamU32(stream));
    BaseEntity::Read(stream);
    ReadPlace(stream);
    mTracks = version > 0 && ReadStreamU32(stream) != 0;
}

void ViewPoint::Write(Stream &stream) const
{
    WriteStreamU32(stream, 1);
    BaseEntity::Write(stream);
    WritePlace(stream);
    WriteStreamU32(stream, mTracks);
}

ViewPointClient::ViewPointClient(EntityId id) : MarkedPlaceClient(ViewPoint::kClass, id)
{
    sViewPoints.AddClassInstance(*this);
}

ViewPointClient::~ViewPointClient()
{
    sViewPoints.RemoveClassInstance(*this);
}

void ViewPointClient::Read(Stream &stream)
{
    ViewPoint entity(kReaderId);
    entity.Read(stream);
    mOwnState = entity.GetEffectiveState();
    TakePlace(entity);
    mTracks = entity.mTracks;
}

extern const EntityClass DRAVIK2_ENTITYCLASS_VIEWPOINT = {
    .mId = ViewPoint::kClass,
    .mName = "DRAVIK2_ENTITYCLASS_VIEWPOINT",
    .mCreate = CreateEntity<ViewPoint>,
    .mCreateWithData = CreateClientWithData<ViewPointClient>,
};
}
