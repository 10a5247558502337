#pragma once

// The bullet camera. After a shot that is worth it the player flies with his bullet: time slows down, the bullet leaves
// the rifle, flies, and hits. Then the game goes on as before.
//
//     player.mBulletCam.StartBulletCam(shot); // false: this one can't be shown
//     UpdateThirdPersonCamera                 // once a frame, moves it too
//     StopBulletCam(true)                     // by itself at the end, and when the player skips it
//
// While it runs, it owns the game's time scale, keeps shooter and victims where the bullet will hit them, and holds
// back the effects of the shot (shot_messages.h) until the bullet arrives.
//
// In a co-op game the shooter's friends see it too (bullet_cam_record.h), and time is slow for all of them. Data can
// reserve a set of shots for the shooter.
//
// In a match only the shooter sees it. It is short, and changes nothing for the others: time goes on, the hit counts as
// soon as without it, and he can be hurt. On his machine the victim falls when the bullet arrives in the picture.
//
// Up to three stages play one after the other (bullet_cam_shot.h). shot_choice.cpp chooses them, from blueprints:
//
//     "BulletCam"       a set of shots, "Sequence.01" and so on; the victim's blueprint names it
//     "BulletCam"       a shot: stages to choose from, "StartUp.01", "Travel.01", "Hit.01"
//     "BulletCamPhase"  a stage
//
// Main thread.

#include "audio/sounds/play_sound.h"
#include "game/cameras/bulletcam/bullet_cam_record.h"
#include "game/cameras/bulletcam/flying_bullet.h"
#include "game/cameras/bulletcam/path_segments.h"
#include "game/cameras/bulletcam/victim_view.h"
#include "game/cameras/rig/third_person_camera.h"

namespace Kovra
{
class BulletCamShot;
struct Blueprint;
struct StagePresets;

/// A shot that a bullet camera could show.
struct BulletCamRequest
{
    Span<const BulletPathSegment> mPath;
    EntityId mShooter = kNoEntity;
    i32 mShot = 0; // serial; its messages are held back
    NameHash mBlueprint = 0;
    f32 mScore = 0;          // better shots have more stages to choose from
    bool mIsPrivate = false; // only the shooter sees it, and the others go on meanwhile
    const BulletCamRecord *mRecord =
        nullptr; // of another machine's, to show the same; it needs a blueprint and path, too
};

class BulletCam final : public ThirdPersonCamera
{
public:
    BulletCam();
    ~BulletCam() override;
    BulletCam(const BulletCam &) = delete;
    BulletCam &operator=(const BulletCam &) = delete;

    bool StartBulletCam(const BulletCamRequest &request);
    /// isFinished: the remaining effects of the shot take place now; else they are dropped, because the level ends.
    /// Does nothing if no bullet camera runs.
    void StopBulletCam(bool isFinished);
    bool IsActive() const { return mStageIndex < mStageCount; }
    void UpdateThirdPersonCamera() override;
    bool GetScopeNearDistance(f32 &) const override { return false; }
    /// In real seconds.
    f32 GetRemainingTime() const;
    /// Returns true if it holds this character, or follows his shot.
    bool IsHolding(EntityId character) const;
    i32 GetShot() const { return IsActive() ? mShot : -1; }

    // Within a frame: before objects draw themselves, and after.
    void BeginDrawing() { mVictimView.BeginDrawing(); }
    void DrawBullet();

    // For its stages.
    Span<const BulletPathSegment> GetPath() const { return {mSegments, mSegmentCount}; }
    /// Returns the hit that is worth a bullet camera, or kMostBulletSegments if there is none.
    u32 FindTriggerSegment() const;
    /// Finds a locator of the weapon in the shooter's hands, else of the shooter. Returns false if there is none.
    bool FindShooterPlace(NameHash locator, Vector3 &outPosition, Matrix3 &outOrientation) const;
    EntityId GetShooter() const { return mShooter; }
    EntityId GetVictim() const { return mVictim; }
    bool IsMirrored() const { return mIsMirrored; }
    bool IsPrivate() const { return mIsPrivate; }
    /// Direction from the victim to where the bullet comes from.
    const Vector3 &GetSideDirection() const { return mSideDirection; }
    /// Direction from which the camera sees the victim's first part. Without parts the side direction.
    const Vector3 &GetVictimPartDirection() const;
    VictimView &GetVictimView() { return mVictimView; }
    void ShowVictimPart(u32 index);
    const Vector3 &GetBulletPlace() const { return mBulletPosition; }

