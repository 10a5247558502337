// Paths that the members of containers block while they stand there.

#include "game/objects/blocked_links.h"
#include "game/objects/containers/container_client.h"
#include "game/objects/containers/container_entity.h"
#include "world/timed_objects.h"

#include <algorithm>

namespace Kovra
{
/// Collects the links that the member's body blocks, or that lead through its volume.
static bool CollectLinks(WorldObject &member, DynamicArray<NavLinkPlace> &outLinks)
{
    if (member.GetType() == WorldObjectType::ShapeVolume)
    {
        return CollectLinksThrough(static_cast<ShapeVolumeObject &>(member).GetShapes(), outLinks);
    }
    const PhysicsComponent *body = member.GetBody();
    return body && CollectBlockedLinks(*body, outLinks);
}

bool ContainerEntity::CollectMemberLinks(u32 path)
{
    WorldObject *content = FindClientContent();
    WorldObject *member = content ? content->FindByPath(AlignPath(path)) : nullptr;
    DynamicArray<NavLinkPlace> links;
    if (!member || !CollectLinks(*member, links))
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

void ContainerEntity::SetMemberLinksBlocked(u32 path, bool isBlocked)
{
    for (MemberLink &link : mLinks)
    {
        if (link.mPath == path && link.mIsBlocked != isBlocked)
        {
            SetLinkBlocked(link.mLink, isBlocked);
            link.mIsBlocked = isBlocked;
            isBlocked ? ++mBlockedLinkCount : --mBlockedLinkCount;
        }
    }
}

void ContainerEntity::ForgetMemberLinks(u32 path)
{
    for (u32 i = mLinks.GetCount(); i-- > 0;)
    {
        if (mLinks[i].mPath == path)
        {
            mLinks.RemoveArrayElements(i);
        }
    }
}

/// Blocks or frees a member's links. The level's data may list those of a fixed member; a movable one blocks
/// different ones each time.
bool ContainerEntity::UpdateMemberWaypointBlocks(u32 path, const ObjectTemplate &objectTemplate, bool isBlocked)
{
    SetMemberLinksBlocked(path, false);
    if (!isBlocked)
    {
        return true;
    }
    const bool isListed =
        std::any_of(mLinks.begin(), mLinks.end(), [path](const MemberLink &link) { return link.mPath == path; });
    if (!isListed || objectTemplate.CollectsWaypointLinks())
    {
        ForgetMemberLinks(path);
        if (!CollectMemberLinks(path))
        {
            return false;
        }
    }
    SetMemberLinksBlocked(path, true);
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
