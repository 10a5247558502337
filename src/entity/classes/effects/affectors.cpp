/*
 * Saves and loads the two affector entities together with the pool records they own. The same
 * calls serve both directions, so their order is the stream's format and must not change without a
 * new version.
 */
#include "entity/classes/effects/affectors.h"

#include "core/streams/record_fields.h"
#include "entity/core/entity_class.h"

namespace Kovra
{
static constexpr u32 kNewestVersion = 2;

void ParticleAffector::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(kNewestVersion);
    if (version > kNewestVersion)
    {
        return;
    }
    if (version > 1)
    {
        BaseEntity::TransferFields(fields);
    }
    if (fields.IsReading())
    {
        // A fresh record comes first, so fields that an older stream lacks keep their defaults.
        fields.Edit(*this).TakeRecord();
    }
    // If the pool gave no record, the fields pass through this one, which keeps the stream in
    // step.
    SphereAffector none;
    const SphereAffector &sphere = GetRecord() ? *GetRecord() : none;
    if (fields.Value(1u) <= 1)
    {
        fields(sphere.mCentre, sphere.mRadius, sphere.mStrength);
        // The flag takes a whole u32, of which the lowest bit counts.
        fields.Set(sphere.mIsActive, fields.Value(u32(sphere.mIsActive)) & 1);
    }
}

void AirAffector::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(kNewestVersion);
    if (version > 1)
    {
        BaseEntity::TransferFields(fields);
    }
    if (version > kNewestVersion)
    {
        return;
    }
    if (fields.IsReading())
    {
        fields.Edit(*this).TakeRecord();
    }
    GlobalAffector none;
    const GlobalAffector &record = GetRecord() ? *GetRecord() : none;
    const u32 recordVersion = fields.Value(2u);
    fields(record.mValue);
    fields.Set(record.mIsActive, fields.Value(u32(record.mIsActive)) & 1);
    // Older records have no rate and keep the default of 1.
    fields.If(recordVersion >= 2, record.mRate);
}

extern const EntityClass KovraEntityClass_Affector = {
    ParticleAffector::kClass, "KovraEntityClass_Affector", CreateEntity<ParticleAffector>};

extern const EntityClass KovraEntityClass_Affector_Wind = {
    AirAffector::kClass, "KovraEntityClass_Affector_Wind", CreateEntity<AirAffector>};
}
