#pragma once

// An object of several members, and an alias that stands for one. Which members exist depends on the states that the
// compound is set to, and on the health of its value member.

#include "physics/physics_component.h"
#include "world/object_templates.h"
#include "world/world_object.h"

namespace Kovra
{
class ModelAttachment;
class ValueObject;

/// Place and motion of the main member when it was removed: its pieces start with them.
struct StoredPose
{
    Quaternion mOrientation;
    Vector3 mRootPosition; // of its root bone
    Vector3 mPosition;
    Vector3 mLinearVelocity, mAngularVelocity; // per second; neither saved nor sent
};

/// The clip of a removed member, as far as it had come.
struct InterruptedClip
{
    NameHash mSeries; // of its template
    NameHash mClip;
    u32 mPlayerFlags;
    f32 mPosition; // 0 to 1
};

class CompoundObject final : public WorldObject
{
public:
    CompoundObject(CompoundTemplate &objectTemplate, ContainerRecord &record, WorldObject *outer);
    ~CompoundObject() override;

    const CompoundTemplate &GetTemplate() const { return static_cast<const CompoundTemplate &>(mTemplate); }
    /// Returns the members, some of which may be null.
    Span<WorldObject *const> GetMembers() const { return mMembers; }
    const StateWords &GetIdList() const { return mWords; }
    /// Returns null if there is none.
    ValueObject *FindValueMember();
    /// Returns 0 to 100; 100 without a value.
    f32 GetValuePercent();
    bool StateChangesWithValue(f32 fromPercent, f32 toPercent) const;
    PartRules *GetRules() const { return mRules; }

    /// Returns a mask of the compound's own words, which its holder doesn't change any more. See MergeMemberStateWords
    /// of the containers.
    u32 GetChangedIds() const { return mChangedIds; }
    void SetOwnIdList(const StateWords &words, u32 changedIds);

    /// Returns null if no pose is stored. An existing main member has the pose itself.
    const StoredPose *GetStoredPose() const { return Has(HasPose) ? &mPose : nullptr; }
    void StorePose(const StoredPose &pose);
    bool HasMainMember() const { return mMainMember != kNoMember; }
    /// Finds the clip that a new member goes on with. Returns null if there is none.
    const InterruptedClip *FindInterruptedClip(NameHash series) const;
    /// Gets the place for objects that follow the main member. Returns false if there is none and never was one.
    bool GetMainPlace(bool atRoot, Vector3 &outPosition, Matrix3 &outOrientation);

    /// Call it after a member has moved with its body: moves the aliases that follow it.
    void OnMemberMoved(const WorldObject &member);
    /// Runs the rules that wait for this trigger, on both sides. trigger: id of the template to whose object something
    /// has happened.
    void RunTriggers(u32 trigger);
    /// Returns true if it or a part around it has such rules.
    bool WaitsForTrigger(u32 trigger) const;

    bool SetIdList(const StateWords &words) override;
    void SetShown(bool isShown) override;
    void SetTransform(const Vector3 &position, const Matrix3 &orientation) override;
    void MoveTo(const Vector3 &position, const Matrix3 &orientation) override;
    void SetTransformEx(const Vector3 &position, const Matrix3 &orientation, bool updateOuter) override;
    void UpdatePose(u32 drawFlags, const ObjectFilter &filter) override;
    void VisitModel(void (*visit)(ModelInstance &model, void *argument), void *argument) override;
    bool GetBounds(Bounds &outBounds) override;
    void RefreshBounds() override;
    bool BoundsMayChange() const override { return true; }
    bool TestRay(const RayQuery &query, RayHit &hit) override;
    void Attach(WorldObject *outer, AttachContext &context) override;
    ModelObject *FindLocatorModel(NameHash key) override;
    void MarkDirty() override;
    void Rebuild() override;
    bool UpdateModulation(ColourModulation &modulation) override;
    WorldObject *GetPrimary() override { return nullptr; }
    WorldObject *FindByPath(u32 path) override;
    WorldObject *FindByTemplateId(u32 id) override;
    WorldObject *FindByBodyId(i32 id) override;
    void Accept(ObjectVisitor &visitor, const ObjectFilter &filter) override;
    void OnHidden() override;
    void OnShownAgain() override;
    bool IsRulePart() const override { return GetTemplate().mFlags & CompoundTemplate::IsRulePart; }

private:
    static constexpr u8 kNoMember = 255;

