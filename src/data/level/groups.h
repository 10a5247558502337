#pragma once

#include "core/maths/vector.h"
#include "entity/core/base_entity.h"

#include <vector>

namespace Kovra
{
class GuidanceNode;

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

/// Only its members forget whom they looked for. Two go ahead at a time, those who are farthest back. reports: see
/// InfantrySquad::Event.
void WriteSquad(Stream &file, EntityId id, Span<const EventLinkRef> reports = {});

// Where they go once they have forgotten him: an EnemyGroup's mWay.

/// Whoever comes there stands still. mostWait: seconds; 0: for good.
void WriteStop(Stream &file, GuidanceNode &node, f32 leastWait, f32 mostWait);
/// On foot, from node to node.
void WriteWalk(Stream &file, EntityId id, EntityId from, EntityId to, Span<const Vector3> places);
/// To his post, wherever he is. Takes three ids.
void WriteWayBack(Stream &file, EntityId id, const Post &post);
}
