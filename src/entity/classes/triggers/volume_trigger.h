#pragma once

#include "entity/classes/triggers/trigger_client.h"
#include "entity/core/volume_trigger_base.h"

namespace Kovra
{
/// Triggers when an entity of the chosen kinds is inside its volume.
class VolumeTrigger : public VolumeTriggerBase
{
public:
    static constexpr u16 kClass = 78;

    // Bits of mModes, which select the entities to look for. The lowest mode that finds one decides. Physical objects
    // are found through gLogicHooks.mSelectVolumeEntity.
    static constexpr u32 kNamedEntity = 1 << 0; // mFilter
    static constexpr u32 kAnyPlayer = 1 << 1;
    static constexpr u32 kNotPlayed = 1 << 9;         // characters and objects not controlled by a player
    static constexpr u32 kOnEachMachine = 1 << 10;    // each machine checks its own characters and fires its links
    static constexpr u32 kAllLivingPlayers = 1 << 11; // triggers only if all living players are inside

    explicit VolumeTrigger(EntityId id) : VolumeTriggerBase(kClass, id) {}

    void ReapplyState() override;
    bool HandleMessage(const EntityMessage &message) override;
    void TransferFields(RecordFields &fields) const override;

    u32 mModes = kAnyPlayer;
    EntityId mTarget = kNoEntity; // the vehicle, for the mode that looks for one

protected:
    EntityId SelectOccupant() override;
    u32 CountOccupants() override;
    bool SkipUpdate() override { return mModes == kOnEachMachine; }
    void WriteClientState(Stream &stream) const override;

private:
    bool IsNamedEntityInside() const;
};

/// The trigger's client half. Exists only with kOnEachMachine.
class VolumeTriggerWatcher : public VolumeTriggerClient
{
public:
    explicit VolumeTriggerWatcher(EntityId id) : VolumeTriggerClient(VolumeTrigger::kClass, id) {}

protected:
    void ReadCreationData(Stream &stream) override;
    bool FiresEvents() const override { return (mTriggerFlags & VolumeTriggerBase::HasClient) != 0; }
    bool IsOccupied() const override;

private:
    u32 mModes = 0;
};
}
