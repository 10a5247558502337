#include "game/objects/markup_volume.h"

#include "core/streams/record_fields.h"
#include "entity/core/entity_class.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
static constinit ClassInstanceTable<MarkupVolume> sVolumes{16};

MarkupVolume::MarkupVolume(EntityId id) : BaseEntity(kClass, id)
{
    sVolumes.AddClassInstance(*this);
}

MarkupVolume::~MarkupVolume()
{
    sVolumes.RemoveClassInstance(*this);
}

/// Reads the switches from the blueprint. Without one they keep their values.
void MarkupVolume::ReadSwitches()
{
    const Blueprint *blueprint = FindObjectBlueprint(*this);
    const auto read = [blueprint](bool &value, NameHash name)
    { value = blueprint ? GetBlueprintBool(blueprint, name, false) : value; };
    read(mForbidsLastStand, 0x18321BFD);
    read(mHidesCharacters, MarkupVolume::kHidesCharacters);
    constexpr NameHash kOthers[] = {0x669587BA, 0xAD4C88DC, 0x345097F6, 0x50490442};
    for (u32 i = 0; i < 4; ++i)
    {
        read(mOthers[i], kOthers[i]);
    }
}

void MarkupVolume::ReapplyState()
{
    BaseEntity::ReapplyState();
    ReadSwitches();
}

void MarkupVolume::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(2u);
    BaseEntity::TransferFields(fields);
    fields.If(version == 2, mPoint, mValue, mShapes);
    if (fields.IsReading())
    {
        fields.Edit(*this).ReadSwitches();
    }
}

MarkupVolume *FindMarkupVolumeAt(const Vector3 &position, EntityId hint)
{
    MarkupVolume *volume = sVolumes.FindClassInstance(hint);
    if (volume && volume->mShapes.ContainsPoint(position))
    {
        return volume;
    }
    for (MarkupVolume *other : sVolumes)
    {
        if (other->mShapes.ContainsPoint(position))
        {
            return other;
        }
    }
    return nullptr;
}

extern const EntityClass DRAVIK2_ENTITYCLASS_MARKUPVOLUME = {
    .mId = MarkupVolume::kClass,
    .mName = "DRAVIK2_ENTITYCLASS_MARKUPVOLUME",
    .mCreate = CreateEntity<MarkupVolume>,
};
}
