#pragma once

// Points of a character or an object at which others look, aim or shoot. Without a model, or without the bone, a point
// above its position is used.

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
/// For any entity. Returns the origin for one without a position.
Vector3 GetEntityMiddlePoint(const BaseEntity &entity);
Vector3 GetEntityUpperPoint(const BaseEntity &entity);

/// Returns the vehicle's data for a seat, or null if there is no such seat.
const Blueprint *FindVehicleSubRecord(const EntityObject &vehicle, u32 seat);

/// Finds a bone or locator of the entity's model, in the world. If no model is shown, uses the model of its data at
/// rest. Returns false if there is none. The results may be null.
bool GetEntityLocatorTransform(EntityId entity, NameHash locator, Vector3 *outPosition, Matrix3 *outOrientation);
}
