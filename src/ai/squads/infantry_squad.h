#pragma once

#include "ai/squads/squad.h"

namespace Kovra
{
class Turret;

/// The squads of levels. They tell level logic how alarmed they are, and send one member to a gun that can reach an
/// enemy and another to a downed member who can get up again. For a while they remember what their members have noted.
class InfantrySquad final : public Squad
{
public:
    static constexpr u16 kClass = 0x8010;
    /// Each is sent once, until all members are calm.
    enum Event : u16
    {
        EventSearches = 10011,
        EventSuspects = 10012,
        EventFights = 10013,
        EventIsCalm = 10014,
    };

    explicit InfantrySquad(EntityId id) : Squad(kClass, id) {}

    /// Below 0.1 it only mans guns that it is ordered to man.
    void SetTurretWeight(f32 weight) { mTurretWeight = weight; }
    /// Remembers an entity that a member has dealt with. Does nothing if it is known already.
    void NoteEntity(EntityId entity);
    bool IsInSquadEntityList(EntityId entity) const;

    bool IsKindOf(u16 classId) const override { return classId == kClass || Squad::IsKindOf(classId); }
    bool HandleMessage(const EntityMessage &message) override;
    void ApplyBlueprint(const Blueprint &blueprint) override;
    void Update() override;
    void Shutdown() override;
    void TransferFields(RecordFields &fields) const override;

private:
    struct Noted
    {
        EntityId mEntity = kNoEntity;
        f32 mTime = 0; // game time
    };
    struct TurretLink
    {
        EntityId mTurret = kNoEntity;
        EntityId mMember = kNoEntity, mPrevious = kNoEntity;
    };
    /// The mood of its members, as last told to level logic. Stored as bytes.
    struct Told
    {
        bool mAllCalm = true;
        bool mSuspicion = false, mFight = false, mSearch = false;
    };

    void AssignSquadTargets() override;
    void TellMood();
    /// Finds the first downed member who waits for help while nobody comes for him.
    void FindWhoNeedsHelp();
    void SendHelp();
    void UpdateTurrets();
    void UpdateGunners();
    void ChooseTurret();
    void SendToTurret(const Turret &turret);
    /// Returns an enemy whom the gun can reach, or kNoEntity.
    EntityId FindTargetFor(const Turret &turret) const;
    TurretLink *FindSquadTurretLink(EntityId turret);

    Told mTold;
    DynamicArray<Noted> mNoted; // the oldest first
    f32 mNotedMemory = 20;      // seconds
    EntityId mToHelp = kNoEntity;
    DynamicArray<EntityId> mGivenUp; // downed members whom nobody could reach
    DynamicArray<TurretLink> mTurretLinks;
    EntityId mTurretToMan = kNoEntity, mOrderedTurret = kNoEntity;
    f32 mTurretWeight = 1, mOtherTurretWeight = 1; // below 0.1: guns are left alone
};
}
