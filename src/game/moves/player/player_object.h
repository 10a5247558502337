#pragma once

// The player at this machine: which character he controls, and the cameras and controls that he does it with.
//
// Main thread.

#include "entity/core/client_object.h"
#include "game/cameras/bulletcam/bullet_cam.h"
#include "game/cameras/bulletcam/bullet_cam_frequency.h"
#include "game/cameras/rig/player_camera.h"
#include "game/moves/player/player_controller.h"
#include "game/moves/player/tagging.h"

namespace Kovra
{
/// How much the enemies know of the players: the highest level that any of them has, 0 to 3.
struct AwarenessRecord
{
    i32 mLevel = 0;
    f32 mElapsed = 0;
};

class PlayerObject : public PlayerObjectBase
{
public:
    static constexpr u16 kClass = 0x8002;

    PlayerObject();
    ~PlayerObject() override;

    /// Returns true while he has a character and the level runs.
    bool IsPlaying() const { return mIsActive; }
    EntityId GetControlledEntity() const { return mControlledEntity; }
    /// kNoEntity takes his character away.
    void SetControlledEntity(EntityId character);
    /// Call it when the level restarts.
    void ResetPlayerObject();

    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;

    /// Asks the host for a new character. onlyIfAllowed: not before its time, nor twice. Returns true while the host
    /// hasn't answered.
    bool RequestRespawn(bool onlyIfAllowed);

    PlayerCamera mCamera;
    BulletCam mBulletCam;
    BulletCamFrequency mBulletCamFrequency;
    PlayerController mController;
    TaggingObject mTagging;
    f32 mPausedTime = 0; // real seconds
    bool mHasAskedForRespawn = false;
    f32 mRespawnCountdown = 0; // seconds

private:
    void UpdateRespawn();

    bool mIsActive = false;
    EntityId mControlledEntity = kNoEntity;
    AwarenessRecord mAwareness;
};

/// Values for the HUD about the player's respawn.
struct RespawnDisplay
{
    bool mShowsMessage = false;
    bool mShowsTimer = false;
    i32 mSeconds = 0;
};
extern RespawnDisplay gRespawnDisplay;

/// Returns null outside levels, and on a machine without players.
PlayerObject *GetLocalPlayer();
/// Replaces the existing one.
void CreateLocalPlayer();
void DestroyLocalPlayer();

/// Returns the player's id, not his character's. kNoEntity without a player.
EntityId GetLocalPlayerEntityId();
/// Gets the players of other machines; kNoEntity where there is none.
void GetOtherPlayerIds(EntityId (&outIds)[3]);
bool IsBulletCamActive();
}
