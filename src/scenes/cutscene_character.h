#pragma once

// A character in a cutscene: he has a model of his own, with clips that events start, a face, and the things that he
// carries. The level's character whom he plays is hidden meanwhile.

#include "animation/facial_animation.h"
#include "render/models/draw_list.h"
#include "render/models/model_instance.h"
#include "render/models/xray_cutaway.h"
#include "scenes/scene_objects.h"

namespace Kovra
{
class AnimationClipPlayer;
class AnimationEntries;
class CutsceneTrackItem;

class CutsceneCharacter final : public CutsceneSceneObject, private PoseRig, private DrawHook
{
public:
    enum Motion : u32
    {
        KeepsClipSpeed = 0x10000000,    // else his steps fit the speed of his track
        IgnoresRootMotion = 0x40000000, // else clips move him on while his track stands
    };
    enum Display : u32
    {
        NeverDrawn = 0x1,
        BeginsHidden = 0x2,
        HasFixedLight = 0x4,
        IsHidden = 0x8,
    };

    /// How a clip is played.
    struct ClipRequest
    {
        i32 mClip = SceneNames::kNone;
        f32 mTime = 0;  // when it begins, on the scene's clock
        u32 mFlags = 0; // of AnimationNode
        f32 mFadeIn = 0;
        f32 mOffset = 0; // seconds of delay
        bool mHasRange = false;
        f32 mFrom = 0, mTo = 1; // fractions of the clip; backwards if the first is greater
    };
    struct LayerRequest : ClipRequest
    {
        f32 mWeight = 1;
        f32 mFadeOut = 0;
        bool mStays = false; // else removed when it has ended
    };

    explicit CutsceneCharacter(CutsceneObject &scene) : CutsceneSceneObject(scene, SceneObjectType::Character) {}
    ~CutsceneCharacter() override;

    void Begin() override;
    void BeginItems() override;
    void End() override;
    void Update(f32 dt) override;
    void SubmitForDrawing() override;
    void AddShadows() override;
    u32 GetAnimationFlags() override;
    /// Returns his eyes, or his middle.
    Vector3 GetLookAtPoint() const override;
    void TransferFields(SceneFields &fields) const override;
    CutsceneCharacter *AsCharacter() override { return this; }

    /// Returns null while the scene doesn't play, and if the character has no model.
    ModelInstance *GetModel() const { return mModel; }

    /// Plays a clip in place of the one before.
    void PlayAnimation(const ClipRequest &request);
    /// Plays a clip on top of the others. Returns its node, or 0 if there is no such clip.
    u32 PlayLayer(const LayerRequest &request);
    void FinishLayer(u32 node, f32 fadeOut);
    void StopAnimation(u32 node);
    void PlayFacial(NameHash clip, bool loops);
    /// set: name of a set of things and effects that models can wear.
    void SetAttachment(u32 set, bool isOn);
    void SetHidden(bool isHidden);

    /// Cuts his model open, from one locator towards another. seconds: since the cut began.
    void GrowXRay(GrowingCut cut, NameHash from, NameHash to, f32 seconds);
    void EndXRay();
    /// Shows him through somebody else's x-ray. Null: through his own again.
    void BorrowXRay(CutsceneCharacter *owner) { mXRayOwner = owner; }

    /// motion: flags of Motion.
    void SetMotion(u32 motion) { mCurrentMotion = motion; }

    template <class Item>
    Item &AddItem(const char *locator)
    {
        auto *item = new Item(*this);
        item->mLocator.AssignText(locator);
        mItems.GrowAndAppend(item);
        return *item;
    }

    i32 mModels[3] = {SceneNames::kNone, SceneNames::kNone, SceneNames::kNone}; // his parts, in the scene's list
    i32 mClip = SceneNames::kNone;                                              // that he begins with
    u32 mMotion = IgnoresRootMotion;
    u32 mDisplay = 0;
    u32 mFaceRig = 0;
    DynamicArray<CutsceneTrackItem *> mItems{};

private:
    void ApplyToPose(ModelInstance &instance) override;
    bool TakeInstance(ModelInstance &instance) override;
    void OnOpaqueDrawn() override;
    void OnTranslucentDrawn() override { OnOpaqueDrawn(); }
    XRayCutaway *FindXRay() const;
    bool ShapeBody(PhysicsComponent &body) override;
    AnimationClipPlayer *AddClip(const ClipRequest &request, u32 priority, AnimationWeightModifier *link);
    AnimationClipPlayer *FindMainClip() const;
    void FitSteps();
    void AdvancePose();
    void FollowRootMotion();
    void UpdateFace(f32 dt);

    ModelInstance *mModel = nullptr;
    AnimationEntries *mWorn = nullptr;
    FacialAnimation *mFace = nullptr;
    Blink mBlink;
    XRayCutaway *mXRay = nullptr;
    CutsceneCharacter *mXRayOwner = nullptr; // whose x-ray shows him, if not his own
    EntityCollisionShape *mShape = nullptr;  // of his body, where his model has none
    u32 mCurrentMotion = 0;
    bool mIsHidden = false;
    u32 mNextSight = 0; // frame of the next visibility test
    u32 mMainClip = 0;  // node
    f32 mPoseTime = 0;  // of the scene, up to which his clips have been played
};

/// Transfers the parts of a model: up to three indices of the scene's list.
void TransferModelParts(SceneFields &fields, const i32 (&models)[3]);
/// Returns null if the first part isn't loaded.
ModelInstance *MakeSceneModel(const CutsceneObject &scene, const i32 (&models)[3]);
}
