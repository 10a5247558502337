#pragma once

// Lets a model wear world objects: a lamp on a belt with its light and its glow, a banner on a cart. An
// ObjectAttachment carries it at a locator or a bone.

#include "render/models/model_attachment.h"
#include "world/container_record.h"

namespace Kovra
{
class PlacementHolder
{
public:
    PlacementHolder(u32 templateId, const StateWords &words, EntityId owner);
    ~PlacementHolder();
    PlacementHolder(const PlacementHolder &) = delete;
    PlacementHolder &operator=(const PlacementHolder &) = delete;

    /// Returns null while nothing is placed.
    WorldObject *GetObject() const { return mObject; }
    u32 GetTemplateId() const { return mTemplateId; }
    EntityId GetOwner() const { return mOwner; }
    const StateWords &GetIdList() const { return mWords; }
    bool IsHidden() const { return mIsViewHidden || mIsOwnerHidden; }

    /// Updates the object after changes of template, words or owner. A new one has no position yet.
    void RebuildPlacement();
    /// place: where the model carries the object, for new ones.
    void SetPlacementIdList(const StateWords &words, const ModelPlace &place);
    void SetPlacementOwnerHidden(bool isHidden, const ModelPlace &place);
    void SetPlacementViewHidden(bool isHidden);
    /// Takes the bodies out of the simulation.
    void SetHolderBodiesInactive(bool isInactive);
    void MovePlacement(const ModelPlace &place);
    /// drawFlags: of ModelInstance.
    void DrawPlacement(u32 drawFlags);

    bool mSkipsPoses = false;   // of the objects
    bool mIgnoresSkips = false; // the objects are drawn even if their model isn't

private:
    void ReleasePlacement();
    void ShowPlacement(const ModelPlace &place);
    void ApplyInactive();

    ContainerRecord mRecord;
    WorldObject *mObject = nullptr;
    u32 mTemplateId;
    StateWords mWords;
    EntityId mOwner;
    bool mIsViewHidden = false;
    bool mIsOwnerHidden = false;
    bool mAreBodiesInactive = false;
};

/// Carries an object that exists only while it is attached to a model.
class ObjectAttachment final : public ModelAttachment
{
public:
    ObjectAttachment(u32 templateId, const StateWords &words, EntityId owner) : mHolder(templateId, words, owner) {}

    ObjectAttachment(const ObjectAttachment &source)
        : ModelAttachment(source),
          mHolder(source.mHolder.GetTemplateId(), source.mHolder.GetIdList(), source.mHolder.GetOwner())
    {
    }

    PlacementHolder &GetHolder() { return mHolder; }

    bool AttachToLocator(ModelInstance &instance, NameHash key, bool owned) override;
    bool AttachToBone(ModelInstance &instance, const BoneTransform &offset, i32 bone, bool owned) override;
    void SetHidden(bool hidden) override;
    void Tick(f32 dt, bool force) override;
    void SetTransform(const ModelPlace &place, u32 drawFlags) override;
    void Visit(void (*visit)(ModelInstance &instance, void *argument), void *argument) override;
    bool GetBoundingSphere(Vector3 &outCentre, f32 &outRadius) const override;
    bool RayTest(const ModelPlace &place, const RayQuery &query, RayHit &hit) override;
    ModelAttachment *Clone() const override;

private:
    PlacementHolder mHolder;
};
}
