#include "ai/control/body_collector.h"

#include "ai/control/ai_controller.h"

namespace Kovra
{
void BodyCollector::UpdateBodies()
{
    CollectNearbyBodies(mBodies, ComputeBox(), GetGroupMask());
    for (u32 i = mBodies.GetCount(); i > 0; --i)
    {
        if (IsExcluded(mBodies[i - 1].mBody))
        {
            mBodies.RemoveArrayElements(i - 1);
        }
    }
}

Bounds CharacterBodyCollector::ComputeBox() const
{
    constexpr f32 kReach = 8; // metres
    const Vector3 place = mOwner.GetHostPosition();
    return GrowBounds({{place.x, place.x}, {place.y, place.y}, {place.z, place.z}}, kReach);
}

u32 CharacterBodyCollector::GetGroupMask() const
{
    constexpr u32 kNotWhileFree = 0x20, kNotWhileMoved = 0x2;
    const u32 all = ~0u;
    return mOwner.GetHost().GetState() == HostState(BodyKind::Free) ? all & ~kNotWhileMoved : all | kNotWhileFree;
}

bool CharacterBodyCollector::IsExcluded(BodyId body) const
{
    return body == mOwner.GetHost().GetBodyIds().mBody;
}
}
