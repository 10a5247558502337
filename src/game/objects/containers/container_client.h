#pragma once

#include "entity/core/class_instance_table.h"
#include "entity/core/client_object.h"
#include "entity/core/transform_interpolator.h"
#include "game/objects/containers/container_messages.h"
#include "physics/collision/object_tree.h"
#include "world/container_record.h"
#include "world/model_object.h"
#include "world/object_state.h"
#include "world/rules/part_rules.h"

namespace Kovra
{
/// The client half of a container, which is seen, heard and collides. On the host physics moves its bodies, and the
/// entity half reads their places; on other machines they follow the host.
class ContainerClient final : public PlacedClientObject, public CollidableObject, public RuleObject
{
public:
    explicit ContainerClient(EntityId id);
    ~ContainerClient() override;

    /// Null while it is switched off.
    WorldObject *GetContent() const { return mRecord.mTop; }
    const StateWords &GetIdList() const { return mWords; }
    u32 GetTemplateId() const { return mTemplateId; }

    /// Calls visit(model, body) for each part with a body.
    template <class Visit>
    void VisitBodies(Visit &&visit) const
    {
        for (const auto &entry : mRecord.mDrawn)
        {
            if (PhysicsComponent *body = entry.mValue->GetBody())
            {
                visit(*entry.mValue, *body);
            }
        }
    }
    /// Returns the body of the first part that has one, or null.
    PhysicsComponent *FindFirstBody() const;
    /// Deactivates its bodies while the container is frozen.
    void SetBodiesInactive(bool isInactive);
    /// Wakes the loose bodies within a part.
    void WakeBodies(u32 path);

    /// Returns the blueprint of its first part, or null.
    const Blueprint *FindPartBlueprint() const;
    /// Returns the material of its first part, or 0 if unknown.
    NameHash GetSurface() const;

    /// Runs the client-side rules of its compounds, which show effects.
    void RunRules();

    /// Shows it to the bullet camera when a followed bullet hits it, even if the player has already found it.
    void RevealForBulletCam();

    // The place of its first body, or where it was placed if it has none.
    using PlacedClientObject::GetPosition;
    Vector3 GetPosition() const override;
    Matrix3 GetOrientation() const override;
    void SetTransform(const Vector3 &position, const Matrix3 &rotation) override;

    // Called by the renderer.
    void UpdatePose() override;
    bool PrepareDraw() override;
    bool IsDrawn() const override;
    void RequestTextures() override;
    void GetBounds(Bounds &outBounds) const override;

    // Called by ray tests.
    EntityId GetRayEntity() const override { return GetId(); }
    u16 GetRayKind() const override { return GetClassId(); }
    Bounds GetRayBounds() const override;
    bool RayTest(const RayQuery &query, RayHit &hit) override;

    bool HandleMessage(const EntityMessage &message) override;
    /// On machines other than the host: moves its parts to where the host has them.
    void Update() override;

    // Called by rules.
    bool GetPieceStates(PartPath part, StateWords &outStates) const override;
    PartPath FindPartWithin(PartPath part, u32 templateId) const override;
    void ShowPartEffect(PartPath part, u32 attachment, NameHash effect, bool isUpright) override;

private:
    /// Value of a member as the entity half has sent it, kept for content that is created later.
    struct MemberValue
    {
        u32 mPath;
        f32 mTime;
        f32 mValue;
    };
    /// Samples of a member's movement on the host.
    struct MemberWay
    {
        u32 mPath;
        f32 mTime; // of the last sample
        TransformInterpolator mPlaces;
        Vector3 mLast;
        bool mHasArrived = false; // it was at rest or nearly so in the last sample
    };
    /// Keeps a member where it lies on the host, though local physics might move it on or drop it through the floor.
    /// Only this machine's player pushes it aside, as he does on the host.
    struct HeldMember
    {
        MemberTransform mPlace; // its place on the host
        bool mYields = false;   // the player is pushing it
        bool mIsBack = true;    // it lies at its place
    };

    void ApplyCreationState(const EntityMessage &message);
    bool SetClientStateWords(const StateWords &words, f32 time);
    void ApplyCodes(const EntityMessage &message);
    void ApplyMembersMoved(const EntityMessage &message);
    void ApplyMemberTransform(const MemberTransform &transform);
    void AddMemberSample(const MemberTransform &transform, f32 time);
    PhysicsComponent *FindMemberBody(u32 path) const;
    void FollowWays();
    void HoldMember(const MemberTransform &place);
    bool UpdateHeldMember(HeldMember &held, const PhysicsComponent *player);
    void HideIfFound();
    void ApplyMemberStateWords(u32 path, const StateWords &words, u32 mask);
    bool KeepMemberValue(u32 path, f32 value, f32 time);
    void SetMemberValue(u32 path, f32 value, f32 time);
    bool MarkBodyLost(u32 path);
    void RestoreContent();
    void ShowHit(const EntityMessage &message) const;
    void ApplyContent();
    void ApplyValuesToNewMembers() const;
    void BuildJoints() const;
    void DropContent();

    ContainerRecord mRecord;
    u32 mTemplateId = 0;
    StateWords mWords;
    f32 mWordsTime = 0; // time stamp of the message that brought them
    DynamicArray<MemberValue> mValues;
    DynamicArray<MemberWay> mWays;
    DynamicArray<HeldMember> mHeld;
    i32 mFoundItem = -1; // index of the player's flag that tells whether he has found it; -1: none
    bool mIsRevealed = false;
    bool mHasShadow = true;
    bool mIsSwitchedOff = false; // by both of the level's switches
    bool mIsRayTestable = true;
    bool mIsRestored = false; // its rules haven't run since it was restored: its state is no news to them
};

/// Tells whether the player has found one of the items hidden in the levels. Null: nothing is recorded.
extern bool (*gIsHiddenItemFound)(i32 index);

const ClassInstanceTable<ContainerClient> &GetContainerClients();
/// Returns null if there is none.
ContainerClient *FindContainerClient(EntityId id);
}
