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
constexpr f32 kLaunchSpeed = 2.5f; // metres a second
}

static EntityCollisionShape MakePieceShape(NameHash name)
{
    constexpr Bounds kSmall = {{-0.02f, 0.02f}, {-0.02f, 0.02f}, {-0.02f, 0.02f}};
    const ModelResource *model = FindModelResource(name);
    return EntityCollisionShape(model ? GetModelResourceBounds(*model) : kSmall);
}

BodyPieceClient::BodyPieceClient(EntityId id, const DeferredSpawn &request)
    : PhysicalObjectClient(kClass, id), mShape(MakePieceShape(request.mValues[PieceModel])),
      mEffectName(request.mValues[PieceEffect]), mSurface(request.mValues[PieceSurface]),
      mLifetime(f32(RandomIntInRange(5, 10)))
{
    PhysicsComponent *body = CreatePhysicsComponent(BodyKind::Free);
    SetClientBody(body);
    if (body)
    {
        body->SetPhysicsComponentShapeFromBox(&mShape);
        body->SetPhysicsBodyInverseMass(1);
    }
    SetTransform(request.mPosition, request.mOrientation);
    if (body)
    {
        const Vector3 spin = {RandomFloatInRange(-1, 1), RandomFloatInRange(-1, 1), RandomFloatInRange(-1, 1)};
        body->SetPhysicsComponentVelocities((Normalised(request.mDirection) + kWorldUp) * kLaunchSpeed, spin);
        body->WakeComponentBody();
    }
    SetModelParts({request.mValues[PieceModel], 0, 0});
}

void BodyPieceClient::Expire()
{
    mRestTime = mLifetime;
}

void BodyPieceClient::Update()
{
    const PhysicsComponent *body = GetClientBody();
    const bool isMoving = body && !body->IsPhysicsBodyAtRest();
    mRestTime = isMoving && mRestTime < mLifetime ? 0 : mRestTime + gFrameTimer.mScaledFrameTime;
    if (mRestTime > mLifetime)
    {
        const ObjectEffect *effect = SetObjectEffectBlueprint(mEffectName);
        if (!effect || effect->GetState() == ObjectEffect::State::On)
        {
            MarkForDestroy();
            return;
        }
    }
    PhysicalObjectClient::Update();
}

void BodyPieceClient::OnDamageEvent(const DamageRecord &record, bool isFatal)
{
    if (PhysicsComponent *body = GetClientBody(); body && record.mImpulse != 0)
    {
        body->WakeComponentBody();
        body->ApplyImpulseAtPoint(Normalised(record.mDirection) * record.mImpulse, record.mPosition, false);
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
