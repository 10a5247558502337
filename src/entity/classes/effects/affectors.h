#pragma once

// Places that act on what is light: particles, smoke and grass. Each owns a record of effects/world/affectors.h, which
// counts while the entity is active.

#include "effects/world/affectors.h"
#include "entity/core/base_entity.h"

namespace Kovra
{
/// Owns a record of that pool.
template <class Record, IndexPool<Record> &Pool>
class RecordAffector : public BaseEntity
{
public:
    ~RecordAffector() override { Pool.FreePoolIndex(mIndex); }

    /// Null without memory, and once the level's effects have gone.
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

    /// A new one with the values of its beginning.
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

/// Pushes what comes near.
class ParticleAffector : public RecordAffector<SphereAffector, gSphereAffectors>
{
public:
    static constexpr u16 kClass = 65;

    explicit ParticleAffector(EntityId id) : RecordAffector(kClass, id) {}

    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;
};

/// Makes all air of the level more restless.
class AirAffector : public RecordAffector<GlobalAffector, gGlobalAffectors>
{
public:
    static constexpr u16 kClass = 66;

    explicit AirAffector(EntityId id) : RecordAffector(kClass, id) {}

    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;
};
}
