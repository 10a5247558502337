#pragma once

// A volume that changes fog, light and sound for players inside. To place one when building level data:
//
//     EffectVolume cellar(id);
//     auto *fog = new FogSet;
//     fog->mFog.mRange = {2, 40};
//     cellar.mZone.AddEnvironmentParameterSet(fog);
//     cellar.mZone.mFullVolume.AddShape(new VolumeBox(bounds));
//     WriteEntityChunk(cellar, 0, file);

#include "entity/core/base_entity.h"
#include "entity/core/client_object.h"
#include "render/environment/environment_sets.h"

namespace Kovra
{
class EffectVolume : public BaseEntity
{
public:
    static constexpr u16 kClass = 87;

    explicit EffectVolume(EntityId id);

    void TransferFields(RecordFields &fields) const override;
    bool IsSaved() const override { return true; }
    void ReplicateState(EntityId player, bool reliable) override;

    EnvironmentEffectSet mZone;
};

class EffectVolumeClient : public ClientObject
{
public:
    explicit EffectVolumeClient(EntityId id);
    ~EffectVolumeClient() override;

    const EnvironmentEffectSet &GetZone() const { return mZone; }

    bool HandleMessage(const EntityMessage &message) override;

private:
    EnvironmentEffectSet mZone;
};
}
