// Properties of a character's body that behaviour trees, squads and scripts can read and set. Those of its AI are in
// ai/characters/character_properties.cpp. Only data knows the names behind the keys.

#include "entity/core/entity_lists.h"
#include "entity/values/typed_value.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/property_names.h"
#include "game/characters/reference_points.h"
#include "game/moves/moves.h"
#include "game/objects/object_hooks.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
namespace
{
enum PropertyKey : NameHash
{
    MiddleProperty = 0x119E3493,
    UpperProperty = 0x48F62EFA,
    AimOriginProperty = 0xC2631EDB,
    AimsProperty = 0x17A2FCFC,
    PostureProperty = CharacterProperty::kPosture,
    IsDownProperty = 0xC80E4B21,
    IsPlayerProperty = CharacterProperty::kIsPlayer,
    IsInCoverProperty = 0xEA2890DC,
    KeepsToAnchorProperty = 0x57692A30,
    SquadProperty = 0xBD989904,
    GuidanceNodeProperty = CharacterProperty::kGuidanceNode,
    AnchorProperty = 0xBFF55F7C,
    TurretProperty = 0xF0226B0D,
    SpawnerReadyProperty = 0x8547598C,
    SpawnerFullProperty = 0x35BA62A7,
    CoverProperty = MindProperty::kCover,
};
// Keys of values that are only stored (Actor::Notes), in the order of its fields.
constexpr NameHash kNotedFlags[] = {0x0BBF159E, 0x68D3357A, 0xBD4D526F, 0xC99484A3, 0xDD5F5C95};
constexpr NameHash kNotedNumbers[] = {0x16E09A9A, 0x693C99B5};
constexpr NameHash kNotedAmounts[] = {0x6644D62F, 0x73D547FB};
// Keys that can be read, but are never set.
constexpr NameHash kEmptyNumbers[] = {0x1EC591CE, 0x3CAA8176, 0xC0989A7D, 0xE8F6074C};
constexpr NameHash kEmptyFlag = 0xA5A014E8;

constexpr NameHash kMuzzle = 0x0001A7D2;
constexpr u32 kSquadClass = 0x8010, kGuidanceNodeClass = 80, kAnchorClass = 0x800E, kTurretClass = 0x8018;

/// Returns the field of a key, or null if it has none.
template <class Field, size_t kCount>
Field *FindNote(NameHash key, const NameHash (&keys)[kCount], Field (&fields)[kCount])
{
    const NameHash *found = std::find(std::begin(keys), std::end(keys), key);
    return found != std::end(keys) ? &fields[found - keys] : nullptr;
}

bool ReadNote(const Actor::Notes &notes, NameHash key, TypedValue &outValue)
{
    if (const bool *flag = FindNote(key, kNotedFlags, notes.mFlags); flag || key == kEmptyFlag)
    {
        outValue.AssignBoolValue(flag && *flag);
        return true;
    }
    if (const f32 *amount = FindNote(key, kNotedAmounts, notes.mAmounts))
    {
        outValue.AssignFloatValue(*amount);
        return true;
    }
    const i32 *number = FindNote(key, kNotedNumbers, notes.mNumbers);
    if (!number && std::find(std::begin(kEmptyNumbers), std::end(kEmptyNumbers), key) == std::end(kEmptyNumbers))
    {
        return false;
    }
    outValue.AssignIntValue(number ? *number : 0);
    return true;
}

/// Returns false if there is no such note. outIsRight: whether the value has the note's type.
bool WriteNote(Actor::Notes &notes, NameHash key, const TypedValue &value, bool &outIsRight)
{
    if (bool *flag = FindNote(key, kNotedFlags, notes.mFlags))
    {
        outIsRight = value.GetBoolValue(*flag);
        return true;
    }
    if (f32 *amount = FindNote(key, kNotedAmounts, notes.mAmounts))
    {
        outIsRight = value.GetFloatValue(*amount);
        return true;
    }
    i32 *number = FindNote(key, kNotedNumbers, notes.mNumbers);
    outIsRight = number && value.GetIntValue(*number);
    return number != nullptr;
}
}

