#pragma once

#include "audio/sounds/play_sound.h"
#include "core/containers/dynamic_array.h"
#include "core/maths/bounds.h"
#include "effects/effect_types.h"
#include "effects/particles/element_instance.h"

namespace Kovra
{
struct EffectTemplate;
struct RenderLight;
struct SpawnShape;
struct Spline;
class TrailElement;

/// A running effect. Other subsystems know it only by its handle.
class EffectInstance
{
public:
    EffectInstance(EffectHandle handle, u32 spawnFlags) : mHandle(handle), mSpawnFlags(spawnFlags) {}
    ~EffectInstance();
    EffectInstance(const EffectInstance &) = delete;
    EffectInstance &operator=(const EffectInstance &) = delete;

    /// Returns false if nothing of it will ever be visible.
    [[nodiscard]] bool InitEffectInstance(const Vector3 &position, const Matrix3 &orientation, NameHash effect,
                                          const SpawnShape *shape, EntityId owner);

    // Main thread, while no update runs.
    void MoveEffectInstance(const Vector3 &position, const Matrix3 *orientation, bool carry);
    void StopEffectInstance(bool immediate);
    void RestartEffectElements();
    void SetEffectElapsed(f32 elapsed);
    void FreezeElements();
    void SetTrailPoints(Span<const Vector3> points);
    void SetTrailOpacity(f32 opacity);
    void ComputeEffectBounds();
    void UpdateEffectSound();
    void UpdateLight();
    /// Prepares an update with what only the main thread may do: bounds, and whether anybody sees them.
    void PrepareUpdate();

    /// Updates the effect for one frame. Any worker.
    void Update();

    bool IsUpdated() const { return mState == EffectState::Running || mState == EffectState::Stopping; }
    bool IsVisible() const { return mVisibleViews != 0; }
    f32 GetElapsed() const { return mElapsed; }
    const Bounds &GetBounds() const { return mBounds; }
    const EffectTemplate *GetTemplate() const { return mTemplate; }
    const DynamicArray<ElementInstance *> &GetElements() const { return mElements; }

    const EffectHandle mHandle;
    const u32 mSpawnFlags;
    EffectState mState = EffectState::Finished;
    EffectBucket mBucket = EffectBucket::Scene;
    bool mIsHidden = false;
    bool mUpdatesInPass = false;
    bool mHasPlane = false;
    EffectScales mScales;

    // Read by its elements.
    Vector3 mPosition;
    Matrix3 mOrientation;
    Vector3 mMoveDelta; // of this frame, where particles are left behind
    Vector3 mPlanePoint, mPlaneNormal;
    const Spline *mPath = nullptr;
    Vector3 mProbeColour = {1, 1, 1}; // of the light around it, for lit particles
    u8 mVisibleViews = 0xFF;          // at the last update
    f32 mStopAt = 1e30f;              // fraction of its pass at which it ends at once

private:
    void CreateElements(const SpawnShape *shape);
    void LinkFollowers();
    TrailElement *GetTrail(u32 index) const;
    void SetForetoldBounds(const Bounds &box);
    void PlaceElement(u32 index, const Vector3 &position, const Matrix3 *orientation, bool carry);
    void PrewarmEffectElements();
    void AdvancePass(f32 seconds);
    void UpdateElements();
    bool HasLiveElement() const;
    void Finish();
    void MoveBoundsTo(const Vector3 &position);
    void StretchBounds();
    void AgeMovingBox(f32 seconds);
    void FindVisibleViews();
    void SampleProbe();
    RenderLight *PrepareEffectLights();
    void ReleaseEffectLights();
    void UpdateSingleLight();
    void UpdateParticleLights();
    void StartEffectSound();

    const EffectTemplate *mTemplate = nullptr;
    DynamicArray<ElementInstance *> mElements; // null where one has no data
    DynamicArray<RenderLight *> mLights;
    SoundHandle mSound = kNoSound;
    EntityId mOwner = kNoEntity;
    f32 mElapsed = 0; // 0 to 1 of its pass
    f32 mMaxParticleLife = 0;
    bool mSitsAtOrigin = false; // offsets of the elements don't count
    bool mWantsSound = false;
    bool mWantsPrewarming = true;
    bool mWasVisible = false;
    bool mIsLit = false;
    u32 mFramesUnprobed = 0;
    bool mIsProbed = false;
    Vector3 mProbePlace;

    // Bounds are predicted when it starts, and stretched over its path in the last seconds.
    Bounds mBounds;
    Bounds mLocalBounds; // around its position
    Bounds mMovingBox, mPreviousMovingBox;
    bool mHasMovingBox = false;
    f32 mMovingBoxTimer = 0;
    f32 mInheritedReach = 0; // seconds for which particles continue the motion of the effect
    u32 mNextVisibilityTest[4] = {};
};

/// Sets up the light of a particle or of a whole effect.
void FillEffectLight(RenderLight &light, const EffectTemplate &effect, f32 time, const Vector3 &position);
}
