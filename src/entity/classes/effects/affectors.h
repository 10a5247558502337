#pragma once

// Entities that affect particles, smoke and grass. Each owns a record of effects/world/affectors.h, which takes effect
// while the entity is active.

#include "effects/world/affectors.h"
#include "entity/core/base_entity.h"

namespace Kovra
{
/// Owns a record of `Pool`.
template <class Record, IndexPool<Record> &Pool>
class RecordAffector : public BaseEntity
{
public:
    ~RecordAffector() override { Pool.FreePoolIndex(mIndex); }

    /// Returns null if out of memory, and after the level's effects are released.
    Record *GetRecord() const { return Pool.GetPoolItem(mIndex); }

    bool IsSaved() const override { return true; }

    void ReapplyState() override
    {
        BaseEntity::ReapplyState();
        SetRecordActive(IsActive());
    }

    void Activate() override
    {
        BaseEntity::Activate();
        SetRecordActive(true);
    }

    void Deactivate() override
    {
        BaseEntity::Deactivate();
        SetRecordActive(false);
    }

protected:
    RecordAffector(u16 classId, EntityId id) : BaseEntity(classId, id)
    {
        SetUpdateListExcluded(true);
        RemoveFromSyncTable(*this);
        TakeRecord();
    }

    /// Replaces the record by a new one with default values.
    void TakeRecord()
    {
        Pool.FreePoolIndex(mIndex);
        mIndex = Pool.AcquirePoolIndex();
    }

private:
    void SetRecordActive(bool isActive)
    {
        if (Record *record = GetRecord())
        {
            record->mIsActive = isActive;
        }
    }

    i32 mIndex = kNoIndex;
};

/// Pushes particles that come near.
class ParticleAffector : public RecordAffector<SphereAffector, gSphereAffectors>
{
public:
    static constexpr u16 kClass = 65;

    explicit ParticleAffector(EntityId id) : RecordAffector(kClass, id) {}

    void TransferFields(RecordFields &fields) const override;
};

/// Increases the air turbulence in the whole level.
class AirAffector : public RecordAffector<GlobalAffector, gGlobalAffectors>
{
public:
    static constexpr u16 kClass = 66;

    explicit AirAffector(EntityId id) : RecordAffector(kClass, id) {}

    void TransferFields(RecordFields &fields) const override;
};
}