/// Tells by the stance of players, and by the cover that the AI of others has chosen.
bool Actor::IsSittingInCover() const
{
    if (mFlags.mIsPlayerSide)
    {
        return !IsOutOfCover(mStance);
    }
    TypedValue value;
    EntityRefValue cover;
    const ActorClient *client = FindClient();
    return client && IsInAiCover(*client) && GetAi() && GetAi()->GetProperty(CoverProperty, value, nullptr) &&
           value.GetEntityRefValue(cover) && cover.mEntity != kNoEntity;
}

bool Actor::GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query)
{
    switch (key)
    {
    case MiddleProperty:
        outValue.AssignVector3Value(GetEntityMiddlePoint(*this));
        return true;
    case UpperProperty:
        outValue.AssignVector3Value(GetEntityUpperPoint(*this));
        return true;
    case AimOriginProperty:
    {
        Vector3 origin = GetEntityUpperPoint(*this);
        if (mFlags.mAimsThroughSight)
        {
            GetEntityLocatorTransform(GetId(), kMuzzle, &origin, nullptr);
        }
        outValue.AssignVector3Value(origin);
        return true;
    }
    case AimsProperty:
        outValue.AssignBoolValue(mFlags.mAimsThroughSight);
        return true;
    case PostureProperty:
        outValue.AssignEnumValue({u32(mPosture), PropertyType::kPosture});
        return true;
    case IsDownProperty:
        outValue.AssignBoolValue(mPosture == Posture::Down);
        return true;
    case IsPlayerProperty:
        outValue.AssignBoolValue(mFlags.mIsPlayerSide);
        return true;
    case IsInCoverProperty:
        outValue.AssignBoolValue(IsSittingInCover());
        return true;
    case KeepsToAnchorProperty:
        outValue.AssignBoolValue(mFlags.mKeepsToAnchor);
        return true;
    case SquadProperty:
        outValue = MakeEntityRefValue(mSquad, kSquadClass);
        return true;
    case GuidanceNodeProperty:
        outValue = MakeEntityRefValue(mGuidanceNode, kGuidanceNodeClass);
        return true;
    case AnchorProperty:
        outValue = MakeEntityRefValue(mAnchor, kAnchorClass);
        return true;
    case TurretProperty:
        outValue = MakeEntityRefValue(mTurret, kTurretClass);
        return true;
    case SpawnerReadyProperty:
        outValue.AssignBoolValue(mFlags.mIsSpawnerReady);
        return true;
    case SpawnerFullProperty:
        outValue.AssignBoolValue(mFlags.mIsSpawnerFull);
        return true;
    default:
        break;
    }
    if (ReadNote(mNotes, key, outValue) || GamePhysicalObject::GetProperty(key, outValue, query))
    {
        return true;
    }
    const TypedValue self = MakeEntityIdValue(GetId());
    BaseEntity *squad = FindEntity(mSquad);
    return squad && squad->GetClassId() == kSquadClass && squad->GetProperty(key, outValue, &self);
}

bool Actor::SetProperty(NameHash key, const TypedValue &value)
{
    switch (key)
    {
    case AimsProperty:
        return value.GetBoolValue(mFlags.mAimsThroughSight);
    case SpawnerReadyProperty:
        return value.GetBoolValue(mFlags.mIsSpawnerReady);
    case SpawnerFullProperty:
        return value.GetBoolValue(mFlags.mIsSpawnerFull);
    case PostureProperty:
    {
        EnumValue posture;
        if (mPosture != Posture::Down)
        {
            const bool isPosture = value.GetEnumValue(posture) && posture.mValue <= u32(Posture::Down);
            if (isPosture)
            {
                SetActorConditionState(Posture(posture.mValue));
            }
            return isPosture;
        }
        return true;
    }
    default:
        break;
    }
    bool isRight = false;
    return WriteNote(mNotes, key, value, isRight) ? isRight : GamePhysicalObject::SetProperty(key, value);
}
}
