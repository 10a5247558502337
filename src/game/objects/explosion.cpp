#include "game/objects/explosion.h"

#include "audio/sounds/play_sound.h"
#include "audio/sounds/sound_events.h"
#include "core/maths/scalar.h"
#include "core/streams/packed_values.h"
#include "effects/effects.h"
#include "entity/core/volume_base.h"
#include "entity/messages/message_router.h"
#include "game/cameras/shakes/camera_shakes.h"
#include "game/characters/damage_event.h"
#include "game/characters/guest_requests.h"
#include "game/objects/containers/container_client.h"
#include "game/objects/containers/container_entity.h"
#include "game/objects/game_physical_object.h"
#include "physics/collision/oriented_box.h"
#include "physics/collision/ray_cast.h"
#include "physics/physics_component.h"
#include "play/game_rules.h"
#include "play/game_settings.h"
#include "resources/blueprints/damage_types.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace Kovra
{
static DynamicArray<ExplosionRecord> sWaiting;
static bool sIsExploding;

f32 GetBlastShare(f32 distance, f32 innerRadius, f32 outerRadius)
{
    return distance <= innerRadius  ? 1
           : distance > outerRadius ? 0
                                    : (outerRadius - distance) / (outerRadius - innerRadius);
}

/// Limits the impulse on light bodies, which would else fly out of sight. direction: unit vector.
static f32 LimitBlastImpulse(f32 impulse, const PhysicsComponent &body, const Vector3 &direction)
{
    constexpr f32 kFastest = 14; // metres a second: it comes down within 20 metres
    const f32 inverseMass = body.GetPhysicsBodyInverseMass();
    const f32 more = std::max(kFastest - Dot3(body.GetPhysicsBodyVelocity(), direction), 0.0f);
    return impulse * inverseMass > more ? more / inverseMass : impulse;
}

namespace
{
struct BlastTarget
{
    EntityId mId;
    Bounds mBounds;
};
}

static Bounds GetBlastBounds(const GamePhysicalObject &object)
{
    const PhysicsComponent *physics = object.GetPhysicsComponent();
    if (physics && physics->GetPhysicsComponentShape())
    {
        return physics->GetPhysicsBodyBounds();
    }
    Vector3 centre = object.GetPosition();
    f32 radius = 0;
    object.GetTargetSphere(centre, radius);
    return GrowBounds({{centre.x, centre.x}, {centre.y, centre.y}, {centre.z, centre.z}}, std::max(radius, 0.0f));
}

/// Collects what lies within the outer radius. Objects that only have a client half here, such as a level's furniture,
/// are found by their ray shapes.
static void CollectTargets(const ExplosionRecord &blast, DynamicArray<BlastTarget> &outTargets)
{
    const auto add = [&](EntityId id, const Bounds &bounds)
    {
        const Vector3 way = BoundsSeparation(bounds, blast.mPosition);
        if (id != blast.mIgnored && Dot3(way, way) <= blast.mOuterRadius * blast.mOuterRadius)
        {
            outTargets.GrowAndAppend({id, bounds});
        }
    };
    for (const GamePhysicalObject *object : GetGamePhysicalObjects())
    {
        if (IsEntityLive(*object))
        {
            add(object->GetId(), GetBlastBounds(*object));
        }
    }
    const Vector3 &p = blast.mPosition;
    const auto visit = [&](const CollidableObject &object)
    {
        if (object.GetRayEntity() != kNoEntity && !FindGamePhysicalObject(object.GetRayEntity()))
        {
            add(object.GetRayEntity(), object.GetRayBounds());
        }
    };
    BoxWalkObjects(GrowBounds({{p.x, p.x}, {p.y, p.y}, {p.z, p.z}}, blast.mOuterRadius), visit);
}

/// Returns the share of the box that is visible from a point, tested at feet, middle and head.
static f32 GetVisibleShare(const Vector3 &from, const Bounds &bounds)
{
    constexpr f32 kHeights[] = {0.15f, 0.5f, 0.85f};
    const Vector3 centre = bounds.GetCentre();
    f32 seen = 0;
    for (const f32 height : kHeights)
    {
        RayQuery query;
        query.mStart = from;
        query.mDirection = Vector3{centre.x, BlendValue(bounds.y.mMin, bounds.y.mMax, height), centre.z} - from;
        query.mLength = 1; // in units of the direction's length
        RayHit hit;
        seen += RayTestStaticWorld(query, hit) ? 0 : 1;
    }
    return seen / std::size(kHeights);
}

/// Returns the share of the blast that reaches the box, 0 to 1.
static f32 GetShareAt(const ExplosionRecord &blast, const Bounds &bounds)
{
    // An explosive that lies on the ground is half sunk into it.
    constexpr Vector3 kAboveGround = kWorldUp * 0.15f;
    const f32 distance = Length3(BoundsSeparation(bounds, blast.mPosition));
    const f32 share = GetBlastShare(distance, blast.mInnerRadius, blast.mOuterRadius);
    return share > 0 && blast.mStopsAtWalls ? share * GetVisibleShare(blast.mPosition + kAboveGround, bounds) : share;
}

/// Returns the direction away from the blast, always a little upwards.
static Vector3 GetThrowDirection(const ExplosionRecord &blast, const Bounds &bounds)
{
    return Normalised(Normalised(bounds.GetCentre() - blast.mPosition) + kWorldUp * 0.4f);
}

/// Throws each loose piece separately: some may lie far away.
static void ThrowPieces(const ExplosionRecord &blast, ContainerEntity &thing)
{
    const auto push = [&blast](const ModelObject &model, PhysicsComponent &body)
    {
        const Bounds bounds = body.GetPhysicsBodyBounds();
        const f32 share = model.IsFree() && !body.IsPhysicsBodyInactive() ? GetShareAt(blast, bounds) : 0;
        if (share > 0)
        {
            const Vector3 direction = GetThrowDirection(blast, bounds);
            body.AddPhysicsBodyMotion(direction * LimitBlastImpulse(blast.mImpulse * share, body, direction), false);
        }
    };
    if (const ContainerClient *client = FindContainerClient(thing.GetId()))
    {
        client->VisitBodies(push);
        thing.SetUpdateListExcluded(false);
    }
}

static void HurtByBlast(const ExplosionRecord &blast, const BlastTarget &target)
{
    const f32 share = GetShareAt(blast, target.mBounds);
    ContainerEntity *thing = FindContainer(target.mId);
    if (thing && blast.mImpulse != 0)
    {
        ThrowPieces(blast, *thing); // before it breaks, so that its remains fly on
    }
    GamePhysicalObject *object = FindGamePhysicalObject(target.mId);
    if (share <= 0 || (object && object->ChangeByBlast(blast.mDamageType)))
    {
        return;
    }
    DamageEvent event = MakeDamageEvent(blast.mDamageType, target.mId, blast.mDamage * share, blast.mInstigator);
    event.mWeapon = blast.mItem;
    event.mShot = blast.mShot;
    event.mPosition = target.mBounds.GetCentre();
    event.mDirection = GetThrowDirection(blast, target.mBounds);
    event.mNormal = -event.mDirection;
    event.mImpulse = thing ? 0 : blast.mImpulse * share;
    if (const PhysicsComponent *body = object ? object->GetPhysicsComponent() : nullptr)
    {
        event.mImpulse = LimitBlastImpulse(event.mImpulse, *body, event.mDirection);
    }
    event.mDistance = Length3(BoundsSeparation(target.mBounds, blast.mPosition));
    SendDamageEvent(event);
}

void ApplyExplosion(const ExplosionRecord &record)
{
    if (!(record.mOuterRadius >= record.mInnerRadius) || !sWaiting.GrowAndAppend(record) || sIsExploding)
    {
        return;
    }
    sIsExploding = true;
    for (u32 i = 0; i < sWaiting.GetCount(); ++i)
    {
        const ExplosionRecord blast = sWaiting[i]; // a copy: others are added meanwhile
        DynamicArray<BlastTarget> targets;
        CollectTargets(blast, targets);
        for (const BlastTarget &target : targets)
        {
            HurtByBlast(blast, target);
        }
    }
    sWaiting.TruncateArray(0);
    sIsExploding = false;
}

void DropWaitingExplosions()
{
    sWaiting.ClearBuffer();
}

// Over the network

static void WriteExplosion(BitWriter &writer, const ExplosionRecord &record)
{
    WritePackedFloat(writer, record.mInnerRadius);
    WritePackedFloat(writer, record.mOuterRadius);
    writer.WriteBool(record.mStopsAtWalls != 0);
    WritePackedVector3(writer, record.mPosition);
    writer.WriteBool(record.mFlag != 0);
    WriteFixedFloat16(writer, record.mImpulse);
    WriteEntityIdBits(writer, record.mIgnored);
    writer.WriteOptionalInt32(record.mZero);
    writer.PackBits(GetDamageTypeNumber(record.mDamageType), GetDamageTypeBits());
    writer.WriteOptionalInt32(record.mItem);
    WriteEntityIdBits(writer, record.mSource);
    WriteEntityIdBits(writer, record.mInstigator);
    writer.WriteStreamUInt16(static_cast<u16>(record.mShot));
    WritePackedFloat(writer, record.mDamage);
}

static ExplosionRecord ReadExplosion(BitReader &reader)
{
    ExplosionRecord record;
    record.mInnerRadius = ReadPackedFloat(reader);
    record.mOuterRadius = ReadPackedFloat(reader);
    record.mStopsAtWalls = reader.ReadBool();
    record.mPosition = ReadPackedVector3(reader);
    record.mFlag = reader.ReadBool();
    record.mImpulse = ReadFixedFloat16(reader);
    record.mIgnored = ReadEntityIdBits(reader);
    record.mZero = reader.ReadOptionalInt32();
    record.mDamageType = GetDamageTypeByNumber(reader.ReadBits(GetDamageTypeBits()));
    record.mItem = reader.ReadOptionalInt32();
    record.mSource = ReadEntityIdBits(reader);
    record.mInstigator = ReadEntityIdBits(reader);
    record.mShot = reader.ReadUInt16Bits();
    record.mDamage = ReadPackedFloat(reader);
    return record;
}

bool ReadExplosionRecord(const EntityMessage &message, ExplosionRecord &outRecord)
{
    if (message.mId == MessageId::PackedExplosion)
    {
        BitReader reader(message.mPayload, message.mPayloadSize);
        outRecord = ReadExplosion(reader);
        return !reader.HasFailed();
    }
    const auto *record = message.GetPayload<ExplosionRecord>();
    if (!record)
    {
        return false;
    }
    outRecord = *record;
    return std::isfinite(record->mDamage + record->mImpulse + record->mInnerRadius + record->mOuterRadius +
                         record->mPosition.x + record->mPosition.y + record->mPosition.z);
}

EntityMessage *CreateExplosionMessage(const ExplosionRecord &record)
{
    if (!IsMultiplayerGame())
    {
        return CreateEntityMessage(MessageId::Explosion, record);
    }
    u8 buffer[2 * sizeof(record)];
    BitWriter writer(buffer);
    WriteExplosion(writer, record);
    const Span<const u8> bytes = writer.GetBitStreamBytes();
    EntityMessage *message = CreateEntityMessage(MessageId::PackedExplosion, bytes.mCount);
    if (message)
    {
        __builtin_memcpy(message->mPayload, bytes.mData, bytes.mCount);
    }
    return message;
}

/// Guests may only set off explosions in the name of their own player's character.
static bool HandleExplosionMessage(const EntityMessage &message)
{
    ExplosionRecord record;
    if (ReadExplosionRecord(message, record) &&
        (IsSentByHost(message) ||
         (MayActForPlayer(message, FindPlayerBehind(record.mInstigator)) && IsPossibleBlast(record))))
    {
        ApplyExplosion(record);
    }
    return true;
}

bool FindBlastOrigin(const EntityMessage &message, const BlastPayload &request, const Vector3 &place,
                     Vector3 &outOrigin)
{
    if (request.mSource == kNoEntity)
    {
        const f32 yaw = request.mAngles[0], pitch = request.mAngles[1];
        outOrigin = place - Vector3{std::cos(pitch) * std::sin(yaw), -std::sin(pitch), std::cos(pitch) * std::cos(yaw)};
        return true;
    }
    BaseEntity *source = FindEntity(request.mSource), *sender = FindEntity(message.mSecondId);
    return (source && GetEntityPosition(*source, outOrigin)) || (sender && GetEntityPosition(*sender, outOrigin));
}

// Effects

void ShowExplosion(const Vector3 &position, const Vector3 &normal, NameHash effect)
{
    SpawnEffectAt(position, normal, effect);
    PlaySound({.mEvent = FindSoundEvent(effect), .mPosition = &position});
    StartCameraShakeAt(effect, position);
}

void StartExplosions()
{
    SetGameRule(MessageId::Explosion, HandleExplosionMessage);
    SetGameRule(MessageId::PackedExplosion, HandleExplosionMessage);
}
}
