#pragma once

// The objects of a scene, which follow tracks. A plain one is a position for others to look at or to be attached to. A
// camera shows the picture; characters are in cutscene_character.h.

#include "core/maths/noise.h"
#include "render/core/view_drivers.h"
#include "scenes/cutscene.h"
#include "scenes/cutscene_track.h"
#include "scenes/scene_fields.h"

namespace Kovra
{
class PhysicsComponent;
struct AnimationClip;

/// Stored numbers.
enum class SceneObjectType : u32
{
    Camera,
    Plain,
    Character,
};

class CutsceneSceneObject
{
public:
    enum Flag : u32
    {
        ClockStands = 0x1, // it keeps its first position
        HasBody = 0x2,     // which pushes others aside
        LoopsCameraClip = 0x10000,
        AimsDuringClip = 0x20000000,
    };

    explicit CutsceneSceneObject(CutsceneObject &scene, SceneObjectType type = SceneObjectType::Plain)
        : mScene(scene), mType(type)
    {
    }
    virtual ~CutsceneSceneObject();
    CutsceneSceneObject(const CutsceneSceneObject &) = delete;
    CutsceneSceneObject &operator=(const CutsceneSceneObject &) = delete;

    virtual void Begin();
    /// Called when all others have begun.
    virtual void BeginItems() {}
    virtual void End();
    virtual void Update(f32 dt);
    virtual void SubmitForDrawing() {}
    virtual void AddShadows() {}
    /// Returns the ClipTag bits of the clips that play on it.
    virtual u32 GetAnimationFlags() { return 0; }
    virtual void TransferFields(SceneFields &fields) const;

    bool IsCamera() const { return mType == SceneObjectType::Camera; }
    virtual CutsceneCamera *AsCamera() { return nullptr; }
    virtual CutsceneCharacter *AsCharacter() { return nullptr; }

    const Vector3 &GetPosition() const { return mPosition; }
    const Matrix3 &GetOrientation() const { return mOrientation; }
    /// Returns the point that cameras look at.
    virtual Vector3 GetLookAtPoint() const { return mPosition; }
    /// Returns true while somebody carries it: its own tracks don't count then.
    bool IsCarried() const { return mIsCarried; }
    void SetCarried(bool isCarried) { mIsCarried = isCarried; }
    void Place(const Vector3 &position, const Matrix3 &orientation);

    CutsceneObject &mScene;
    const SceneObjectType mType;
    DynamicString mName;
    u32 mFlags = 0;
    EntityId mEntity = kNoEntity;     // that it stands for
    EntityId mControlled = kNoEntity; // is hidden while the scene plays it
    CutsceneTrackList mTracks;

    /// Hides the entity that it plays, or shows that again.
    void BindEntity(bool isOn);

protected:
    /// Makes the body's shape. Returns false if it gets no body.
    virtual bool ShapeBody(PhysicsComponent &) { return false; }
    /// Returns metres a second, on its own clock.
    f32 GetSpeed() const { return mTracks.GetCurrent() ? mTracks.GetCurrent()->GetSpeed(mTime) : 0; }

    f32 mTime = 0; // seconds
    Vector3 mPosition;
    Matrix3 mOrientation;

private:
    void MoveBody();

    bool mIsCarried = false;
    bool mWaitsForEntity = false; // it isn't there yet
    bool mHasHidden = false;
    PhysicsComponent *mBody = nullptr;
};

class CutsceneCamera final : public CutsceneSceneObject
{
public:
    enum ViewFlag : u32
    {
        SetsNear = 2,
        SetsFar = 4,
    };

    explicit CutsceneCamera(CutsceneObject &scene) : CutsceneSceneObject(scene, SceneObjectType::Camera) {}

    void Begin() override;
    void Update(f32 dt) override;
    void End() override;
    void TransferFields(SceneFields &fields) const override;
    CutsceneCamera *AsCamera() override { return this; }

    /// Plays a clip that moves the camera on top of its tracks. index: in the scene's list of clips; SceneNames::kNone
    /// ends it.
    void PlayCameraAnimation(i32 index, f32 startTime);
    void BlendShake(const NoiseRotation &shake, f32 seconds);

    f32 mFieldOfView = 0.7f;                // vertical, of the picture between its bars, radians
    CutsceneSceneObject *mTarget = nullptr; // that it looks at
    DynamicString mTargetName;
    f32 mNear = 0.25f, mFar = 1000;
    u32 mViewFlags = 0;
    NoiseRotation mShake{.mFrequency = 4, .mAngles = {0.1f, 0.1f, 0.05f}, .mLeastStrength = 0.2f};
    Vector2 mLookLimits; // radians; stored, and changed by events
    f32 mBlendTime = 0;  // seconds to blend from the player's view to the first picture

private:
    void Aim();
    void ApplyClip();
    void Shake(f32 dt);
    void GiveView();

    CameraView mStartView;
    f32 mFieldOfViewBefore = 0; // before events changed it
    Vector2 mLookLimitsBefore;

    const AnimationClip *mClip = nullptr;
    f32 mClipStart = 0; // on the scene's clock

    NoiseRotation mShakeFrom, mShakeTo;
    f32 mShakeStart = 0, mShakeEnd = 0; // on its own clock
    f32 mShakePhase = 0;
};

/// For cameras, and for events that change their shake.
void TransferShake(SceneFields &fields, const NoiseRotation &shake);

/// Returns null for an unknown type.
CutsceneSceneObject *CreateSceneObject(SceneObjectType type, CutsceneObject &scene);
}
