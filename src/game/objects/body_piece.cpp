#include "game/objects/body_piece.h"

#include "core/maths/random.h"
#include "core/time/frame_timer.h"
#include "entity/core/entity_lists.h"
#include "game/characters/damage_event.h"
#include "game/objects/object_effect.h"
#include "physics/physics_component.h"
#include "render/models/model_resource.h"

namespace Kovra
{
namespace
{
constexpr EntityId kFirstId = 503;
constexpr u32 kMostPieces = 32;
constexpr f32 kLift = 2.5f; // metres a second upwards, added to each piece's velocity
}

static EntityCollisionShape MakePieceShape(NameHash name)
{
    constexpr Bounds kSmall = {{-0.02f, 0.02f}, {-0.02f, 0.02f}, {-0.02f, 0.02f}};
    const ModelResource *model = FindModelResource(name);
    return EntityCollisionShape(model ? GetModelResourceBounds(*model) : kSmall);
}

BodyPieceClient::BodyPieceClient(EntityId id, const DeferredSpawn &request)
    : PhysicalObjectClient(kClass, id), SpawnedObject(f32(RandomIntInRange(5, 10))),
      mShape(MakePieceShape(request.mValues[PieceModel])), mEffectName(request.mValues[PieceEffect]),
      mSurface(request.mValues[PieceSurface])
{
    PhysicalObjectClient::SetTransform(request.mPosition, request.mOrientation);
    SetModelParts({request.mValues[PieceModel], 0, 0});
    if (!StartRagdoll(request))
    {
        MakeBody(request);
    }
}

BodyPieceClient::~BodyPieceClient()
{
    delete mRagdoll;
}

void BodyPieceClient::Shutdown()
{
    delete mRagdoll; // freed before its model
    mRagdoll = nullptr;
    PhysicalObjectClient::Shutdown();
}

void BodyPieceClient::MakeBody(const DeferredSpawn &request)
{
    PhysicsComponent *body = CreatePhysicsComponent(BodyKind::Free);
    SetClientBody(body);
    if (!body)
    {
        return;
    }
    body->SetPhysicsComponentShapeFromBox(&mShape);
    body->SetPhysicsBodyInverseMass(1);
    body->SetPhysicsBodyFlag(BodyReportsImpacts, true);
    body->SetPhysicsBodyFlag(BodyPassesOthers, true); // a hat would stop a tank
    body->SetPhysicsBodyFlag(BodyLiesOnOthers, true);
    SetTransform(request.mPosition, request.mOrientation);
    const Vector3 spin = {RandomFloatInRange(-1, 1), RandomFloatInRange(-1, 1), RandomFloatInRange(-1, 1)};
    body->SetPhysicsComponentVelocities(request.mVelocity + kWorldUp * kLift, spin);
    body->WakeComponentBody();
}

bool BodyPieceClient::StartRagdoll(const DeferredSpawn &request)
{
    ModelInstance *model = GetModel();
    const RagdollHandle handle = model ? ModelRagdoll::CreateSlot(*model,
                                                                  request.mValues[PieceModel],
                                                                  {.mEntity = GetId(),
                                                                   .mVelocity = request.mVelocity + kWorldUp * kLift,
                                                                   .mImpulse = request.mVelocity, // one end leads
                                                                   .mImpulsePoint = request.mPosition + kWorldUp * 0.1f,
                                                                   .mSparedEntity = request.mOwner})
                                       : kNoRagdollSlot;
    if (RagdollSlot *slot = FindRagdollSlot(handle))
    {
        slot->mRestDelay = mLifetime;
        mRagdoll = new (std::nothrow) ModelRagdoll(*model, handle);
    }
    return mRagdoll != nullptr;
}

void BodyPieceClient::Expire()
{
    mRestTime = mLifetime;
    if (RagdollSlot *slot = mRagdoll ? FindRagdollSlot(mRagdoll->GetSlot()) : nullptr; slot && !slot->IsFading())
    {
        slot->mFadeTimer = slot->mFadeLength;
    }
}

/// Returns false when the piece must be removed.
bool BodyPieceClient::UpdateRest()
{
    constexpr f32 kAway = 0.05f; // metres; some pieces rock for ever
    if (mRestTime < mLifetime && Length3(GetPosition() - mRestPlace) > kAway)
    {
        mRestPlace = GetPosition();
        mRestTime = 0;
    }
    mRestTime += gFrameTimer.mScaledFrameTime;
    const ObjectEffect *effect = mRestTime > mLifetime ? SetObjectEffectBlueprint(mEffectName) : nullptr;
    return mRestTime <= mLifetime || (effect && effect->GetState() != ObjectEffect::State::On);
}

void BodyPieceClient::Update()
{
    if (mRagdoll ? mRagdoll->UpdatePlace() : UpdateRest())
    {
        PhysicalObjectClient::Update();
        return;
    }
    MarkForDestroy();
}

void BodyPieceClient::OnDamageEvent(const DamageRecord &record, bool isFatal)
{
    const Vector3 impulse = Normalised(record.mDirection) * record.mImpulse;
    if (mRagdoll)
    {
        mRagdoll->Hit(impulse, record.mPosition);
    }
    else if (PhysicsComponent *body = GetClientBody(); body && record.mImpulse != 0)
    {
        body->WakeComponentBody();
        body->ApplyImpulseAtPoint(impulse, record.mPosition, false);
    }
    PhysicalObjectClient::OnDamageEvent(record, isFatal);
}

void CreateBodyPiece(const DeferredSpawn &request)
{
    if (!FindModelResource(request.mValues[PieceModel]))
    {
        return;
    }
    for (EntityId id = kFirstId; id < kFirstId + kMostPieces; ++id)
    {
        if (!FindClientObject(id) && !IsClientObjectLeaving(id))
        {
            new (std::nothrow) BodyPieceClient(id, request);
            return;
        }
    }
}
}
