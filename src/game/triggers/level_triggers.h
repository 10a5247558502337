#pragma once

// Triggers that depend on the game itself: its mode, the number of players, and whether all of them have arrived.

#include "entity/classes/triggers/trigger_client.h"
#include "entity/core/volume_trigger_base.h"

namespace Kovra
{
template <class T>
class ClassInstanceTable;

/// Checks once each time it is enabled, and triggers if all its conditions hold.
class StateTrigger : public TriggerBase
{
public:
    static constexpr u16 kClass = 0x8019;

    enum Condition : u32
    {
        InCampaign = 0x1,
        InCoop = 0x2,
        InSharedCampaign = 0x4,
        InSeparateCoop = 0x8,
        OfOtherContent = 0x10, // not in any game yet
        // Easy, medium and hard: for the rules, the enemies and the player.
        FirstRules = 0x20,
        FirstAiRules = 0x100,
        FirstActorRules = 0x800,
        WithBulletDrop = 0x4000,
        InAdversarial = 0x8000,
        InDomination = 0x20000,
    };

    explicit StateTrigger(EntityId id) : TriggerBase(kClass, id) {}

    void TransferFields(RecordFields &fields) const override;

    u32 mConditions = 0;

protected:
    bool ShouldTrigger() override;
};

/// Fires an event that tells the number of players.
class PlayerCountTrigger : public TriggerBase
{
public:
    static constexpr u16 kClass = 0x8024;

    enum Event : u16
    {
        EventOnePlayer = 10021, // followed by those for two to four players
    };

    explicit PlayerCountTrigger(EntityId id) : TriggerBase(kClass, id) {}

    void TransferFields(RecordFields &fields) const override;

protected:
    bool ShouldTrigger() override { return false; }
    void OnTrigger() override;
};

/// Triggers once, when the characters of all players are inside.
class Airlock : public VolumeTriggerBase
{
public:
    static constexpr u16 kClass = 0x8021;

    explicit Airlock(EntityId id);

    void TransferFields(RecordFields &fields) const override;

    Vector3 mDirection{0, 0, 1}; // points outwards, on the side that stays closed until then
    bool mIsSealed = false;      // nobody can enter
    bool mIsUsed = false;

protected:
    bool ShouldTrigger() override;
    EntityId SelectOccupant() override;
    void OnTrigger() override;
    void OnUntrigger() override;
    void WriteClientState(Stream &stream) const override;
};

/// Client half, which blocks the players' movement.
class AirlockClient : public VolumeTriggerClient
{
public:
    explicit AirlockClient(EntityId id);
    ~AirlockClient() override;

    const Vector3 &GetDirection() const { return mDirection; }
    bool IsSealed() const { return mIsSealed; }
    /// Returns true once all players have arrived: the way back is then closed.
    bool IsUsed() const { return mIsUsed; }

protected:
    void ReadCreationData(Stream &stream) override;
    void OnTriggered() override;
    void OnUntriggered() override;
    bool ShouldTrigger() override { return false; }
    bool ShouldUntrigger() override { return false; }

private:
    Vector3 mDirection{0, 0, 1};
    bool mIsSealed = false, mIsUsed = false;
};

const ClassInstanceTable<AirlockClient> &GetAirlockClients();
}
