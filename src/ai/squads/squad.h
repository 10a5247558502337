#pragma once

// Characters of one team who fight together. A sighting by one of them reaches the others after a while. The squad
// chooses the targets of all members at once, so that they spread over their enemies, and only a few advance while the
// rest fires. It writes a member's role, target and that target's position to his blackboard, where behaviour trees
// read them.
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

/// The task of a member in his squad. Stored numbers, in trees too.
enum class SquadRole : u32
{
    Front = 0,   // the nearest to the target
    Support = 1, // the rest
    Away = 2,    // helps somebody up, or mans a gun
    Open = 3,    // not assigned yet
    Rear = 4,    // the farthest from the target
};
inline constexpr NameHash kSquadRoleType = PropertyType::kSquadRole;

inline constexpr NameHash kDeadTeam = 0xABAAAD87;   // one of the four teams that have a squad by themselves
inline constexpr NameHash kTakesTurns = 0x7C6D93A9; // of a member's blueprint: the next goes when he is done

struct SquadMember
{
    EntityId mEntity = kNoEntity;
    EntityId mTarget = kNoEntity;
    f32 mUsesStoredPlace = 1e30f; // not 0: his target is at mTargetPlace
    f32 mTime = 1e30f;            // for records
    Vector3 mTargetPlace;
    i32 mValue = -1; // for level logic

    // His state in this frame.
    bool mIsThere = false;
    Vector3 mPosition;
    SquadRole mRole = SquadRole::Open;
    bool mWantsRole = false; // his present one has come to an end
};

using SquadTarget = SquadReport;

class Squad : public BaseEntity
{
public:
    Squad(u16 classId, EntityId id);
    ~Squad() override;

    NameHash GetTeam() const { return mTeam; }
    void SetTeam(NameHash team) { mTeam = team; }
    /// Makes it the squad of all team members who have none; FindFactionSquad returns it. Call before ReapplyState.
    void MakeTeamSquad();
    bool IsOfWholeTeam() const { return mIsTeamSquad; }
    bool IsEligibleMember(EntityId character) const;
    void AddMember(EntityId character);
    void RemoveMember(EntityId character);
    void ShareSquadSighting(const PerceptionRecord &record, EntityId reporter);
    void ForgetTarget(EntityId target);
    /// Sets how many members go to the front and how many stay in the rear. ~0: all of them.
    void SetRoleLimits(u32 front, u32 rear);
    // One grenade at a time.
    bool MayThrow() const { return mCountdown <= 0; }
    void RestFromThrowing();
    /// Returns true if its members may forget whom they saw.
    bool ForgetsPercepts() const { return !(mUsesAlternative ? mOtherKeepsTargets : mKeepsTargets); }

    // Return null if there is none.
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
    void TransferFields(RecordFields &fields) const override;

protected:
    /// Decides who deals with whom, and who advances.
    virtual void AssignSquadTargets();
    void RefreshMembers();
    /// Writes his role and target to his blackboard.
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
    bool mAnswersCompany = true; // false: it never says that two are left
    bool mHasSharedFirst = false;
};

const ClassInstanceTable<Squad> &GetSquads();
/// Returns the squad of one of the four teams that have one by themselves, else null.
Squad *FindFactionSquad(NameHash team);
/// Returns the character's squad, else his team's, else null.
Squad *GetActorSquad(const Actor &actor);
}
