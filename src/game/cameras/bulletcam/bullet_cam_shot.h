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

/// The blueprints chosen for a shot; null where it has none.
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
    /// previous and next are null at the ends.
    virtual void Link(const BulletCamShot * /*previous*/, const BulletCamShot * /*next*/) {}
    virtual bool BuildPath() { return HasDuration(); }

    virtual void Enter() { mElapsed = 0; }
    virtual void Leave() {}
    /// Returns false if the stage has ended. `time` is then what it didn't use.
    virtual bool ConsumeTime(f32 &time) { return AdvanceStageTime(time); }
    virtual void GetCameraPose(StagePose &pose) = 0;
    /// Called when the bullet has passed a body and flies on.
    virtual void OnFlightLegAdvanced() {}

    // On which side of the line of flight the camera stands.
    virtual void MirrorSide() {}
    virtual bool GetStartSide() const;
    virtual bool GetEndSide() const;

    virtual f32 GetTimeScale() const { return mTimeScale; }
    /// How fast the bullet spins, radians a second.
    virtual f32 GetTravelRate() const { return mSpinRate; }
    virtual f32 GetFieldOfView() const;
    // Distances at which the stage takes over the bullet, and hands it on.
    virtual f32 GetStartDistance() const { return 0; }
    virtual f32 GetEndDistance() const { return 0; }
    virtual bool AllowsRicochet() const { return true; }

    // Where the victim's inside is shown: along the bullet's path, and at the first part.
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
    /// Progress of the stage, 0 to 1.
    f32 GetProgress() const { return HasDuration() ? mElapsed / mDuration : 1; }

    /// Returns true if a camera can go from start to end and see the target all the while. If only a part of that path
    /// is free, but enough for the stage, start and end move there.
    bool CheckCameraPath(Vector3 &start, Vector3 &end, const Vector3 &target, EntityId ignored) const;

    BulletCam &mOwner;
    f32 mDuration = 0;
    f32 mElapsed = 0;
    f32 mTimeScale = 0;
    f32 mSpinRate = 0;
    f32 mFirstFov = 0, mLastFov = 0;
    f32 mFirstOffset = 0, mLastOffset = 0; // each class gives them a meaning
    f32 mLeastClear = 1;                   // part of the camera's path
};

inline f32 Interpolate(f32 from, f32 to, f32 part)
{
    return from + (to - from) * part;
}

/// Returns the part of a path, 0 to 1, that a box of this half size can go.
f32 SweepFreePart(const Vector3 &from, const Vector3 &to, f32 halfSize, EntityId ignored,
                  EntityId alsoIgnored = kNoEntity);

// Read attributes of a preset, in the units of the code.
f32 ReadStageFloat(const Blueprint *preset, const char *name, f32 otherwise = 0);
f32 ReadStageAngle(const Blueprint *preset, const char *name, f32 otherwiseDegrees = 0);

/// Returns null if no class has the preset's type, or if out of memory. The caller takes ownership.
BulletCamShot *CreateBulletCamStage(const Blueprint *preset, BulletCam &owner);
}
