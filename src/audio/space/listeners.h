#pragma once

// The listeners of positioned sounds. A listener follows the current view until SetListenerTransform places it.

#include "core/maths/bounds.h"
#include "core/maths/quaternion.h"

namespace Kovra
{
inline constexpr u32 kListenerCount = 1;
inline constexpr u32 kNoListener = 0xFFFF;

/// The longest move of a listener or voice in one frame, in world units, that causes doppler. A longer one is a
/// teleport.
inline constexpr f32 kLongestHeardMove = 10;

/// Makes all listeners follow the current view, without an entity.
void ResetListeners();

/// Returns false for an invalid index, and while the listener's view is switched off.
bool IsListenerActive(u32 index);

/// Either result may be null. Writes nothing for an invalid index.
void GetListenerTransform(Vector3 *outPosition, Matrix3 *outOrientation, u32 index);

/// Places the listener; it no longer follows a view.
void SetListenerTransform(const Vector3 &position, const Matrix3 &orientation, u32 index);
void FollowCurrentView(u32 index);

/// Sets the entity whose body never muffles what this listener hears; kNoEntity for none.
void SetListenerEntity(EntityId entity, u32 index);
EntityId GetListenerEntity(u32 index);

// These return true if any active listener is inside.
bool IsWithinListenerRange(const Vector3 &position, f32 radius);
/// `rotation`: of the box; null for none. The surface counts as inside.
bool IsListenerInBox(const Quaternion *rotation, const Vector3 &centre, const Vector3 &halfExtents);
bool IsListenerInAabb(const Bounds &box);

/// Returns kNoListener if none is active.
u32 FindNearestListener(const Vector3 &position);

/// Records how far the first listener has moved. Call it at the start of each frame's audio.
void TrackListenerForDoppler();

/// The first listener's move between the last two frames; zero after a teleport.
const Vector3 &GetListenerMove();
}
