#pragma once

// Places that act on what is light: particles, smoke and grass. Each owns a record of effects/world/affectors.h, which
// counts while the entity is active.

#include "effects/world/affectors.h"
#include "entity/core/base_entity.h"

namespace Kovra
{
/// Pushes what comes near.
class ParticleAffector : public BaseEntity
{
public:
    static constexpr u16 kClass = 65;

    explicit ParticleAffector(EntityId id);
    ~ParticleAffector() override;

    /// Null without memory, and once the level's effects have gone.
    SphereAffector *GetSphere() const { return gSphereAffectors.GetPoolItem(mIndex); }

    bool IsSaved() const override { return true; }
    void ReapplyState() override;
    void Activate() override;
    void Deactivate() override;
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

private:
    void TakeSphere();

    i32 mIndex = kNoIndex;
};

/// Makes all air of the level more restless.
class AirAffector : public BaseEntity
{
public:
    static constexpr u16 kClass = 66;

    explicit AirAffector(EntityId id);
    ~AirAffector() override;

    /// Null without memory, and once the level's effects have gone.
    GlobalAffector *GetRecord() const { return gGlobalAffectors.GetPoolItem(mIndex); }

    bool IsSaved() const override { return true; }
    void ReapplyState() override;
    void Activate() override;
    void Deactivate() override;
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

private:
    void TakeRecord();

    i32 mIndex = kNoIndex;
};
}
