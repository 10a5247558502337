#pragma once

#include "data/fort/fort_plan.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/core/base_entity.h"
#include "entity/core/class_instance_table.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/moves/framework/game_move.h"
#include "game/moves/player/control_options.h"
#include "game/moves/player/key_commands.h"
#include "game/moves/player/player_controller.h"
#include "physics/collision/clearance.h"
#include "physics/collision/ray_cast.h"
#include "physics/physics_component.h"
#include "tests/support/game_driver.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace Kovra
{
inline constexpr f32 kStep = 1.0f / 6; // seconds between two changes of the input

/// Controls the fort's soldier with keyboard and mouse, and checks after every frame that he and the camera are in
/// valid places.
class Soldier
{
public:
    /// For pictures see Look().
    explicit Soldier(f32 frameRate, bool takesPictures = false)
        : mGame({.mWidth = takesPictures ? 640 : 160, .mHeight = takesPictures ? 360 : 90, .mDrawsWorld = false}),
          mFrameTime(1 / frameRate), mFramesAStep(std::lround(frameRate * kStep))
    {
        EXPECT_TRUE(mGame.StartLevel(Names::kFortLevel));
        gControlOptions.mAcceleratesMouse = false; // he turns within one frame, which is faster in a shorter one
        BindPlayerControls();
        mGame.Wait(1.5f); // he ignores input at first
        SendOthersAway();
        Put({0, 0, -9}, {0, 0, 1});
    }

    /// Places him in the world and turns him in the direction.
    void Put(const Vector3 &place, const Vector3 &direction)
    {
        gLogicHooks.mPlaceObject(Get().GetId(), place, MatrixFromDirection(direction));
        Get().GetCharacterCamera()->SetCameraLookDirection(direction);
        Frames(3 * mFramesAStep);
    }

    ActorClient &Get() const
    {
        ActorClient *soldier = FindLocalPlayerActor();
        if (!soldier)
        {
            ADD_FAILURE() << "There is no soldier any more";
            std::abort();
        }
        return *soldier;
    }
    const ThirdPersonCamera &GetCamera() const { return *Get().GetCharacterCamera(); }
    Vector3 GetPlace() const { return Get().GetPhysicsComponent()->GetPhysicsBodyPosition(); }

    void Frames(i32 count)
    {
        for (; count > 0; --count)
        {
            mGame.Frame(mFrameTime);
            Check();
        }
    }

    /// Holds these keys for a number of steps.
    void Hold(std::initializer_list<u32> keys, i32 steps)
    {
        for (const u32 key : keys)
        {
            FeedKey(key, true);
        }
        Frames(steps * mFramesAStep);
        for (const u32 key : keys)
        {
            FeedKey(key, false);
        }
    }

    void Tap(u32 key)
    {
        FeedKey(key, true);
        Frames(1);
        FeedKey(key, false);
        Frames(mFramesAStep - 1);
    }

    /// Turns him within one step. In pixels.
    void Turn(i32 x, i32 y)
    {
        FeedMouseMotion(x, y);
        mIsTurning = true;
        Frames(mFramesAStep);
    }

    GameDriver mGame;

private:
    /// Removes everyone who could hit him or stand in his way.
    void SendOthersAway()
    {
        std::vector<EntityId> others;
        for (const ActorClient *character : GetActorClients())
        {
            if (character != &Get())
            {
                others.push_back(character->GetId());
            }
        }
        for (const EntityId other : others)
        {
            DestroyEntityAndNotify(*FindEntity(other));
        }
    }

    void Check()
    {
        const Vector3 place = GetPlace();
        ASSERT_TRUE(std::isfinite(place.x + place.y + place.z));
        const ThirdPersonCamera &camera = GetCamera();
        ASSERT_TRUE(std::isfinite(Length3(camera.mPosition) + camera.mFieldOfView));
        // It may jump towards him, out of the way of a wall, but never away from him.
        constexpr f32 kFastest = 14; // metres a second, while it leans over his shoulder
        // A whole turn in one frame swings it round him, however short the frame is.
        const f32 time = std::exchange(mIsTurning, false) ? std::max(mFrameTime, 1.0f / 60) : mFrameTime;
        const f32 distance = Length3(camera.mPosition - Get().GetPosition());
        EXPECT_LT(distance - mCameraDistance, kFastest * time + 0.05f) << ToText(place);
        mCameraDistance = distance;
        constexpr f32 kLongestHidden = 0.5f; // seconds
        mHiddenTime = IsHidden(camera.mPosition) ? mHiddenTime + mFrameTime : 0;
        EXPECT_LT(mHiddenTime, kLongestHidden + mFrameTime) << "hidden at " << ToText(place);
        // A skin is left between things that touch.
        constexpr f32 kCamera = 0.09f;
        constexpr f32 kBody = 0.2f;
        const ClearanceFilter world = {.mBodies = 0};
        const Bounds lens = {{-kCamera, kCamera}, {-kCamera, kCamera}, {-kCamera, kCamera}};
        EXPECT_TRUE(IsBoxClear(camera.mPosition, lens, world)) << "camera at " << ToText(camera.mPosition);
        // When he vaults a wall, his position passes through it while the clip carries him over.
        const MoveKind move = Get().GetCurrentMoveKind();
        const bool isVaulting = move == MoveKind::Vault || move == MoveKind::Mantle || move == MoveKind::ClimbUp;
        const Bounds chest = {{-kBody, kBody}, {-1, -0.5f}, {-kBody, kBody}};
        EXPECT_TRUE(isVaulting || IsBoxClear(place, chest, world)) << "body at " << ToText(place);
    }

    /// Tests his head, feet, middle and both sides.
    bool IsHidden(const Vector3 &camera) const
    {
        const Bounds body = Get().GetPhysicsComponent()->GetPhysicsBodyBounds();
        const Vector3 middle = body.GetCentre(), half = body.GetHalfExtents() * 0.8f;
        const Vector3 side = Normalised(Cross3(kWorldDown, middle - camera)) * half.x;
        for (const Vector3 &point :
             {middle, middle + Vector3{0, half.y, 0}, middle - Vector3{0, half.y, 0}, middle + side, middle - side})
        {
            RayQuery query;
            query.mStart = camera;
            query.mDirection = point - camera;
            query.mLength = NormaliseVector3(query.mDirection);
            RayHit hit;
            if (!RayTestStaticWorld(query, hit))
            {
                return false;
            }
        }
        return true;
    }

    static std::string ToText(const Vector3 &v)
    {
        return std::to_string(v.x) + " " + std::to_string(v.y) + " " + std::to_string(v.z);
    }

    const f32 mFrameTime;
    const i32 mFramesAStep;
    f32 mCameraDistance = 100;
    bool mIsTurning = false;
    f32 mHiddenTime = 0; // seconds
};
}
