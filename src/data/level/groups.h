#pragma once

#include "core/maths/vector.h"
#include "entity/core/base_entity.h"

#include <vector>

namespace Kovra
{
/// Where somebody stands at first.
struct Post
{
    Vector3 mPlace;
    Vector3 mLooksAt;
};

/// Enemies of one kind who are there from the beginning.
struct EnemyGroup
{
    const char *mBlueprint; // see data/characters/add_characters.cpp
    std::vector<Post> mPosts;
    EntityId mSquad = kNoEntity;
    EntityId mWay = kNoEntity; // where they begin to walk about
    bool mIsThere = true;      // else they come when the group is activated
};

/// Takes this id and one more for each post. events: see SpawnerEvent.
void WriteGroup(Stream &file, EntityId id, const EnemyGroup &group, Span<const EventLinkRef> events = {});
}
