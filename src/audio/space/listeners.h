#pragma once

// Who hears the positioned sounds. A listener stands where a view does, or where it is put. It follows the current
// view until somebody says otherwise.

#include "core/maths/bounds.h"
#include "core/maths/quaternion.h"

namespace Kovra
{
inline constexpr u32 kListenerCount = 1;
inline constexpr u32 kNoListener = 0xFFFF;

/// Of a listener or a voice, in one frame. A longer one is a jump and shifts no pitch.
inline constexpr f32 kLongestHeardMove = 10;

/// All follow the current view and have no entity.
void ResetListeners();

/// False for an index beyond the count, and while its view is switched off.
bool IsListenerActive(u32 index);

/// Either result may be null. Writes nothing for an index beyond the count.
void GetListenerTransform(Vector3 *outPosition, Matrix3 *outOrientation, u32 index);

/// It stays there, whatever the views do.
void SetListenerTransform(const Vector3 &position, const Matrix3 &orientation, u32 index);
void FollowCurrentView(u32 index);

/// Whose body doesn't stand between the listener and a sound. kNoEntity for none.
void SetListenerEntity(EntityId entity, u32 index);
EntityId GetListenerEntity(u32 index);

// Whether any active listener is.
bool IsWithinListenerRange(const Vector3 &position, f32 radius);
/// `rotation`: of the box, null for none. Its surface counts as inside.
bool IsListenerInBox(const Quaternion *rotation, const Vector3 &centre, const Vector3 &halfExtents);
bool IsListenerInAabb(const Bounds &box);

/// kNoListener when none is active.
u32 FindNearestListener(const Vector3 &position);

/// At the start of a frame's audio: notes how far the first listener has moved.
void TrackListenerForDoppler();

/// Between the last two frames; zero after a jump.
const Vector3 &GetListenerMove();
}
