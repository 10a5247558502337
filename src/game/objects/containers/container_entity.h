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

    /// Before its first state.
    void SetContent(u32 templateId, const StateWords &words);
    void SetPlace(const Vector3 &position, const Quaternion &orientation);
    /// With its client halves.
    void SetContainerTransform(const Vector3 &position, const Quaternion &orientation);
    /// Metres and radians a second that its bodies begin with.
    void SetInitialMotion(const Vector3 &linear, const Vector3 &angular);
    Vector3 GetInitialVelocity() const { return mInitialMotion.mIsSet ? mInitialMotion.mLinear : Vector3(); }

    /// Null without a template.
    ObjectState *GetState() const { return mState; }
    const StateWords &GetIdList() const { return mWords; }
    u32 GetTemplateId() const { return mTemplateId; }
    bool IsSwitchedOn() const { return mIsSwitchedOn; }
    u32 GetBlockedLinkCount() const { return mBlockedLinkCount; }
    /// The place of its first body, else where it was put.
    Vector3 GetPlace() const;
    /// As it was put, whatever its bodies do.
    const Quaternion &GetPlaceOrientation() const { return mOrientation; }

    void SetStateWords(const StateWords &words);
    /// Gives the pieces of one part words of their own, or takes them back.
    void SetMemberStateWords(u32 path, const StateWords &words, bool isOn);
    bool SetSwitchedOn(bool isOn);
    /// Takes health from the part around a member. False when that has none, can't be hurt, or has lost it all before.
    bool DamageMember(u32 path, f32 amount, const Vector3 &point);
    /// Hurts every part that something at `origin` reaches.
    void ApplyRadiusDamage(const Vector3 &origin, const BlastDefinition &blast);
    /// A part stays where it is from now on. False when it did already.
    bool ReleaseMemberPhysicsBlock(u32 path);

    /// Another machine has missed what it was told.
    void TellPlacesAnew();

    /// It is something to be found: players who have found it before don't see it any more.
    void SetFoundItem(i32 item) { mGameValue = item; }

    /// Somebody drives it from now on, as its blueprint says. Nothing happens when there is one, or nobody can.
    void CreateAiController();
    void DestroyAiController();
    /// Null when nobody does.
    ObjectAi *GetAi() const { return mAi; }

    /// For the physics state of a part that its client half has just made. False when it never moved.
    bool GetStoredPartVelocities(u32 path, Vector3 &outLinear, Vector3 &outAngular) const;

    /// Read from a checkpoint, and its rules haven't run since then.
    bool IsFromCheckpoint() const;
    /// Whether the part that is hit would come to another state.
    bool IsBrokenBy(const DamageEvent &event) const;

    /// The rules of its parts that have changed.
    void RunRules();
    void TriggerRules(u32 path, u32 trigger);
    /// Ways are closed by what its client half has made now.
    void OnClientContentChanged();

    // Who keeps its state asks:
    EntityId GetOwnerId() const override { return GetId(); }
    bool UpdateMemberWaypointBlocks(u32 path, const ObjectTemplate &objectTemplate, bool isBlocked) override;
    WorldObject *FindClientContent() const override;

    // What rules ask for.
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
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;
    bool IsSaved() const override { return true; }
    /// A frozen one stays in sight.
    bool MirrorsStateToClient() const override { return !IsFrozen() && !mWasFrozen; }
    void ReplicateState(EntityId player, bool reliable) override;
    void SendState() override;

protected:
    void OnStateChanged(u8 before, u8 now) override;

private:
    /// A connection of the navigation graph that a member stands in the way of.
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

    /// Where a member was when the others were told of it.
    struct ToldPlace
    {
        MemberTransform mPlace;
        u32 mCount = 0; // of how often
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
    bool ReadEnginePart(Stream &stream);
    void ReadLinks(Stream &stream);

    u32 mTemplateId = 0;
    u32 mStateTemplateId = 0; // that mState was made for
    StateWords mWords;
    Vector3 mPosition;
    Quaternion mOrientation;
    Motion mInitialMotion;
    Vector3 mPlaneNormal = kWorldUp;
    Vector3 mPlanePoint;
    i32 mGameValue = -1; // the item that is found with it
    u32 mGameFlags = 0;

    ObjectAi *mAi = nullptr;
    ObjectState *mState = nullptr;
    DynamicArray<MemberLink> mLinks; // by path
    u32 mBlockedLinkCount = 0;

    // Members that differ from what the template makes of them.
    mutable u32 mMovedCount = 0;
    u32 mChangedCount = 0;
    u32 mPoseCount = 0;
    u32 mLostBodyCount = 0;
    u32 mValueCount = 0; // that may have values
    mutable bool mIsMoving = false;
    // Other machines are told of a few at a time, and several times of where each lies.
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
    bool mWasSeen = false;    // its client halves went when it was switched off
    bool mIsRestored = false; // read from a saved state: what is the case already is no news for its rules
};

const ClassInstanceTable<ContainerEntity> &GetContainers();
/// Null when there is none.
ContainerEntity *FindContainer(EntityId id);
}
