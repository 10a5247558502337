#pragma once

#include "ai/squads/squad.h"

namespace Kovra
{
class Turret;

/// The squads of levels. They tell level logic how alarmed they are, send somebody to a gun that can reach an enemy,
/// and somebody else to a member who lies and can get up again, and keep in mind for a while what their members have
/// noted.
class InfantrySquad final : public Squad
{
public:
    static constexpr u16 kClass = 0x8010;
    /// Each is told once, until all are calm.
    enum Event : u16
    {
        EventSearches = 10011,
        EventSuspects = 10012,
        EventFights = 10013,
        EventIsCalm = 10014,
    };

    explicit InfantrySquad(EntityId id) : Squad(kClass, id) {}

    /// Below 0.1 it leaves guns alone that nobody has ordered it to man.
    void SetTurretWeight(f32 weight) { mTurretWeight = weight; }
    /// Somebody or something that one of them has dealt with. Again: it stays as it is.
    void NoteEntity(EntityId entity);
    bool IsInSquadEntityList(EntityId entity) const;

    bool IsKindOf(u16 classId) const override { return classId == kClass || Squad::IsKindOf(classId); }
    bool HandleMessage(const EntityMessage &message) override;
    void ApplyBlueprint(const Blueprint &blueprint) override;
    void Update() override;
    void Shutdown() override;
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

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
    /// What it has told of its members' mood. Bytes of the record.
    struct Told
    {
        bool mAllCalm = true;
        bool mSuspicion = false, mFight = false, mSearch = false;
    };

    void AssignSquadTargets() override;
    void TellMood();
    /// The first who lies and waits. Nobody comes for him yet.
    void FindWhoNeedsHelp();
    void SendHelp();
    void UpdateTurrets();
    void UpdateGunners();
    void ChooseTurret();
    void SendToTurret(const Turret &turret);
    /// Somebody whom the gun can reach, or kNoEntity.
    EntityId FindTargetFor(const Turret &turret) const;
    TurretLink *FindSquadTurretLink(EntityId turret);

    Told mTold;
    DynamicArray<Noted> mNoted; // the oldest first
    f32 mNotedMemory = 20;      // seconds
    EntityId mToHelp = kNoEntity;
    DynamicArray<EntityId> mGivenUp; // lie too, but nobody could come for them
    DynamicArray<TurretLink> mTurretLinks;
    EntityId mTurretToMan = kNoEntity, mOrderedTurret = kNoEntity;
    f32 mTurretWeight = 1, mOtherTurretWeight = 1; // below 0.1: guns are left alone
};
}
