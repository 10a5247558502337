#pragma once

#include "entity/core/base_entity.h"
#include "entity/core/class_instance_table.h"
#include "game/objects/physical_object.h"
#include "world/object_state.h"
#include "world/rules/part_rules.h"

namespace Kovra
{
class ObjectAi;
enum class MessageId : u16;
struct BlastDefinition;
struct DamageEvent;

/// The logic of a placed object, on the host. To place one where data is made:
///
///     ContainerEntity barrel(id);
///     barrel.SetContent(HashName("Barrel"), {1, {HashName("whole")}});
///     barrel.SetPlace(position, rotation);
///     WriteEntityChunk(barrel, 0, file);
class ContainerEntity final : public BaseEntity, public ObjectStateOwner, public RuleObject
{
public:
    static constexpr u16 kClass = 83;

    explicit ContainerEntity(EntityId id);
    ~ContainerEntity() override;

    /// Call it before the first state is applied.
    void SetContent(u32 templateId, const StateWords &words);
    void SetPlace(const Vector3 &position, const Quaternion &orientation);
    /// Moves the client halves too.
    void SetContainerTransform(const Vector3 &position, const Quaternion &orientation);
    /// Initial velocities of its bodies, in metres and radians a second.
    void SetInitialMotion(const Vector3 &linear, const Vector3 &angular);
    Vector3 GetInitialVelocity() const { return mInitialMotion.mIsSet ? mInitialMotion.mLinear : Vector3(); }

    /// Null if it has no template.
    ObjectState *GetState() const { return mState; }
    const StateWords &GetIdList() const { return mWords; }
    u32 GetTemplateId() const { return mTemplateId; }
    bool IsSwitchedOn() const { return mIsSwitchedOn; }
    u32 GetBlockedLinkCount() const { return mBlockedLinkCount; }
    /// Returns the place of its first body, or where it was placed if it has none.
    Vector3 GetPlace() const;
    /// Returns the orientation in which it was placed, wherever its bodies are now.
    const Quaternion &GetPlaceOrientation() const { return mOrientation; }

    void SetStateWords(const StateWords &words);
    /// Gives the pieces of one part their own states, or takes them back.
    void SetMemberStateWords(u32 path, const StateWords &words, bool isOn);
    bool SetSwitchedOn(bool isOn);
    /// Takes health from the part around a member, or repairs it if `amount` is negative. Returns false if its health
    /// stays the same.
    bool DamageMember(u32 path, f32 amount, const Vector3 &point);
    /// Damages every part that a blast at `origin` reaches.
    void ApplyRadiusDamage(const Vector3 &origin, const BlastDefinition &blast);
    /// Fixes a part in its current place for good. Returns false if it already was.
    bool ReleaseMemberPhysicsBlock(u32 path);

    /// Sends all places again, because another machine has missed messages.
    void TellPlacesAnew();

    /// Makes it a hidden item: players who have already found it don't see it.
    void SetFoundItem(i32 item) { mGameValue = item; }

    /// Gives it an AI controller if its blueprint names one and it has none yet.
    void CreateAiController();
    void DestroyAiController();
    /// Null if it has none.
    ObjectAi *GetAi() const { return mAi; }

    /// Gets the velocities for a part's new body in the client half. Returns false if the part never moved.
    bool GetStoredPartVelocities(u32 path, Vector3 &outLinear, Vector3 &outAngular) const;

    /// Returns true if it was read from a checkpoint and its rules haven't run since.
    bool IsFromCheckpoint() const;
    /// Returns true if the hit would change the part's state.
    bool IsBrokenBy(const DamageEvent &event) const;

    /// Runs the rules of its parts that have changed.
    void RunRules();
    void TriggerRules(u32 path, u32 trigger);
    /// Updates the navigation links that it blocks, because its client half has new bodies.
    void OnClientContentChanged();

    // Called by the owner of its state.
    EntityId GetOwnerId() const override { return GetId(); }
    bool UpdateMemberWaypointBlocks(u32 path, const ObjectTemplate &objectTemplate, bool isBlocked) override;
    WorldObject *FindClientContent() const override;

    // Called by rules.
    bool GetPieceStates(PartPath part, StateWords &outStates) const override;
    PartPath FindPartWithin(PartPath part, u32 templateId) const override;
    void DamagePart(PartPath part, f32 amount) override;
    void FireRuleEvent(u32 event) override;
    void SwitchPieces(PartPath part, const StateWords &words, bool isOn) override;

