#pragma once

// One stage of a bullet camera: the shot leaving the rifle, the flight, the hit. Each class places camera and bullet in
// its own way; its values come from a blueprint of the category "BulletCamPhase", whose attribute "Type" names the
// class (stage_table.cpp).
//
//     Init -> Link -> BuildPath (false: it can't play this shot) -> Enter -> each frame ConsumeTime and GetCameraPose
//          -> Leave
//
// Times are real seconds, distances metres along the flight, angles radians. Main thread.

#include "animation/character/direction_smoother.h"
#include "core/maths/matrix.h"
#include "core/text/name_hash.h"
#include "game/cameras/bulletcam/path_segments.h"
#include "game/cameras/bulletcam/victim_view.h"

namespace Kovra
{
class BulletCam;
struct Blueprint;

inline constexpr NameHash kBulletCamCategory = HashName("BulletCam");
inline constexpr NameHash kPhaseCategory = HashName("BulletCamPhase");

/// What the shot has chosen; null where it has none.
struct StagePresets
{
    const Blueprint *mStartUp = nullptr, *mTravel = nullptr, *mHit = nullptr;
};

struct StagePose
{
    Vector3 mBulletPosition;
    Vector3 mBulletDirection;
    Vector3 mPosition; // of the camera
    Matrix3 mOrientation;
};

class BulletCamShot
{
public:
    explicit BulletCamShot(BulletCam &owner) : mOwner(owner) {}
    virtual ~BulletCamShot() = default;
    BulletCamShot(const BulletCamShot &) = delete;
    BulletCamShot &operator=(const BulletCamShot &) = delete;

    virtual void Init(const StagePresets &presets) = 0;
    /// Null at the ends.
    virtual void Link(const BulletCamShot * /*previous*/, const BulletCamShot * /*next*/) {}
    virtual bool BuildPath() { return HasDuration(); }

    virtual void Enter() { mElapsed = 0; }
    virtual void Leave() {}
    /// False: it has ended, and `time` is what it didn't use.
    virtual bool ConsumeTime(f32 &time) { return AdvanceStageTime(time); }
    virtual void GetCameraPose(StagePose &pose) = 0;
    /// The bullet has passed a body and flies on.
    virtual void OnFlightLegAdvanced() {}

    // On which side of the line of flight the camera stands.
    virtual void MirrorSide() {}
    virtual bool GetStartSide() const;
    virtual bool GetEndSide() const;

    virtual f32 GetTimeScale() const { return mTimeScale; }
    /// How fast the bullet spins, radians a second.
    virtual f32 GetTravelRate() const { return mSpinRate; }
    virtual f32 GetFieldOfView() const;
    // Where the stage takes the bullet over, and where it hands it on.
    virtual f32 GetStartDistance() const { return 0; }
    virtual f32 GetEndDistance() const { return 0; }
    virtual bool AllowsRicochet() const { return true; }

    // What is seen of the victim's inside: along the bullet's way, and of the first part.
    virtual bool UsesVictimParts() const { return false; }
    virtual VictimCut GetFocus() const { return {}; }
    virtual VictimCut GetExitFocus() const { return {}; }

    f32 GetDuration() const { return mDuration; }
    f32 GetElapsed() const { return mElapsed; }

protected:
    static constexpr f32 kShortest = 0.00001f; // seconds and metres: less is nothing

    void ReadPreset(const Blueprint *preset);
    bool HasDuration() const { return mDuration > kShortest; }
    bool AdvanceStageTime(f32 &time);
    /// Of the stage's time, 0 to 1.
    f32 GetProgress() const { return HasDuration() ? mElapsed / mDuration : 1; }

    /// Whether a camera can go from start to end and see the target all the while. Where a part of the way is free, and
    /// enough for the stage, the ends move there.
    bool CheckCameraPath(Vector3 &start, Vector3 &end, const Vector3 &target, EntityId ignored) const;

    BulletCam &mOwner;
    f32 mDuration = 0;
    f32 mElapsed = 0;
    f32 mTimeScale = 0;
    f32 mSpinRate = 0;
    f32 mFirstFov = 0, mLastFov = 0;
    f32 mFirstOffset = 0, mLastOffset = 0; // each class gives them a meaning
    f32 mLeastClear = 1;                   // part of the camera's way
};

inline f32 Interpolate(f32 from, f32 to, f32 part)
{
    return from + (to - from) * part;
}

/// A part of a way, 0 to 1, that a box of this half size can go.
f32 SweepFreePart(const Vector3 &from, const Vector3 &to, f32 halfSize, EntityId ignored,
                  EntityId alsoIgnored = kNoEntity);

// Attributes of a preset, in the units of the code.
f32 ReadStageFloat(const Blueprint *preset, const char *name, f32 otherwise = 0);
f32 ReadStageAngle(const Blueprint *preset, const char *name, f32 otherwiseDegrees = 0);

/// Null for a type that no class has, and without memory. The caller deletes it.
BulletCamShot *CreateBulletCamStage(const Blueprint *preset, BulletCam &owner);
}
