#include "game/weapons/model_emitter.h"

#include "audio/sounds/play_sound.h"
#include "audio/sounds/sound_events.h"
#include "core/time/frame_timer.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "physics/physics_component.h"
#include "render/core/view.h"
#include "render/models/model_resource.h"

#include <algorithm>
#include <new>

namespace Kovra
{
ModelEmitter::~ModelEmitter()
{
    for (const Entry &entry : mEntries)
    {
        DestroyPhysicsBody(entry.mBody);
    }
    delete mShape;
}

static bool IsSeen(const PhysicalObjectClient &owner)
{
    constexpr f32 kFarthest = 30; // metres, and more through a scope
    const ActorClient *player = FindLocalPlayerActor();
    const ThirdPersonCamera *camera = player ? player->GetCharacterCamera() : nullptr;
    return camera && Length3(camera->mPosition - owner.GetPosition()) * GetCurrentView().mLodFactor <= kFarthest;
}

/// Widens the boxes of small models: bodies need some size.
static Bounds Widen(Bounds box, f32 &outDropOffset)
{
    constexpr f32 kLeast[] = {0.05f, 0.05f, 0.1f};
    for (u32 axis = 0; axis < 3; ++axis)
    {
        const f32 missing = (kLeast[axis] - (box[axis].mMax - box[axis].mMin)) / 2;
        if (missing > 0)
        {
            box[axis].mMin -= missing;
            box[axis].mMax += missing;
            outDropOffset = axis == 1 ? missing : outDropOffset;
        }
    }
    return box;
}

void ModelEmitter::SpawnFromEmitter(EntityId ownerId, NameHash model, u32 size, const Vector3 &position,
                                    const Matrix3 &orientation, const Vector3 &velocity, NameHash bounce)
{
    constexpr u16 kPassedSurfaces = 0x204;
    constexpr f32 kLifetime = 10; // seconds
    const PhysicalObjectClient *owner = FindPhysicalObjectClient(ownerId);
    const ModelResource *resource = FindModelResource(model);
    if (!owner || !resource || size == 0 || !IsSeen(*owner))
    {
        return;
    }
    if (!mShape)
    {
        mModel = model;
        mShape = new (std::nothrow) EntityCollisionShape(Widen(GetModelResourceBounds(*resource), mDropOffset));
    }
    Entry &entry = mEntries[mNext];
    mNext = (mNext + 1) % std::min(size, kMostEntries);
    if (!entry.mBody && mShape)
    {
        entry.mBody = CreatePhysicsComponent(BodyKind::Free);
        if (entry.mBody)
        {
            entry.mBody->SetPhysicsBodyFilterWord(kPassedSurfaces);
            entry.mBody->SetPhysicsComponentShapeFromBox(mShape);
            entry.mBody->SetPhysicsBodyFlag(BodyPassesOthers, true);
            entry.mBody->SetPhysicsBodyFlag(BodyHasGravity, true);
            entry.mBody->SetPhysicsBodyFlag(BodyKeepsSurfaces, true);
            const PhysicsComponent *body = owner->GetPhysicsComponent();
            entry.mBody->SetPhysicsBodyLink(body ? body->GetBodyId() : kNoBody);
        }
    }
    if (entry.mBody)
    {
        constexpr Vector3 kAboveMiddle = kWorldUp * 0.02f; // so that it spins
        entry.mBody->SetPhysicsBodyPosition(position + kWorldUp * mDropOffset);
        entry.mBody->SetPhysicsBodyOrientation(orientation);
        entry.mBody->ClearPhysicsBodyAngularMotion();
        entry.mBody->ClearPhysicsBodyMotion();
        entry.mBody->WakeComponentBody();
        entry.mBody->ApplyImpulseAtPoint(velocity, entry.mBody->GetPhysicsBodyPosition() + kAboveMiddle, true);
        entry.mEnd = gFrameTimer.mScaledTime + kLifetime;
        entry.mBounces = 0;
        entry.mNextBounce = 0;
        mBounceSound = bounce;
    }
}

/// Plays a sound for the first few bounces, ever more quietly.
void ModelEmitter::UpdateBounces(Entry &entry, NameHash sound)
{
    constexpr u32 kMostBounces = 3;
    constexpr f32 kLeastSpeed = 0.5f; // metres a second
    constexpr f32 kPause = 0.1f;      // seconds: while it rolls, it touches the ground all the time
    if (sound == 0 || entry.mBounces >= kMostBounces || gFrameTimer.mScaledTime < entry.mNextBounce ||
        entry.mBody->GetSurfacesHit().mCount == 0)
    {
        return;
    }
    Vector3 linear, angular;
    entry.mBody->GetPhysicsComponentVelocities(linear, angular);
    if (Length3(linear) > kLeastSpeed)
    {
        const Vector3 place = entry.mBody->GetPhysicsBodyPosition();
        PlaySound({.mEvent = FindSoundEvent(sound),
                   .mPosition = &place,
                   .mVolume = 1 - 0.16f * static_cast<f32>(entry.mBounces)});
        entry.mNextBounce = gFrameTimer.mScaledTime + kPause;
        ++entry.mBounces;
    }
}

void ModelEmitter::Draw()
{
    for (u32 i = 0; i < kMostEntries; ++i)
    {
        Entry &entry = mEntries[i];
        if (entry.mBody && gFrameTimer.mScaledTime < entry.mEnd)
        {
            UpdateBounces(entry, mBounceSound);
            const BodyPlace place = entry.mBody->GetDrawnPlace();
            mModels.Draw(i, mModel, place.mPosition, place.mOrientation);
        }
        else if (entry.mBody && !entry.mBody->IsPhysicsBodyInactive())
        {
            entry.mBody->ClearPhysicsBodyMotion();
        }
    }
}
}
