#include "audio/space/listeners.h"

#include "render/core/view.h"

#include <cmath>

namespace Kovra
{
namespace
{
struct Listener
{
    bool mIsActive = true;
    bool mFollowsCurrentView = true;
    Vector3 mPosition;
    Matrix3 mOrientation;
    EntityId mEntity = kNoEntity;
};
}

static Listener sListeners[kListenerCount];
static Vector3 sTrackedPosition;
static Vector3 sTrackedMove;

/// Updates the listener first. It stays unchanged while the current view isn't in use.
static const Listener &GetListener(u32 index)
{
    Listener &listener = sListeners[index];
    if (listener.mFollowsCurrentView && GetCurrentViewIndex() < GetViewCount())
    {
        const RenderView &view = GetCurrentView();
        listener.mIsActive = view.mEnabled;
        listener.mPosition = view.mPosition;
        listener.mOrientation = view.mOrientation;
    }
    return listener;
}

template <class Test>
static bool TestActiveListeners(Test &&test)
{
    for (u32 index = 0; index < kListenerCount; ++index)
    {
        const Listener &listener = GetListener(index);
        if (listener.mIsActive && test(listener.mPosition))
        {
            return true;
        }
    }
    return false;
}

void ResetListeners()
{
    for (Listener &listener : sListeners)
    {
        listener = {};
    }
    sTrackedPosition = sTrackedMove = {};
}

bool IsListenerActive(u32 index)
{
    return index < kListenerCount && GetListener(index).mIsActive;
}

void GetListenerTransform(Vector3 *outPosition, Matrix3 *outOrientation, u32 index)
{
    if (index >= kListenerCount)
    {
        return;
    }
    const Listener &listener = GetListener(index);
    if (outPosition)
    {
        *outPosition = listener.mPosition;
    }
    if (outOrientation)
    {
        *outOrientation = listener.mOrientation;
    }
}

void SetListenerTransform(const Vector3 &position, const Matrix3 &orientation, u32 index)
{
    if (index < kListenerCount)
    {
        sListeners[index] = {true, false, position, orientation, sListeners[index].mEntity};
    }
}

void FollowCurrentView(u32 index)
{
    if (index < kListenerCount)
    {
        sListeners[index].mFollowsCurrentView = true;
    }
}

void SetListenerEntity(EntityId entity, u32 index)
{
    if (index < kListenerCount)
    {
        sListeners[index].mEntity = entity;
    }
}

EntityId GetListenerEntity(u32 index)
{
    return index < kListenerCount ? sListeners[index].mEntity : kNoEntity;
}

bool IsWithinListenerRange(const Vector3 &position, f32 radius)
{
    return TestActiveListeners([&](const Vector3 &listener) { return Length3(listener - position) < radius; });
}

bool IsListenerInBox(const Quaternion *rotation, const Vector3 &centre, const Vector3 &halfExtents)
{
    return TestActiveListeners(
        [&](const Vector3 &listener)
        {
            const Vector3 offset = listener - centre;
            const Vector3 local = rotation ? RotateVector3ByQuaternion(ConjugateQuaternion(*rotation), offset) : offset;
            return std::fabs(local.x) <= halfExtents.x && std::fabs(local.y) <= halfExtents.y &&
                   std::fabs(local.z) <= halfExtents.z;
        });
}

bool IsListenerInAabb(const Bounds &box)
{
    return TestActiveListeners(
        [&](const Vector3 &at) {
            return box.Overlaps({{at.x, at.x}, {at.y, at.y}, {at.z, at.z}});
        });
}

u32 FindNearestListener(const Vector3 &position)
{
    u32 nearest = kNoListener;
    f32 leastSquare = 0;
    for (u32 index = 0; index < kListenerCount; ++index)
    {
        const Listener &listener = GetListener(index);
        const Vector3 offset = listener.mPosition - position;
        const f32 square = Dot3(offset, offset);
        if (listener.mIsActive && (nearest == kNoListener || square < leastSquare))
        {
            nearest = index;
            leastSquare = square;
        }
    }
    return nearest;
}

void TrackListenerForDoppler()
{
    if (GetCurrentViewIndex() != 0)
    {
        SelectView(0);
    }
    const Vector3 position = GetListener(0).mPosition;
    const Vector3 move = position - sTrackedPosition;
    sTrackedMove = Length3(move) <= kLongestHeardMove ? move : Vector3{};
    sTrackedPosition = position;
}

const Vector3 &GetListenerMove()
{
    return sTrackedMove;
}
}
