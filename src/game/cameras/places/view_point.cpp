#include "game/cameras/places/view_point.h"

#include "core/streams/record_fields.h"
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

void ViewPoint::TransferFields(RecordFields &fields) const
{
    const i32 version = fields.Value(1);
    BaseEntity::TransferFields(fields);
    fields(mPosition, mRotation);
    fields.Set(mTracks, version > 0 && fields.Value(u32(mTracks)) != 0);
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