    bool IsThere() const { return !mWords.IsOff() && !Has(Hidden); }
    bool UpdateMember(u32 index, const StateWords &words);
    void KeepPose();
    void KeepClip(WorldObject &member);
    void PlaceNewMember(WorldObject &member);
    template <class Place>
    void PlaceMembers(Place &&place);
    void AggregateMasks();
    void RegisterRules(bool outwards, bool toMembers);
    void RefreshOwnBounds();

    DynamicArray<WorldObject *> mMembers;
    StateWords mWords;
    u32 mChangedIds = 0; // bit i, or i + 16 for one that was switched off: word i is its own
    PartRules *mRules = nullptr;
    Bounds mBounds;
    StoredPose mPose;
    DynamicArray<InterruptedClip> mInterruptedClips; // of members that were removed since the last Attach
    bool mHasBounds = false;
    u8 mLeadMember = kNoMember; // is placed first
    u8 mMainMember = kNoMember; // places the aliases
};

/// Returns the nearest compound, from this object outwards, or null if there is none.
CompoundObject *FindOuterCompound(WorldObject *object);

/// Copies `newWords`, except for the compound's own ones. changedIds: see CompoundObject::GetChangedIds. Returns true
/// if anything changed.
bool TakeStateWords(StateWords &words, const StateWords &newWords, u32 changedIds);

class AliasObject final : public WorldObject
{
public:
    AliasObject(AliasTemplate &objectTemplate, ContainerRecord &record, WorldObject *outer);
    ~AliasObject() override;

    const AliasTemplate &GetTemplate() const { return static_cast<const AliasTemplate &>(mTemplate); }
    WorldObject *GetTarget() const { return mTarget; }
    /// Gets the place of its target, even if that doesn't exist.
    void GetTargetPlace(Vector3 &outPosition, Matrix3 &outOrientation);
    /// Moves the target along if it follows the member that has moved.
    void FollowMember(const WorldObject &member);

    bool SetIdList(const StateWords &words) override;
    void SetShown(bool isShown) override;
    void SetTransform(const Vector3 &position, const Matrix3 &orientation) override;
    void MoveTo(const Vector3 &position, const Matrix3 &orientation) override;
    void SetTransformEx(const Vector3 &position, const Matrix3 &orientation, bool updateOuter) override;
    void UpdatePose(u32 drawFlags, const ObjectFilter &filter) override;
    void VisitModel(void (*visit)(ModelInstance &model, void *argument), void *argument) override;
    bool GetBoundingSphere(f32 &outRadius, Vector3 &outCentre) override;
    bool GetBounds(Bounds &outBounds) override;
    void RefreshBounds() override;
    bool BoundsMayChange() const override { return mTarget && mTarget->BoundsMayChange(); }
    void Attach(WorldObject *outer, AttachContext &context) override;
    ModelObject *FindLocatorModel(NameHash key) override;
    void MarkDirty() override;
    bool UpdateModulation(ColourModulation &modulation) override;
    WorldObject *GetPrimary() override { return mTarget ? mTarget->GetPrimary() : nullptr; }
    WorldObject *FindByPath(u32 path) override;
    WorldObject *FindByTemplateId(u32 id) override;
    WorldObject *FindByBodyId(i32 id) override;
    void Accept(ObjectVisitor &visitor, const ObjectFilter &filter) override;
    void OnHidden() override;
    void OnShownAgain() override;
    void SetValue(f32 value) override;
    bool IsRulePart() const override { return mTarget && mTarget->IsRulePart(); }

private:
    void CreateTarget();
    void AggregateMasks();
    void FindPlace(Vector3 &position, Matrix3 &orientation);

    WorldObject *mTarget = nullptr;
};
}
