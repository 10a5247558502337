// Hits and blasts: what they push, and which parts they break.

#include "entity/core/volume_base.h"
#include "entity/messages/event_links.h"
#include "entity/messages/message_router.h"
#include "game/characters/damage_event.h"
#include "game/objects/containers/changed_rules.h"
#include "game/objects/containers/container_client.h"
#include "game/objects/containers/container_entity.h"
#include "game/objects/explosion.h"
#include "game/objects/object_hooks.h"
#include "world/blast_definition.h"
#include "world/object_events.h"
#include "world/part_lookups.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
constexpr u32 kMostParts = 32; // hurt by one blast

/// The nearest body of each part, which stands for all of it.
struct ReachedPart
{
    u32 mPath; // of the body
    u32 mPart; // of the compound around it
    f32 mDistance;
};

class ReachedParts
{
public:
    void Add(const ReachedPart &part)
    {
        ReachedPart *end = mParts + mCount;
        ReachedPart *known =
            std::find_if(mParts, end, [&](const ReachedPart &other) { return other.mPart == part.mPart; });
        if (known != end)
        {
            *known = part.mDistance < known->mDistance ? part : *known;
        }
        else if (mCount < kMostParts)
        {
            mParts[mCount++] = part;
        }
    }
    const ReachedPart *begin() const { return mParts; }
    const ReachedPart *end() const { return mParts + mCount; }

private:
    ReachedPart mParts[kMostParts];
    u32 mCount = 0;
};
}

/// Finds the compound that a member belongs to, or the member itself if it is one.
static CompoundState *FindPartAround(ObjectState &top, u32 path)
{
    CompoundState *part = FindCompoundState(top, path);
    return part ? part : FindCompoundState(top, path >> 8);
}

static f32 GetDistanceTo(const PhysicsComponent &body, const Vector3 &point)
{
    const Bounds box = body.GetPhysicsBodyBounds();
    const f32 distance = Length3(body.GetPhysicsBodyCentre() - point) - Length3(box.GetHalfExtents());
    return distance > 0 ? distance : 0;
}

/// Also returns true for parts that are switched off: a shot may have been on its way to them.
static bool IsImmune(ObjectState &top, u32 path)
{
    const ObjectState *member = top.FindByPath(AlignPath(path));
    return member && member->GetType() == WorldObjectType::Model &&
           (member->Has(ObjectState::IsOff) ||
            static_cast<const ModelTemplate &>(member->mTemplate).mFlags & ModelTemplate::Immune);
}

bool ContainerEntity::DamageMember(u32 path, f32 amount, const Vector3 &point)
{
    CompoundState *part = mState && path != kNoPath ? FindPartAround(*mState, path) : nullptr;
    if (!part || !part->FindValueMember() || std::isnan(amount) || gIsDamageOff || IsImmune(*mState, path))
    {
        return false;
    }
    ValueState &value = *part->FindValueMember();
    const f32 before = value.GetValue(), percentBefore = value.GetPercent();
    value.SetValue(before - amount);
    if (value.GetValue() == before)
    {
        return false;
    }
    const f32 percent = value.GetPercent();
    const bool isChanged = part->StateChangesWithValue(percentBefore, percent), isBroken = isChanged && amount > 0;
    if (isChanged)
    {
        part->ApplyIdList();
        NoteChangedPart(mRuleStates, part->mPath, [&](u32 around) { return FindCompoundState(*mState, around); });
        MarkEntityForRefresh(GetId());
        mTurnsLeft = kMostTurns; // lets other machines see its pieces fly
    }
    const EntityId id = GetId();
    const f32 spread = value.GetTemplate().GetSpread();
    const MemberValuePayload payload{value.mPath, value.GetValue()};
    const u32 partPath = part->mPath;
    SendToClientObjects(*this, CreateEntityMessage(MessageId::SetMemberValue, payload));
    if (isBroken)
    {
        ScatterPieces(partPath);
    }
    if (isBroken && spread < 1 && spread * amount > 0)
    {
        SpreadDamage(partPath, amount, point);
    }
    // Its links may have destroyed it.
    if (FindContainer(id))
    {
        FireScaledThresholdEvents(*this, percentBefore, percent, 100);
    }
    return true;
}

bool ContainerEntity::IsBrokenBy(const DamageEvent &event) const
{
    const u32 path = static_cast<u32>(event.mPart);
    const CompoundState *part = mState && event.mPart != -1 ? FindPartAround(*mState, path) : nullptr;
    const ValueState *value = part ? part->FindValueMember() : nullptr;
    if (!value || gIsDamageOff || IsImmune(*mState, path))
    {
        return false;
    }
    const f32 amount = event.mAmount * GetDamageTypeMultiplier(*this, event.mType, event.mHitsHead != 0);
    return part->StateChangesWithValue(value->GetPercent(),
                                       value->GetTemplate().GetPercent(std::max(value->GetValue() - amount, 0.0f)));
}

/// Pushes the pieces of a broken part apart, else they would stay as if they were still nailed together.
void ContainerEntity::ScatterPieces(u32 path) const
{
    constexpr f32 kSpeed = 1.6f; // metres a second
    const ContainerClient *client = FindContainerClient(GetId());
    WorldObject *part = client && client->GetContent() ? client->GetContent()->FindByPath(AlignPath(path)) : nullptr;
    Bounds box;
    if (!part || !part->GetBounds(box))
    {
        return;
    }
    const auto push = [&](const ModelObject &model, PhysicsComponent &body)
    {
        const Vector3 way = body.GetPhysicsBodyCentre() - box.GetCentre();
        if (model.mPath >> 8 == path && model.IsFree() && Dot3(way, way) > 1e-4f)
        {
            const Vector3 outwards = Normalised(way);
            body.WakeComponentBody();
            body.ApplyImpulseAtPoint(outwards * kSpeed, body.GetPhysicsBodyCentre() + kWorldUp * 0.1f, true);
        }
    };
    client->VisitBodies(push);
}