    void Shutdown() override;
    void ReapplyState() override;
    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;
    void ApplyBlueprint(const Blueprint &blueprint) override;
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    bool SetProperty(NameHash key, const TypedValue &value) override;
    bool GetPosition(Vector3 &outPosition) const override;
    void OnActivated() override;
    void OnDeactivated() override;
    void TransferFields(RecordFields &fields) const override;
    bool IsSaved() const override { return true; }
    /// Frozen containers stay visible.
    bool MirrorsStateToClient() const override { return !IsFrozen() && !mWasFrozen; }
    bool IsToldWhenInactive() const override { return mWasFrozen; }
    void ReplicateState(EntityId player, bool reliable) override;
    void SendState() override;

protected:
    void OnStateChanged(u8 before, u8 now) override;

private:
    /// A link of the navigation graph that a member blocks.
    struct MemberLink
    {
        u32 mPath;
        NavLinkPlace mLink;
        bool mIsBlocked = false;
    };
    struct Motion
    {
        Vector3 mLinear, mAngular;
        bool mIsSet = false;
    };

    /// A member's place as it was last sent to the other machines.
    struct ToldPlace
    {
        MemberTransform mPlace;
        u32 mCount = 0; // how often it was sent
        f32 mTime = 0;  // game clock
    };

    void BuildContent(bool appliesWords);
    void DestroyContent();
    void FitWordCount();
    void RecountMembers() const;
    u32 ChooseMovedMembers(Span<MemberTransform> outMembers);
    const ToldPlace *FindToldPlace(u32 path) const;
    bool IsKnownToOthers(const MemberTransform &member, bool forGood) const;
    void NoteTold(const MemberTransform &member);
    void TakeClientValues() const;
    void BlockWays(bool isBlocked);
    bool CollectMemberLinks(u32 path);
    void ForgetMemberLinks(u32 path);
    void SetMemberLinksBlocked(u32 path, bool isBlocked);
    void RebuildJoints() const;
    void ShowFrozen();
    void RestoreContent(const EntityMessage &message);
    bool HandleWordMessage(const EntityMessage &message);
    void HandleBlastRequest(const EntityMessage &message);
    void TellAi(MessageId id);
    void TakeDamage(const DamageEvent &event);
    void PushParts(const DamageEvent &event);
    void ScatterPieces(u32 path) const;
    void SpreadDamage(u32 path, f32 amount, const Vector3 &point);
    void TransferContent(RecordFields &fields, u32 version) const;
    void TransferLinks(RecordFields &fields) const;

    u32 mTemplateId = 0;
    u32 mStateTemplateId = 0; // the template that mState was made for
    StateWords mWords;
    Vector3 mPosition;
    Quaternion mOrientation;
    Motion mInitialMotion;
    Vector3 mPlaneNormal = kWorldUp;
    Vector3 mPlanePoint;
    i32 mGameValue = -1; // the hidden item that it is
    u32 mGameFlags = 0;

    ObjectAi *mAi = nullptr;
    ObjectState *mState = nullptr;
    DynamicArray<MemberLink> mLinks; // by path
    u32 mBlockedLinkCount = 0;

    // Number of members that differ from their template.
    mutable u32 mMovedCount = 0;
    u32 mChangedCount = 0;
    u32 mPoseCount = 0;
    u32 mLostBodyCount = 0;
    u32 mValueCount = 0; // members that can have values
    mutable bool mIsMoving = false;
    // Other machines receive a few places at a time, and each place several times.
    static constexpr f32 kMostTurns = 30;
    DynamicArray<ToldPlace> mTold;
    u32 mNextTold = 0;
    f32 mTurnTime = 0; // game clock
    f32 mTurnsLeft = kMostTurns;
    bool mHasUntold = false;
    bool mIsTelling = false;

    bool mIsSwitchedOn = false;
    bool mSwitches[2] = {};
    bool mWasFrozen = false;
    bool mWasSeen = false;    // its client halves were removed when it was switched off
    bool mIsRestored = false; // read from a saved state: its current state is no news to its rules
};

const ClassInstanceTable<ContainerEntity> &GetContainers();
/// Returns null if there is none.
ContainerEntity *FindContainer(EntityId id);
}
