#pragma once

#include "entity/core/client_object.h"
#include "entity/core/logic_block.h"

namespace Kovra
{
/// Switches a phonon of the level (audio/space/phonons.h) on every machine: Activate starts it, Deactivate stops it,
/// Trigger plays it once.
class SoundController final : public LogicBlock
{
public:
    static constexpr u16 kClass = 14;

    explicit SoundController(EntityId id);

    bool HasClientClass() const override { return true; }
    /// The client half starts with the state from level data, on or off, and learns of changes through its creation
    /// data.
    bool IsToldWhenInactive() const override { return true; }
    bool HandleMessage(const EntityMessage &message) override;
    void ReplicateState(EntityId player, bool reliable) override;
    void TransferFields(RecordFields &fields) const override;

    u32 mPhonon = kNoEntity; // its GUID

protected:
    void OnDestroy() override;

private:
    bool mWasSwitched = false; // otherwise it still has the state from level data, which all machines know
};

/// Exists on each machine, even while the entity is inactive.
class SoundControllerClient final : public ClientObject
{
public:
    explicit SoundControllerClient(EntityId id) : ClientObject(SoundController::kClass, id) {}

    bool HandleMessage(const EntityMessage &message) override;
    /// Reads the same level record as the entity half.
    void Read(Stream &stream);
    u32 GetPhonon() const { return mPhonon; }

private:
    u32 mPhonon = kNoEntity;
};
}
