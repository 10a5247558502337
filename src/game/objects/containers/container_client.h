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
/// The half of a container that is seen, heard and collides. On the host its bodies move by themselves, and the entity
/// learns from them where they are; on other machines they go where the host has them.
class ContainerClient final : public PlacedClientObject, public CollidableObject, public RuleObject
{
public:
    explicit ContainerClient(EntityId id);
    ~ContainerClient() override;

    /// Null while it is off.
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
    /// Of the first part that has one. Null when there is none.
    PhysicsComponent *FindFirstBody() const;
    /// Bodies take no part while the container is frozen.
    void SetBodiesInactive(bool isInactive);
    /// Those that fall, within a part.
    void WakeBodies(u32 path);

    /// Of its first part. Null when it has none.
    const Blueprint *FindPartBlueprint() const;
    /// What that is made of. 0: nobody knows.
    NameHash GetSurface() const;

    /// The rules of its compounds, as far as they show something.
    void RunRules();

    /// A bullet that is followed hits it: it is seen even if the player has found it before.
    void RevealForBulletCam();

    // Where its first body is, else where it was put.
    using PlacedClientObject::GetPosition;
    Vector3 GetPosition() const override;
    Matrix3 GetOrientation() const override;
    void SetTransform(const Vector3 &position, const Matrix3 &rotation) override;

    // What the renderer asks for.
    void UpdatePose() override;
    bool PrepareDraw() override;
    bool IsDrawn() const override;
    void RequestTextures() override;
    void GetBounds(Bounds &outBounds) const override;

    // What rays ask for.
    EntityId GetRayEntity() const override { return GetId(); }
    u16 GetRayKind() const override { return GetClassId(); }
    Bounds GetRayBounds() const override;
    bool RayTest(const RayQuery &query, RayHit &hit) override;

    bool HandleMessage(const EntityMessage &message) override;
    /// On other machines than the host: its parts go on to where that has them.
    void Update() override;

    // What rules ask for.
    bool GetPieceStates(PartPath part, StateWords &outStates) const override;
    PartPath FindPartWithin(PartPath part, u32 templateId) const override;
    void ShowPartEffect(PartPath part, u32 attachment, NameHash effect, bool isDownward) override;

private:
    /// What the entity has told of a member, for content that is made later.
    struct MemberValue
    {
        u32 mPath;
        f32 mTime;
        f32 mValue;
    };
    /// Where the host has had a member.
    struct MemberWay
    {
        u32 mPath;
        f32 mTime; // of the last sample
        TransformInterpolator mPlaces;
        Vector3 mLast;
        bool mHasArrived = false; // when it was last heard of it lay there, or nearly
    };
    /// A member that lies where the host has it, though here it might slide on, or find a way through the floor. Only
    /// this machine's player pushes it aside, as he does there.
    struct HeldMember
    {
        MemberTransform mPlace; // the host's
        bool mYields = false;   // he is there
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
    f32 mWordsTime = 0; // of the message that they came with
    DynamicArray<MemberValue> mValues;
    DynamicArray<MemberWay> mWays;
    DynamicArray<HeldMember> mHeld;
    i32 mFoundItem = -1; // flag of the player's that says whether he has found it
    bool mIsRevealed = false;
    bool mHasShadow = true;
    bool mIsSwitchedOff = false; // by both switches of the level
    bool mIsRayTestable = true;
    bool mIsRestored = false; // its rules haven't run since it came, and what it is like is no news
};

/// Whether the player has found one of the things that are hidden in the levels. Null: nobody keeps that.
extern bool (*gIsHiddenItemFound)(i32 index);

const ClassInstanceTable<ContainerClient> &GetContainerClients();
/// Null when there is none.
ContainerClient *FindContainerClient(EntityId id);
}
