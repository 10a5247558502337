#pragma once

#include "entity/core/client_object.h"
#include "entity/core/logic_block.h"

namespace Kovra
{
/// Switches a phonon of the level (audio/space/phonons.h) on every machine: Activate starts it, Deactivate ends it,
/// Trigger plays it once.
class SoundController final : public LogicBlock
{
public:
    static constexpr u16 kClass = 14;

    explicit SoundController(EntityId id);

    bool HasClientClass() const override { return true; }
    /// Its client half begins as the level has it, on or off, and hears the rest by its creation data.
    bool IsToldWhenInactive() const override { return true; }
    bool HandleMessage(const EntityMessage &message) override;
    void ReplicateState(EntityId player, bool reliable) override;
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

    u32 mPhonon = kNoEntity; // its GUID

protected:
    void OnDestroy() override;

private:
    bool mWasSwitched = false; // or it is as the level's data have it, which all machines know
};

/// On each machine, also while the entity is asleep.
class SoundControllerClient final : public ClientObject
{
public:
    explicit SoundControllerClient(EntityId id) : ClientObject(SoundController::kClass, id) {}

    bool HandleMessage(const EntityMessage &message) override;
    /// Of the level: what the entity half has.
    void Read(Stream &stream);
    u32 GetPhonon() const { return mPhonon; }

private:
    u32 mPhonon = kNoEntity;
};
}
