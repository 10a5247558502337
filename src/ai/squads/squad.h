#pragma once

// Characters of one team who fight together. What one of them sees the others know after a while, and whom each of them
// deals with is decided for all at once: that they spread over their targets, and that only a few go ahead while the
// rest fires. Trees read what a squad wants of somebody on his blackboard: role, target and where that is.
//
//     Squad -> InfantrySquad    what levels have
//
// On the host, main thread.

#include "ai/perception/squad_reports.h"
#include "core/containers/dynamic_array.h"
#include "entity/core/base_entity.h"
#include "entity/core/class_instance_table.h"
#include "game/characters/property_names.h"

namespace Kovra
{
class Actor;
class CharacterAiController;

/// What somebody does for his squad. Stored numbers, in trees too.
enum class SquadRole : u32
{
    Front = 0,   // the nearest to the target
    Support = 1, // the rest
    Away = 2,    // helps somebody up, or mans a gun
    Open = 3,    // to be given
    Rear = 4,    // the farthest from the target
};
inline constexpr NameHash kSquadRoleType = PropertyType::kSquadRole;

inline constexpr NameHash kDeadTeam = 0xABAAAD87;   // one of the four that have a squad by themselves
inline constexpr NameHash kTakesTurns = 0x7C6D93A9; // of a member's blueprint: the next goes when he is done

struct SquadMember
{
    EntityId mEntity = kNoEntity;
    EntityId mTarget = kNoEntity;
    f32 mUsesStoredPlace = 1e30f; // not 0: the place below is where his target is
    f32 mTime = 1e30f;            // for records
    Vector3 mTargetPlace;
    i32 mValue = -1; // for level logic

    // As he is in this frame.
    bool mIsThere = false;
    Vector3 mPosition;
    SquadRole mRole = SquadRole::Open;
    bool mWantsRole = false; // he has come to an end with his one
    bool mPrefersTarget = false;
};

struct SquadTarget : SquadReport
{
    bool mHasExpired = false;
};

class Squad : public BaseEntity
{
public:
    Squad(u16 classId, EntityId id);
    ~Squad() override;

    NameHash GetTeam() const { return mTeam; }
    void SetTeam(NameHash team) { mTeam = team; }
    /// Everybody of the team without a squad is in this one, and it is found by the team. Before ReapplyState.
    void MakeTeamSquad();
    bool IsOfWholeTeam() const { return mIsTeamSquad; }
    bool IsEligibleMember(EntityId character) const;
    void AddMember(EntityId character);
    void RemoveMember(EntityId character);
    void ShareSquadSighting(const PerceptionRecord &record, EntityId reporter);
    void ForgetTarget(EntityId target);
    /// How many go to the front and stay in the rear. ~0: all of them.
    void SetRoleLimits(u32 front, u32 rear);
    // One grenade at a time.
    bool MayThrow() const { return mCountdown <= 0; }
    void RestFromThrowing();
    /// Whether its members may forget whom they saw.
    bool ForgetsPercepts() const { return !(mUsesAlternative ? mOtherKeepsTargets : mKeepsTargets); }

    // Null when there is none.
    SquadMember *FindSquadMember(EntityId character);
    SquadTarget *FindSquadTarget(EntityId target);
    Span<const SquadMember> GetMembers() const { return mMembers; }
    Span<const SquadTarget> GetTargets() const { return mTargets; }
    const Vector3 &GetCentre() const { return mCentre; }

    bool MirrorsStateToClient() const override { return false; }
    bool IsSaved() const override { return true; }
    bool HandleMessage(const EntityMessage &message) override;
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    bool SetProperty(NameHash key, const TypedValue &value) override;
    bool GetPosition(Vector3 &outPosition) const override;
    void Update() override;
    void Shutdown() override;
    void ReapplyState() override;
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

protected:
    /// Who deals with whom, and who goes ahead.
    virtual void AssignSquadTargets();
    void RefreshMembers();
    /// On his blackboard.
    void TellMember(const SquadMember &member);

    DynamicArray<SquadMember> mMembers;
    DynamicArray<SquadTarget> mTargets;
    Vector3 mCentre;
    bool mMustAssign = false;
    bool mUsesAlternative = false;

private:
    u32 GetFrontLimit() const { return mUsesAlternative ? mOtherFrontLimit : mSettings[0]; }
    u32 GetRearLimit() const { return mUsesAlternative ? mOtherRearLimit : mSettings[4]; }
    u32 CountLiveMembers() const;
    void PassToMembers(const EntityMessage &message, bool isForActiveOnly);
    bool HandleJoin(const EntityMessage &message);
    void UpdateTargets();
    bool HasExpired(const SquadTarget &target) const;
    void ChooseTarget(SquadMember &member);
    void ShareOutRoles(const SquadTarget &target);

    NameHash mTeam = 0;
    f32 mCountdown = 0;      // seconds until somebody may throw again
    f32 mLastAssignTime = 0; // game time
    u32 mRefreshFrame = ~0u;
    u32 mSettings[5] = {0, ~0u, ~0u, ~0u, 0}; // the first and the last: how many at the front and in the rear
    u32 mOtherFrontLimit = 0, mOtherRearLimit = 0;
    bool mIsTeamSquad = false;
    bool mHasHadMembers = false;
    bool mKeepsTargets = false, mOtherKeepsTargets = false;
    bool mAnswersCompany = true; // whether it says that two are left
    bool mHasSharedFirst = false;
};

const ClassInstanceTable<Squad> &GetSquads();
/// Of one of the four teams that have squads. Null when it has none.
Squad *FindFactionSquad(NameHash team);
/// That which a character is in, else its team's. Null when there is none.
Squad *GetActorSquad(const Actor &actor);
}
