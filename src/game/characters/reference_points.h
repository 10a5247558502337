#pragma once

// Where on a character or another thing somebody looks, aims or shoots. Without a model, or without the bone, a point
// above its place stands for it.

#include "core/maths/matrix.h"

namespace Kovra
{
class ActorClient;
class BaseEntity;
class EntityObject;
struct Blueprint;

namespace BoneName
{
inline constexpr NameHash kMiddle = 0xE5A85D03; // where a shot at the body goes
inline constexpr NameHash kEyes = 0x002FBC62;
}

Vector3 GetCharacterMiddlePoint(const ActorClient &character);
Vector3 GetCharacterUpperPoint(const ActorClient &character);
/// Of any entity. The origin for one without a place.
Vector3 GetEntityMiddlePoint(const BaseEntity &entity);
Vector3 GetEntityUpperPoint(const BaseEntity &entity);

/// What the vehicle's data says of a seat. Null when it has none of this number.
const Blueprint *FindVehicleSubRecord(const EntityObject &vehicle, u32 seat);

/// A bone or locator of its model, in the world. Where no model is shown, that of its data at rest stands for it. False
/// when it has none. The results may be null.
bool GetEntityLocatorTransform(EntityId entity, NameHash locator, Vector3 *outPosition, Matrix3 *outOrientation);
}