/// Passes the damage of a broken part on to its nearest neighbour.
void ContainerEntity::SpreadDamage(u32 path, f32 amount, const Vector3 &point)
{
    const ContainerClient *client = FindContainerClient(GetId());
    CompoundState *part = mState ? FindCompoundState(*mState, path) : nullptr;
    if (!client || !client->GetContent() || !part)
    {
        return;
    }
    u32 nearest = kNoPath;
    f32 distance = amount;
    for (const ObjectState *member : part->GetMembers())
    {
        Bounds box;
        WorldObject *object = member && member->GetType() == WorldObjectType::Compound
                                  ? client->GetContent()->FindByPath(AlignPath(member->mPath))
                                  : nullptr;
        if (object && object->GetBounds(box) && Length3(box.GetCentre() - point) < distance)
        {
            distance = Length3(box.GetCentre() - point);
            nearest = member->mPath;
        }
    }
    if (nearest != kNoPath)
    {
        DamageMember(nearest, amount, point);
    }
}

static ReachedParts CollectParts(const ContainerClient &client, const Vector3 &origin)
{
    ReachedParts parts;
    const auto add = [&](const ModelObject &model, const PhysicsComponent &body) {
        parts.Add({model.mPath, model.mPath == kNoPath ? kNoPath : model.mPath >> 8, GetDistanceTo(body, origin)});
    };
    client.VisitBodies(add);
    return parts;
}

/// Pushes the part that a shot has hit, or all loose parts if something thrown has. Call it before parts break, so that
/// their remains fly on.
void ContainerEntity::PushParts(const DamageEvent &event)
{
    ContainerClient *client = FindContainerClient(GetId());
    if (!client || event.mImpulse == 0)
    {
        return;
    }
    const auto push = [&](const ModelObject &model, PhysicsComponent &body)
    {
        if (!model.IsFree() || (event.mPart != -1 && u32(event.mPart) != model.mPath))
        {
            return;
        }
        body.WakeComponentBody();
        const Vector3 point = event.mPart == -1 ? body.GetPhysicsBodyCentre() : event.mPosition;
        body.ApplyImpulseAtPoint(Normalised(event.mDirection) * event.mImpulse, point, false);
    };
    client->VisitBodies(push);
    SetUpdateListExcluded(false);
}

void ContainerEntity::TakeDamage(const DamageEvent &event)
{
    if (!IsEntityLive(*this) || !mState)
    {
        return;
    }
    if (event.mSurfaceEffect != 0 || event.mWeapon != 0)
    {
        SendEntityMessage(*this, CreateDamageRecordMessage(MakeDamageRecord(event)), ToClientObjects); // shows the hit
    }
    PushParts(event);
    const f32 amount = event.mAmount * GetDamageTypeMultiplier(*this, event.mType, event.mHitsHead != 0);
    if (!(amount > 0)) // only rules repair
    {
        return;
    }
    if (event.mPart != -1)
    {
        DamageMember(static_cast<u32>(event.mPart), amount, event.mPosition);
        return;
    }
    const EntityId id = GetId();
    const ContainerClient *client = FindContainerClient(id);
    const ReachedParts parts = client ? CollectParts(*client, event.mPosition) : ReachedParts();
    for (const ReachedPart &part : parts)
    {
        if (FindContainer(id))
        {
            DamageMember(part.mPath, amount, event.mPosition);
        }
    }
}

void ContainerEntity::ApplyRadiusDamage(const Vector3 &origin, const BlastDefinition &blast)
{
    const EntityId id = GetId();
    const ContainerClient *client = FindContainerClient(id);
    if (!IsEntityLive(*this) || mWords.IsOff() || !client)
    {
        return;
    }
    const auto push = [&](const ModelObject &model, PhysicsComponent &body)
    {
        const Vector3 way = body.GetPhysicsBodyCentre() - origin;
        const f32 impulse = blast.GetImpulse(GetDistanceTo(body, origin));
        if (model.IsFree() && impulse != 0)
        {
            body.WakeComponentBody();
            const Vector3 direction = Dot3(way, way) > 1e-6f ? Normalised(way) : kWorldUp;
            body.AddPhysicsBodyMotion(direction * impulse, false);
        }
    };
    client->VisitBodies(push);
    SetUpdateListExcluded(false);
    if (blast.mInnerDamage <= 0)
    {
        return;
    }
    for (const ReachedPart &part : CollectParts(*client, origin))
    {
        if (FindContainer(id))
        {
            DamageMember(part.mPath, blast.GetDamage(part.mDistance), origin);
        }
    }
}

void ContainerEntity::HandleBlastRequest(const EntityMessage &message)
{
    const auto *payload = message.GetPayload<BlastPayload>();
    BlastDefinition blast;
    Vector3 origin;
    if (payload && ReadBlastDefinition(payload->mBlueprint, blast) &&
        FindBlastOrigin(message, *payload, GetPlace(), origin))
    {
        ApplyRadiusDamage(origin, blast);
    }
}
}