    // The leg of the flight: from the muzzle to the victim, then from body to body.
    const Vector3 &GetFlightStart() const { return mFlightStart; }
    const Vector3 &GetFlightEnd() const { return mFlightEnd; }
    const Vector3 &GetFlightDirection() const { return mFlightDirection; }
    f32 GetFlightLength() const { return mFlightLength; }
    /// Index of the segment at its end.
    u32 GetFlightCursor() const { return mFlightCursor; }
    void AdvanceFlightLeg();

    /// Finds where the bullet leaves the body that it enters at a segment. Returns false if it stays inside.
    bool FindExitPoint(u32 segment, Vector3 &outPoint) const;
    /// Lets the hit take effect.
    void OnBulletImpact(u32 segment);
    void OnBulletExit(u32 segment);
    /// Lets the shooter move again.
    void ReleaseShooter();
    /// Makes the next body on the path the victim.
    void TakeVictimFromCursor();

    void StartLoopSound(NameHash sound);
    void StartFlightSound(NameHash sound);

private:
    bool Prepare(const BulletCamRequest &request);
    const Blueprint *PrepareVictimParts(const Blueprint *blueprint);
    void ShowToOthers(const BulletCamRequest &request, const Blueprint &blueprint, f32 score) const;
    bool MayWatch() const;
    void HoldTargets();
    void ReleaseTarget(EntityId target) const;
    void ReleaseTargets();
    void PlayWeaponClip() const;
    bool ChooseShot(const Blueprint &blueprint, f32 &score);
    bool ChooseStages(const Blueprint &shot, f32 score);
    bool TryStages(const Blueprint &shot);
    bool BuildStages();
    void AddStage(const StagePresets &presets, const Blueprint *preset);
    void Mirror();
    void DeleteStages();
    bool BuildFlightLeg();
    bool FollowVictim(BulletCamShot &stage);
    void AdvanceStages(f32 time);
    void AdvanceBullet();
    void TakePose();
    void ApplyTimeScale() const;
    void PlayPhaseSound(NameHash attribute);

    EntityId mShooter = kNoEntity;
    EntityId mVictim = kNoEntity;
    i32 mShot = 0;
    BulletPathSegment mSegments[kMostBulletSegments];
    u32 mSegmentCount = 0;
    u32 mRicochetCount = 0;

    BulletCamShot *mStages[3] = {};
    u32 mStageCount = 0;
    u32 mStageIndex = 0;
    StageNumbers mChosen;
    bool mDropsStartUp = false;
    const BulletCamRecord *mRecord = nullptr; // while it starts
    NameHash mStartUpPreset = 0, mTravelPreset = 0, mHitPreset = 0;
    NameHash mWeaponClip = 0;
    f32 mOutroTime = 0; // seconds before the end
    NameHash mOutroSound = 0;
    bool mIsPrivate = false;
    EntityId mLastVictim = kNoEntity;
    f32 mLastStart = -1e30f;  // game clock
    bool mIsRunning = false;  // it holds something
    bool mIsUpdating = false; // a stage runs: it can't be deleted

    u32 mFlightCursor = 0;
    u32 mPassedSegment = 0;
    Vector3 mFlightStart, mFlightEnd, mFlightDirection;
    f32 mFlightLength = 0;

    Vector3 mBulletPosition, mBulletDirection;
    Vector3 mSideDirection;
    VictimView mVictimView;
    bool mIsMirrored = false;
    FlyingBullet mBullet;

    SoundHandle mLoopSound = kNoSound, mFlightSound = kNoSound;
    SoundHandle mHitSound = kNoSound, mLastSound = kNoSound; // of the first hit, and before the end
    bool mHasPushedMix = false;
};

/// Returns the bullet camera of this machine's player, or null without a player.
BulletCam *GetBulletCam();
/// Returns true if a bullet camera holds this character, or follows his shot. He can't be hurt meanwhile.
bool IsHeldByBulletCam(EntityId character);

/// A step of start-up: protection for characters held by a bullet camera, console names.
void StartBulletCams();
/// An update task: posts the messages of shots whose bullets have arrived.
void UpdateShotMessages();
/// Call it before the world is torn down: drops all effects that still wait.
void ResetBulletCam();
}
