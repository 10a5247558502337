#pragma once

#include "physics/physics_component.h"
#include "render/materials/texture_animation.h"
#include "world/object_templates.h"
#include "world/world_object.h"

namespace Kovra
{
/// Set while the AI tests what it sees: some models don't hide anything.
extern bool gIsSightTest;

/// The visible, solid part of an object. A free body moves it; any other body follows the object.
class ModelObject final : public WorldObject
{
public:
    enum Event : u32
    {
        WakeEvent = 0x17821C57,    // a sleeping body falls
        TriggerEvent = 0x3C2DECAA, // rules of its compound wait for the end of its clip
    };

    ModelObject(ModelTemplate &objectTemplate, ContainerRecord &record);
    ~ModelObject() override;

    const ModelTemplate &GetTemplate() const { return static_cast<const ModelTemplate &>(mTemplate); }
    bool IsFree() const { return GetTemplate().mFlags & ModelTemplate::FreeBody; }
    /// Takes its body out of the simulation, for the owner's purposes.
    void SetInactive(bool isInactive);
    /// Returns the place and motion of its body, or its own without one.
    BodyStateRecord GetBodyState() const;
    /// 0: the level's default.
    void SetDrawingLevel(u8 level) { mDrawingLevel = level; }

    void SetTransform(const Vector3 &position, const Matrix3 &orientation) override;
    void MoveTo(const Vector3 &position, const Matrix3 &orientation) override;
    void SetTransformEx(const Vector3 &position, const Matrix3 &orientation, bool updateOuter) override;
    void SyncFromBody() override;
    void UpdatePose(u32 drawFlags, const ObjectFilter &filter) override;
    void VisitModel(void (*visit)(ModelInstance &model, void *argument), void *argument) override;
    bool GetBoundingSphere(f32 &outRadius, Vector3 &outCentre) override;
    bool GetBounds(Bounds &outBounds) override;
    void RefreshBounds() override;
    bool BoundsMayChange() const override { return true; }
    bool TestRay(const RayQuery &query, RayHit &hit) override;
    ModelInstance *GetModel() override { return mModel; }
    PhysicsComponent *GetBody() override { return mBody; }
    void Attach(WorldObject *outer, AttachContext &context) override;
    ModelObject *FindLocatorModel(NameHash key) override;
    void MarkDirty() override;
    void JoinUpdateList() override;
    WorldObject *FindByBodyId(i32 id) override;
    void Update() override;
    void HandleEvent(u32 event) override;
    /// Sets the position of its clip, if the template saves that.
    void SetValue(f32 value) override;
    f32 GetClipPosition() const;

private:
    void StartClip(const CompoundObject *compound);
    void CreateBody();
    void DestroyBody();
    void PlaceBody(const Vector3 &position, const Matrix3 &orientation);
    void ChooseBodyKind();
    void RefreshBodyActivity();
    void UpdateDrawnTree();
    bool IsPoseDelayed() const;
    void PlaceModel(const Vector3 &position, const Matrix3 &orientation);
    void AskForPhysicsBlock(AttachContext &context);
    void ScheduleClipEnd();
    void UpdateGlow();

    ModelInstance *mModel = nullptr;
    GlowOverride mGlow;
    PhysicsComponent *mBody = nullptr;
    Bounds mBounds;
    f32 mStartTime;
    u8 mDrawingLevel = 0;
    bool mHasBounds = false;
    bool mAwaitsClipEnd = false; // its end triggers something
    u32 mClipPlayer = 0;         // node of its animation; 0: it has no clip, or isn't attached yet
    f32 mClipStart = 0;          // position where the clip begins
    u32 mDrawnPath = kNoPath;    // in the record's tree
};
}
