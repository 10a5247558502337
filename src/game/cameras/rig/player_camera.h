#pragma once

#include "core/maths/scalar.h"
#include "game/cameras/rig/third_person_camera.h"

namespace Kovra
{
class ViewPointClient;

/// The camera of a player without a living character. It shows the level from its view points; after a death how it
/// happened and who did it, then his friends.
class PlayerCamera : public ThirdPersonCamera
{
public:
    enum class Mode : i32
    {
        Spectate,   // others of his team; the keys for items go from one to the next
        ViewPoints, // of the level; the same keys
        Death,      // of his character
        NotStarted, // his character's own camera is used
    };

    explicit PlayerCamera(EntityId target) : ThirdPersonCamera(target) {}

    /// Returns true while the player watches others, or his own death. The camera of his character has to wait.
    bool IsWatching() const { return mMode == Mode::Spectate || mMode == Mode::Death; }
    /// The friend through whose eyes the player sees; kNoEntity for none.
    EntityId GetWatchedFriend() const { return mMode == Mode::Spectate ? mShown : kNoEntity; }
    /// Starts where the character's camera is.
    void TakeOverCharacterCamera(const ThirdPersonCamera &camera, EntityId killer);
    void StartSpectating();
    void UpdateThirdPersonCamera() override;

private:
    enum class DeathPhase : u8
    {
        Body,
        Killer,
        KillerLost,
        FreeLook,
    };

    /// From the blueprint "DeathCamera" of the category "Player".
    struct DeathTuning
    {
        f32 mBodyTime = 2, mKillerTime = 2; // seconds
        f32 mLostSightLimit = 2;            // seconds that the killer may be hidden
        f32 mSightCheckDistance = 10;       // obstacles farther away don't count
        f32 mCloseDistance = 5;             // nearer ones aren't magnified
        f32 mKillerFov = 50 * kDegree;
        f32 mTurnRate = 2, mTurnRateAfterLoss = 1; // a second
    };

    void BeginWhereItIs(const ThirdPersonCamera &camera);
    void SpectateStep();
    void ViewPointStep();
    void TrackNearest(const ViewPointClient &point, Vector3 &direction);
    void DeathStep();
    void RiseAbove(const ActorClient &body, f32 time);
    void EnterPhase(DeathPhase phase, f32 time);
    void LookAtKiller(f32 time);
    void TurnTo(const Vector3 &direction, f32 rate);
    void LookFreely(f32 time);

    Mode mMode = Mode::NotStarted;
    EntityId mShown = kNoEntity;   // the friend or the view point
    EntityId mTracked = kNoEntity; // the character that a view point turns to
    f32 mRestTime = 0;             // seconds for which a fallen friend is still shown

    DeathTuning mDeath;
    DeathPhase mPhase = DeathPhase::Body;
    f32 mPhaseTime = 0; // seconds left
    f32 mLostSightTime = 0;
    EntityId mKiller = kNoEntity;
    Vector3 mKillerDirection; // in which he was last seen
    Vector3 mDeathPlace;
    bool mIsPulledToDeathPlace = false; // only from there the killer can be seen
};
}
