#pragma once

#include "entity/classes/triggers/trigger_client.h"
#include "entity/core/volume_trigger_base.h"

namespace Kovra
{
/// Triggers when somebody of the chosen kinds is inside its volume.
class VolumeTrigger : public VolumeTriggerBase
{
public:
    static constexpr u16 kClass = 78;
    /// A bit for each kind of whom it looks for, as gLogicHooks.mSelectVolumeEntity knows them. This one is none of
    /// them: each machine watches for characters itself, and fires the links there.
    static constexpr u32 kOnEachMachine = 1 << 10;

    explicit VolumeTrigger(EntityId id) : VolumeTriggerBase(kClass, id) {}

    void ReapplyState() override;
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

    u32 mModes = 2;
    EntityId mTarget = kNoEntity; // for one of the modes; another one takes mFilter

protected:
    EntityId SelectOccupant() override;
    u32 CountOccupants() override;
    bool SkipUpdate() override { return mModes == kOnEachMachine; }
    void WriteClientState(Stream &stream) const override;
};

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
