// Ways that the members of containers close while they stand there.

#include "game/objects/containers/container_client.h"
#include "game/objects/containers/container_entity.h"
#include "game/objects/object_hooks.h"

#include <algorithm>

namespace Kovra
{
bool ContainerEntity::CollectMemberLinks(u32 path)
{
    const ContainerClient *client = FindContainerClient(GetId());
    WorldObject *content = client ? client->GetContent() : nullptr;
    WorldObject *member = content ? content->FindByPath(AlignPath(path)) : nullptr;
    PhysicsComponent *body = member ? member->GetBody() : nullptr;
    DynamicArray<NavLinkPlace> links;
    if (!body || !gObjectHooks.mCollectBlockedLinks || !gObjectHooks.mCollectBlockedLinks(*body, links))
    {
        return false;
    }
    const auto isBefore = [](const MemberLink &a, const MemberLink &b) { return a.mPath < b.mPath; };
    for (const NavLinkPlace &link : links)
    {
        const MemberLink entry{path, link};
        const u32 place = u32(std::upper_bound(mLinks.begin(), mLinks.end(), entry, isBefore) - mLinks.begin());
        if (!mLinks.GrowArray() || !mLinks.InsertArrayElement(place, entry))
        {
            return false;
        }
    }
    return !links.IsEmpty();
}

/// Whatever it closed is open again.
void ContainerEntity::ForgetMemberLinks(u32 path)
{
    for (u32 i = mLinks.GetCount(); i > 0; --i)
    {
        const MemberLink link = mLinks[i - 1];
        if (link.mPath != path)
        {
            continue;
        }
        mLinks.RemoveArrayElements(i - 1);
        if (link.mIsBlocked && gObjectHooks.mSetLinkBlocked)
        {
            gObjectHooks.mSetLinkBlocked(link.mLink, false);
            --mBlockedLinkCount;
        }
    }
}

/// It may have been moved since it blocked the last ones, so they are looked for each time.
bool ContainerEntity::UpdateMemberWaypointBlocks(u32 path, const ObjectTemplate &, bool isBlocked)
{
    ForgetMemberLinks(path);
    if (!isBlocked)
    {
        return true;
    }
    if (!CollectMemberLinks(path))
    {
        return false;
    }
    for (MemberLink &link : mLinks)
    {
        if (link.mPath == path && gObjectHooks.mSetLinkBlocked)
        {
            gObjectHooks.mSetLinkBlocked(link.mLink, true);
            link.mIsBlocked = true;
            ++mBlockedLinkCount;
        }
    }
    return true;
}

void ContainerEntity::BlockWays(bool isBlocked)
{
    if (!mState)
    {
        return;
    }
    const auto block = [&](ObjectState &state)
    {
        const bool isWanted = isBlocked && !state.Has(ObjectState::IsOff);
        if (state.MayBlockWaypoints() && isWanted != state.Has(ObjectState::BlocksWays))
        {
            state.SetWaypointBlocking(isWanted);
        }
    };
    VisitStatesOfTypes(*mState, TypeBit(WorldObjectType::Model) | TypeBit(WorldObjectType::ShapeVolume), block);
}
}
